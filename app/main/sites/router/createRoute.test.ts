/*
 * Checks the exact nginx text that createRoute builds for one sample site, with and without a
 * certificate. The expected strings also cover the indentation, since each route passes through
 * formatNginxBlock. Networks take the extra step through getFurtherDomains, and the last test
 * changes the result through filters.
 */
import { EOL } from "node:os";
import { afterEach, expect, test } from "vitest";
import { filters, HooksMain } from "../../../shared/hooks/HooksMain.ts";
import { Site } from "../../../shared/models/Site.ts";
import { createRoute, getFurtherDomains } from "./createRoute.ts";

// Filters outlive the test that adds them, and would change the routes of later ones.
afterEach(() => filters.clear());

const site = new Site({ id: "blog", domain: "www.blog.local", services: {} });
const options = { port: 10_004, openPortsFolder: "open-ports", hasCertificate: true, furtherDomains: [] };

test("a site is reached over both protocols, under its domain without www and all below it", () => {
  // Both servers share this ending. Lines with a lone tab are empty entries, which get indented
  // too.
  const location = `
	if (!-f open-ports/10004) {
		return 503 "This site does not run.\\n";
	}
	
	location / {
		proxy_pass http://site-www.blog.local;
		include location-block.conf;
	}
	
	
}
`;
  expect(createRoute(site, options).replaceAll(EOL, "\n")).toBe(`server {
	server_name blog.local *.blog.local;
	
	include server-block.conf;
	${location}
server {
	server_name blog.local *.blog.local;
	
	ssl_certificate      ../certs/www.blog.local.crt;
	ssl_certificate_key  ../certs/www.blog.local.key;
	
	include server-block-ssl.conf;
	${location}
upstream site-www.blog.local {
	server 127.0.0.1:10004;
	keepalive 64;
	keepalive_timeout 3s;
}
`);
  expect(createRoute(site, { ...options, hasCertificate: false })).not.toContain("ssl");
});

test("a network is reached under the domains of all its sites", () => {
  // The first falls under *.blog.local and is dropped, so only news.example is added.
  const multiSiteDomains = ["http://shop.blog.local/", "http://news.example/"];
  const network = new Site({ ...site.toJSON(), multiSiteDomains });
  const furtherDomains = getFurtherDomains(network, [network]);
  expect(createRoute(network, { ...options, furtherDomains })).toContain(
    "server_name blog.local *.blog.local news.example;",
  );
  // A copy has the list of its source.
  const copy = new Site({ ...network.toJSON(), id: "copy", domain: "a-copy.local" });
  // The network stands before its copy in the list, so it keeps news.example.
  expect(getFurtherDomains(copy, [network, copy])).toEqual([]);
  expect(getFurtherDomains(network, [network, copy])).toEqual(["news.example"]);
});

test("add-ons send visitors elsewhere and add locations", () => {
  // A line that differs from the default replaces the named upstream.
  HooksMain.addFilter("routerServiceProxyPass", (line) => line.replace("10004", "3000"));
  HooksMain.addFilter("routerServiceLocationBlocks", (blocks) => `${blocks}location /api {\n\t\t\t\treturn 204;\n\t}`);
  const [plain, secure] = createRoute(site, options).split(`${EOL}server {`);
  for (const server of [plain, secure]) {
    expect(server).toContain("\t\tproxy_pass http://127.0.0.1:3000;");
    expect(server).toContain(["\tlocation /api {", "\t\treturn 204;", "\t}"].join(EOL));
  }
});

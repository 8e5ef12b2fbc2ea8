import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import { isInDomain } from "../../../shared/helpers/isInDomain.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { HostsFileService } from "../hostsFile/HostsFileService.ts";
import { formatNginxBlock } from "./formatNginxBlock.ts";

interface RouteOptions {
  port: number;
  /** Where a file with the port's number tells that the site runs. Without it, the site counts as running. */
  openPortsFolder?: string;
  hasCertificate: boolean;
  furtherDomains: string[];
}

/**
 * The configuration that sends the visitors of a domain, and of all below it, to the site's own web server while it
 * runs.
 */
export function createRoute(
  site: Site,
  { port, openPortsFolder, hasCertificate, furtherDomains }: RouteOptions,
): string {
  const { domain } = site;
  const name = domain.replace(/^www\./, "");
  const serverName = ["server_name", name, `*.${name}`, ...furtherDomains].join(" ");
  const upstream = `site-${domain}`;
  const direct = `proxy_pass http://127.0.0.1:${port};`;
  const chosen = HooksMain.applyFilters("routerServiceProxyPass", direct, site);
  const furtherLocations = HooksMain.applyFilters("routerServiceLocationBlocks", "", site);

  const refusal = openPortsFolder
    ? [`if (!-f ${openPortsFolder}/${port}) {`, String.raw`return 503 "This site does not run.\n";`, "}", ""]
    : [];

  const createServer = (...listen: string[]) => [
    "server {",
    `${serverName};`,
    "",
    ...listen,
    "",
    ...refusal,
    "location / {",
    // Only to an upstream with a name does nginx keep its connections, which doubles what it can do.
    chosen === direct ? `proxy_pass http://${upstream};` : chosen,
    "include location-block.conf;",
    "}",
    furtherLocations,
    "",
    "}",
    "",
  ];
  const lines = createServer("include server-block.conf;");
  if (hasCertificate) {
    lines.push(
      ...createServer(
        `ssl_certificate      ../certs/${domain}.crt;`,
        `ssl_certificate_key  ../certs/${domain}.key;`,
        "",
        "include server-block-ssl.conf;",
      ),
    );
  }
  // Shorter than any web server waits, so that none closes a connection at the moment in which it gets a request.
  lines.push(`upstream ${upstream} {`, `server 127.0.0.1:${port};`, "keepalive 64;", "keepalive_timeout 3s;", "}", "");
  return formatNginxBlock(lines.join("\n"));
}

/**
 * A network may have sites under domains of their own, from which the hosts file also leads here. The copy of a network
 * names those of its source too, which came before it and keeps them.
 */
export function getFurtherDomains(network: Site, sites: Site[]): string[] {
  const getDomains = (site: Site) => HostsFileService.getDomainsArray({ [site.id]: site });
  const earlierSites = sites.slice(
    0,
    sites.findIndex(({ id }) => id === network.id),
  );
  return getDomains(network)
    .filter((domain) => ![network, ...sites].some((site) => isInDomain(domain, site.domain)))
    .filter((domain) => !earlierSites.some((site) => getDomains(site).includes(domain)));
}

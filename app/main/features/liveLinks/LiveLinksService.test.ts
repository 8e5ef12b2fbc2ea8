import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { type ClientRequest, createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { once } from "node:events";
import { request } from "node:https";
import { type AddressInfo, createServer as createTcpServer } from "node:net";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { getCACertificates, setDefaultCACertificates } from "node:tls";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type Outside, startStandIns } from "../../../../test/standIns/startStandIns.ts";
import { moveEndpoints } from "../../../shared/constants/endpoints.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { LiveLinkState } from "../../../shared/types/LiveLink.ts";
import type { OrvelHubApiService } from "../../accounts/hub/OrvelHubApiService.ts";
import { createHubApi } from "../../accounts/hub/testing/createHubApi.ts";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import { LiveLinksMuPluginService } from "./LiveLinksMuPluginService.ts";
import { LiveLinksService } from "./LiveLinksService.ts";
import { readStatus } from "./openTunnel.ts";

const server = createServer((_request, response) => response.end("Fresh bread"));
let outside: Outside<"hub">;
beforeAll(async () => {
  outside = await startStandIns("hub");
  moveEndpoints(outside.endpoints);
  const certificate = readFileSync(outside.environment.NODE_EXTRA_CA_CERTS!, "utf8");
  setDefaultCACertificates([...getCACertificates(), certificate]);
  await once(server.listen(0, "127.0.0.1"), "listening");
});
afterAll(async () => {
  server.close();
  await outside[Symbol.asyncDispose]();
});

let fixture: SiteFixture;
let hub: OrvelHubApiService;
const createTunnelRequest = vi.fn<OrvelHubApiService["createTunnelRequest"]>();
let links: LiveLinksService;
let site: Site;
let helper: string;

/** The application's services, as they are after its start. */
function createLinks(): LiveLinksService {
  const liveLinksMuPlugin = new LiveLinksMuPluginService(fixture.services);
  const services = Object.create(fixture.services, {
    addIpcAsyncListener: { value: () => {} },
    liveLinksMuPlugin: { value: liveLinksMuPlugin },
    orvelHubAPI: { value: { createTunnelRequest, getAvailableSubdomain: () => hub.getAvailableSubdomain() } },
  });
  const created = new LiveLinksService(services as typeof fixture.services);
  created.listen();
  return created;
}

beforeEach(() => {
  fixture = new SiteFixture();
  fixture.write({ [join(fixture.folder, "orvel-by-tarnwell-live-link-helper.php")]: "<?php" });
  const ports = { HTTP: [(server.address() as AddressInfo).port] };
  site = fixture.addSite("shop", { services: { nginx: { version: "1", role: "http", ports } } });
  fixture.running.add("shop");
  helper = join(site.paths.webRoot, "wp-content", "mu-plugins", "orvel-by-tarnwell-live-link-helper.php");
  const accessToken = outside.hub.signIn.issueTokens().access_token;
  hub = createHubApi(() => accessToken);
  createTunnelRequest.mockReset().mockImplementation((input) => hub.createTunnelRequest(input));
  links = createLinks();
});
afterEach(async () => {
  await links.onDestroy();
  fixture.close();
});

const getSettings = () => fixture.services.siteData.getSite("shop")!.liveLinkSettings;
/** How the site's public address answers visitors without a password. */
const readLink = () => {
  const name = getSettings()?.subdomain ?? "quiet-oven-1";
  return readStatus(new URL(`https://${name}.${outside.hub.clusterUrl}`), new AbortController().signal);
};

test("a link has the address and the password that the hub gave, until it is stopped", async () => {
  const state = (await links.start(site))!;
  const { subdomain, basicAuthUsername, basicAuthPassword } = getSettings()!;
  const hostname = `${subdomain}.${outside.hub.clusterUrl}`;
  expect(state).toEqual({ hostname, username: basicAuthUsername, password: basicAuthPassword });
  expect([await readLink(), existsSync(helper)]).toEqual([401, true]);
  expect(await links.start(site)).toBe(state);

  const stop = links.stop(site);
  expect(links.getProcesses()).toMatchObject({ shop: { disabling: true } });
  await stop;
  expect([await readLink(), existsSync(helper), links.getProcesses()]).toEqual([404, false, {}]);
  expect((await links.start(site))!.hostname).toBe(hostname);
});

test("a link whose line breaks comes back by itself", async () => {
  const { hostname } = (await links.start(site))!;
  await outside.hub.restartRelay();
  await expect.poll(() => links.getProcesses()).toMatchObject({ shop: { hostname, reconnecting: true } });
  await expect.poll(() => links.getProcesses().shop!.reconnecting).toBeUndefined();
  expect(await readLink()).toBe(401);
});

/** Resolves when the hub is asked the next time. It gives its answer only when that is called. */
function holdHub(): Promise<() => void> {
  const { promise: asked, resolve: onAsked } = Promise.withResolvers<() => void>();
  createTunnelRequest.mockImplementationOnce(async (input) => {
    const { promise: released, resolve: release } = Promise.withResolvers<void>();
    onAsked(release);
    await released;
    return await hub.createTunnelRequest(input);
  });
  return asked;
}

/** The moments in which somebody may end a link. What they return happens afterwards. */
const moments = {
  async "while the hub is asked"() {
    const asked = holdHub();
    void links.start(site);
    return await asked;
  },
  async "while the relay is silent"() {
    const silent = createTcpServer().listen(0, "127.0.0.1");
    await once(silent, "listening");
    const { clusterUrl } = outside.hub;
    outside.hub.clusterUrl = `localhost:${(silent.address() as AddressInfo).port}`;
    void links.start(site);
    await once(silent, "connection");
    outside.hub.clusterUrl = clusterUrl;
    return () => void silent.close();
  },
  async "before it looks for the relay again"() {
    await links.start(site);
    await outside.hub.restartRelay();
    await expect.poll(() => links.getProcesses().shop!.reconnecting).toBe(true);
    return () => undefined;
  },
  async "while it looks for the relay again"() {
    await links.start(site);
    const asked = holdHub();
    await outside.hub.restartRelay();
    return await asked;
  },
};

const ends = {
  stopped: () => links.stop(site),
  "stopped with its site": () => {
    sendIPCEvent("siteStopped:before", site);
    return expect.poll(() => [existsSync(helper), links.getProcesses()]).toEqual([false, {}]);
  },
  "stopped with the application": () => links.onDestroy(),
};

test.each(Object.keys(moments).flatMap((moment) => Object.keys(ends).map((end) => [end, moment] as const)))(
  "a link that is %s %s does not open any more",
  async (end, moment) => {
    const goOn = await moments[moment as keyof typeof moments]();
    const { length } = createTunnelRequest.mock.calls;
    await ends[end as keyof typeof ends]();
    goOn();
    // The first try to connect again would come after a second.
    await delay(moment.includes("again") ? 1200 : 50);
    expect([existsSync(helper), links.getProcesses(), fixture.errors]).toEqual([false, {}, []]);
    expect(createTunnelRequest.mock.calls).toHaveLength(length);
    expect(await readLink()).toBe(404);
  },
);

test("the last wish counts, however fast somebody changes their mind", async () => {
  const asked = holdHub();
  const starts = [links.start(site), links.start(site)];
  const release = await asked;
  void links.stop(site);
  starts.push(links.start(site));
  const last = links.stop(site);
  release();
  await last;
  expect(await Promise.all(starts)).toEqual([null, null, null]);
  expect([existsSync(helper), links.getProcesses()]).toEqual([false, {}]);

  void links.stop(site);
  expect(await links.start(site)).toMatchObject({ username: "guest" });
  expect([await readLink(), existsSync(helper)]).toEqual([401, true]);
});

test("a link that can't open leaves nothing in the site, and people hear why", async () => {
  outside.hub.signIn.accessTokens.clear();
  expect(await links.start(site)).toBeNull();
  await expect.poll(() => existsSync(helper)).toBe(false);
  expect(fixture.errors).toEqual(["Uh-oh! Could not start Live Link. shop: Unauthenticated."]);

  fixture.running.clear();
  expect(await links.start(site)).toBeNull();
  expect(fixture.errors[1]).toContain("Double-check that the Orvel site is running");
});

function visit({ hostname, username, password }: LiveLinkState): ClientRequest {
  const { port } = new URL(`https://${hostname}`);
  return request({ host: "127.0.0.1", port, headers: { host: hostname }, auth: `${username}:${password}` })
    .on("error", () => undefined)
    .end();
}

test("a link leads to the site's new domain when that changes, also while the list of sites is damaged", async () => {
  const link = (await links.start(site))!;
  const { siteData, userData } = fixture.services;
  const readHost = async () => {
    const asked = once(server, "request") as Promise<[IncomingMessage]>;
    visit(link);
    return (await asked)[0].headers.host;
  };
  siteData.updateSite("shop", { domain: "bakery.local" });
  expect(await readHost()).toBe("bakery.local");
  const path = userData.getPath("sites");
  const list = readFileSync(path);
  writeFileSync(path, "{");
  expect(await readHost()).toBe("bakery.local");
  writeFileSync(path, list);
});

test("visitors get cookies for the public address, also when the site names its own domain", async () => {
  const link = (await links.start(site))!;
  server.prependOnceListener("request", (_request, response: ServerResponse) => {
    response.setHeader("set-cookie", ["cart=1; Domain=.shop.local; path=/", "theme=domain=x"]);
  });
  const [{ headers }] = (await once(visit(link), "response")) as [IncomingMessage];
  expect(headers["set-cookie"]).toEqual(["cart=1; path=/", "theme=domain=x"]);
});

test("links end when the servers of their sites are gone, and people hear of all of them at once", async () => {
  const services = { nginx: { version: "1", role: "http" as const, ports: { HTTP: [9] } } };
  fixture.services.siteData.updateSite("shop", { services });
  const bakery = fixture.addSite("bakery", { services });
  fixture.running.add("bakery");
  for (const link of await Promise.all([links.start(site), links.start(bakery)])) visit(link!);
  await expect.poll(() => links.getProcesses()).toEqual({});
  await expect.poll(() => fixture.errors).not.toEqual([]);
  expect(fixture.errors).toEqual([
    expect.stringMatching(/(shop, bakery|bakery, shop): Double-check that the Orvel site is running/),
  ]);
  expect(existsSync(helper)).toBe(false);
});

test("after a kill, the next start takes the helper away, also from old files that a site gets back first", async () => {
  await links.start(site);
  rmSync(helper);
  const undoing = fixture.services.siteQueue.run("shop", async () => {
    await delay(50);
    fixture.write({ [helper]: "<?php" });
  });
  await new LiveLinksMuPluginService(fixture.services).recover();
  await undoing;
  expect(existsSync(helper)).toBe(false);
  expect(fixture.services.userData.get("unfinished-live-links")).toBeUndefined();
});

test("the site keeps its address, gets another when that is taken, and others on demand", async () => {
  const credentials = { basicAuthUsername: "ann", basicAuthPassword: "bread" };
  const { siteData } = fixture.services;
  siteData.updateSite("shop", { liveLinkSettings: { subdomain: "taken", ...credentials } });
  await links.createTunnelRequest(site);
  const { subdomain } = getSettings()!;
  expect(getSettings()).toEqual({ subdomain: expect.stringContaining("quiet-oven"), ...credentials });
  await links.createTunnelRequest(site);
  expect(getSettings()!.subdomain).toBe(subdomain);
  await links.regenerateURL("shop");
  expect(getSettings()).toEqual({ subdomain: expect.stringContaining("quiet-oven"), ...credentials });
  expect(getSettings()!.subdomain).not.toBe(subdomain);
  const other = getSettings()!.subdomain;
  links.updateAuth({ siteId: "shop", username: "bea", password: "cake!" });
  expect(getSettings()).toEqual({ subdomain: other, basicAuthUsername: "bea", basicAuthPassword: "cake!" });
});

test("an open link keeps its address when another one, asked for earlier, comes late", async () => {
  const { promise: late, resolve: answer } =
    Promise.withResolvers<Awaited<ReturnType<OrvelHubApiService["getAvailableSubdomain"]>>>();
  vi.spyOn(hub, "getAvailableSubdomain").mockReturnValueOnce(late);
  const asked = links.regenerateURL("shop");
  const { hostname } = (await links.start(site))!;
  answer({ subdomain: "late", basicAuthUsername: "ann", basicAuthPassword: "bread" });
  await asked;
  expect(hostname).toBe(`${getSettings()!.subdomain}.${outside.hub.clusterUrl}`);
});

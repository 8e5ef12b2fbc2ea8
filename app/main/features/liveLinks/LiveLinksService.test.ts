import { existsSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { getCACertificates, setDefaultCACertificates } from "node:tls";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type Outside, startStandIns } from "../../../../test/standIns/startStandIns.ts";
import { Relay } from "../../../../relay/Relay.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import type { HubTunnels } from "./HubTunnels.ts";
import { LiveLinksMuPluginService } from "./LiveLinksMuPluginService.ts";
import { LiveLinksService } from "./LiveLinksService.ts";
import { readStatus } from "./openTunnel.ts";
import { askHub } from "./testing/askHub.ts";

const server = createServer((_request, response) => response.end("Fresh bread"));
let outside: Outside<"hub">;
beforeAll(async () => {
  outside = await startStandIns("hub");
  const certificate = readFileSync(outside.environment.NODE_EXTRA_CA_CERTS!, "utf8");
  setDefaultCACertificates([...getCACertificates(), certificate]);
  await once(server.listen(0, "127.0.0.1"), "listening");
});
afterAll(async () => {
  server.close();
  await outside[Symbol.asyncDispose]();
});

let fixture: SiteFixture;
let hub: HubTunnels;
let links: LiveLinksService;
let site: Site;
let helper: string;

/** The application's services, as they are after its start. */
function createLinks(): LiveLinksService {
  const liveLinksMuPlugin = new LiveLinksMuPluginService(fixture.services);
  const services = Object.create(fixture.services, {
    addIpcAsyncListener: { value: () => {} },
    liveLinksMuPlugin: { value: liveLinksMuPlugin },
    orvelHubAPI: { value: hub },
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
  hub = askHub(outside.hub);
  links = createLinks();
});
afterEach(async () => {
  await links.onDestroy();
  fixture.close();
});

const getSettings = () => fixture.services.siteData.getSite("shop")!.liveLinkSettings;
const readLink = (name = getSettings()!.subdomain) =>
  readStatus(new URL(`https://${name}.${outside.hub.clusterUrl}`), new AbortController().signal);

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

import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { analyticsV2 as windowAnalytics } from "../../../renderer/_helpers/analyticsV2.ts";
import { endpoints } from "../../../shared/constants/endpoints.ts";
import { connectBroadcast, sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import { UserData } from "../app/UserData.ts";
import type { Services } from "../../start/Services.ts";
import { AnalyticsClient } from "./AnalyticsClient.ts";
import { AnalyticsV2Service } from "./AnalyticsV2Service.ts";
import { analyticsV2 } from "./analyticsV2.ts";
import { identifyDevice } from "./identifyDevice.ts";
import { trackAppOpen } from "../../start/trackAppOpen.ts";

interface Message {
  type: string;
  event?: string;
  userId: string;
  properties?: Record<string, unknown>;
  traits?: Record<string, unknown>;
}

let home: string;
let deliveries: { authorization?: string; messages: Message[] }[] = [];
let answer: "ok" | "trouble" | "nothing" = "ok";

const server = createServer((request, response) => {
  void text(request).then((body) => {
    const { messages } = JSON.parse(body) as { messages: Message[] };
    deliveries.push({ authorization: request.headers.authorization, messages });
    if (answer !== "nothing") response.writeHead(answer === "ok" ? 200 : 500).end();
  });
});

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), "orvel-usage-"));
  processContext.shellPaths = { userDataPath: join(home, "Orvel"), appPath: home, resourcesPath: home };
  processContext.orvelVersion = "10.2.0";
  processContext.machineInfo = { id: "machine-1" };
  processContext.userInfo = { email: "ann@example.com" };
  globalThis.sessionId = "session-1";
  deliveries = [];
  answer = "ok";
  await once(server.listen(0, "127.0.0.1"), "listening");
  vi.spyOn(endpoints, "usageEvents", "get").mockReturnValue(
    `http://127.0.0.1:${(server.address() as AddressInfo).port}/events`,
  );
});

afterEach(async () => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  server.closeAllConnections();
  await new Promise((closed) => server.close(closed));
  rmSync(home, { recursive: true });
});

async function nextDelivery() {
  await expect.poll(() => deliveries).not.toEqual([]);
  return deliveries.shift()!;
}

/** Connects a window with the main process. */
function listen(): AnalyticsV2Service {
  const messages = new Messages();
  connectBroadcast({ toWindow: () => {}, toMainProcess: (...message) => messages.emitJson(...message) });
  const service = new AnalyticsV2Service({ desktopShell: { messages } as unknown as DesktopShell });
  service.listen();
  return service;
}

test("nothing leaves the machine until the user agrees; then events of one moment go together", async () => {
  analyticsV2.trackEvent("v2_before");
  analyticsV2.identifyUser({ traits: { osArch: "x64" } });
  UserData.set("data-collection", { enabled: false });
  analyticsV2.trackEvent("v2_refused");
  UserData.set("data-collection", { enabled: true });
  analyticsV2.identifyUser({ traits: { osArch: "arm64" } });
  analyticsV2.trackEvent("v2_site_start", { location: "sidebar" });

  const { authorization, messages } = await nextDelivery();
  expect(Buffer.from(authorization!.replace("Basic ", ""), "base64").toString()).toMatch(/^\w{32}:$/);
  expect(messages).toEqual([
    { type: "identify", userId: "machine-1", traits: { osArch: "arm64" }, timestamp: expect.any(String) as string },
    {
      type: "track",
      event: "v2_site_start",
      userId: "machine-1",
      properties: {
        orvelVersion: "10.2.0",
        sessionId: "session-1",
        location: "sidebar",
        email: "ann@example.com",
      },
      timestamp: expect.any(String) as string,
    },
  ]);
});

test("beta builds always record, an automated run only who it is", async () => {
  UserData.set("data-collection", { enabled: false });
  UserData.set("analytics-settings", { writeKey: "own" });
  processContext.orvelVersion = "10.2.0+orvel-beta-7017";
  vi.stubEnv("UI_AUTOMATION_USER_DATA_DIR", "/tmp/run");
  analyticsV2.trackEvent("v2_automated");
  analyticsV2.identifyUser({ traits: {} });
  vi.stubEnv("UI_AUTOMATION_USER_DATA_DIR", undefined);
  analyticsV2.trackEvent("v2_beta");

  const { authorization, messages } = await nextDelivery();
  expect(messages.map(({ type, event }) => event ?? type)).toEqual(["identify", "v2_beta"]);
  expect(authorization).toBe(`Basic ${Buffer.from("own:").toString("base64")}`);
});

test("windows and their add-ons record through the main process, which knows the user's choice", async () => {
  listen();
  windowAnalytics.trackEvent("v2_refused");
  UserData.set("data-collection", { enabled: true });
  const record = windowAnalytics.trackEventWithStatus("v2_sign_in", { host: "VEL" });
  processContext.userInfo = { email: "ann@example.com", velEmail: "vel@example.com" };
  record("success");
  sendIPCEvent("analyticsV2:track", "addonOpened");
  sendIPCEvent("analyticsV2:identify", { traits: { hasAddon: true } });

  const { messages } = await nextDelivery();
  const common = { orvelVersion: "10.2.0", sessionId: "session-1", email: "ann@example.com" };
  expect(messages).toMatchObject([
    { event: "v2_sign_in_success", properties: { ...common, host: "VEL" } },
    { event: "v2_addon_opened", properties: { ...common, velEmail: "vel@example.com" } },
    { type: "identify", traits: { hasAddon: true } },
  ]);
  expect(messages[0]?.properties).not.toHaveProperty("velEmail");
});

test("the start tells what machine this is and what the sites run on, but no names and addresses of sites", async () => {
  UserData.set("data-collection", { enabled: true });
  UserData.set("tarnwell-api", {});
  mkdirSync(join(home, "Orvel by Tarnwell"));
  writeFileSync(join(home, "Orvel by Tarnwell", "machine-info.json"), '{"id":"classic-1"}');
  const warn = vi.fn<Logger["warn"]>();
  identifyDevice({ warn } as Partial<Logger> as Logger);
  const services = { php: { version: "8.2.10" } };
  const site = new Site({ id: "a1", name: "Secret project", domain: "secret.local", path: "~/secret", services });
  trackAppOpen({
    analyticsV2: new AnalyticsV2Service({ desktopShell: {} as DesktopShell }),
    siteData: { getSites: () => ({ a1: site }) } as Partial<Services["siteData"]> as Services["siteData"],
  });

  const { messages } = await nextDelivery();
  expect(messages).toMatchObject([
    {
      traits: {
        connectedToTarnwell: true,
        osTotalmem: expect.any(Number) as number,
        osCpuThreads: expect.any(Number) as number,
        osPlatform: process.platform,
        orvelChannel: "dev",
        email: "ann@example.com",
        classicUserId: "classic-1",
      },
    },
    { event: "v2_app_open" },
    { event: "v2_site_manifest", properties: { siteList: [{ id: "a1", services }], when: "app open" } },
  ]);
  expect(JSON.stringify(messages)).not.toMatch(/secret/i);
  expect(warn).toHaveBeenCalledWith("ready", expect.objectContaining({ orvelVersion: "10.2.0" }));
  expect(JSON.stringify(warn.mock.calls)).not.toContain("ann@example.com");
});

test("a service in trouble is asked once about each event, and later ones still go out", async () => {
  const client = new AnalyticsClient(() => "key");
  const send = (event: string) => client.send({ type: "track", event, userId: null, properties: {} });
  answer = "trouble";
  for (let count = 0; count < 600; count++) send("v2_first");
  expect((await nextDelivery()).messages).toHaveLength(500);
  answer = "ok";
  send("v2_second");
  expect((await nextDelivery()).messages).toMatchObject([{ event: "v2_second" }]);
});

test("the last event leaves before the application ends, which waits only a moment for it", async () => {
  const service = listen();
  UserData.set("data-collection", { enabled: true });
  await service.onDestroy();
  expect(deliveries).toEqual([]);
  answer = "nothing";
  analyticsV2.trackEvent("v2_app_close");
  const startMs = performance.now();
  await service.onDestroy();
  expect(performance.now() - startMs).toBeLessThan(2000);
  expect(deliveries).toMatchObject([{ messages: [{ event: "v2_app_close" }] }]);
});

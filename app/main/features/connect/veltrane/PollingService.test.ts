import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FetchError } from "../../../../shared/hostingApi/errors.ts";
import type { HostingRecord } from "../../../../shared/hostingApi/records.ts";
import { SiteProgress } from "../../../sites/siteProcesses/SiteProgress.ts";
import { PollingService } from "./PollingService.ts";

type Install = HostingRecord<"Installation">;

const install = { id: "7", name: "shop", account: { id: "mill" }, localSiteId: "local", phpVersion: "8.2" };
const getInstall = vi.fn<() => Promise<Install>>();
const trackEvent = vi.fn<(event: string, properties: object) => void>();
const tell = vi.fn<(failure: { text: string }) => void>();
let services: ConstructorParameters<typeof PollingService>[0];
let events: unknown[][];
const listEvents = (channel: string) => events.filter(([name]) => name === channel).map(([, ...args]) => args);
const listStatuses = () => listEvents("updateSiteStatus").map(([, status]) => status);

beforeEach(() => {
  vi.useFakeTimers();
  globalThis.quitFlags = { willQuitApp: false };
  events = [];
  getInstall.mockReset().mockResolvedValue({ ...install, status: "pending" });
  trackEvent.mockReset();
  const sendIPCEvent = (...event: unknown[]) => void events.push(event);
  const siteProcessManager = { getSiteStatus: () => listStatuses().at(-1) ?? "running" };
  const records = new Map<string, unknown>();
  services = {
    analyticsV2: { trackEvent },
    capi: { getInstall },
    errorHandler: { tell },
    orvelLogger: { child: () => ({ info() {}, error() {} }) },
    sendIPCEvent,
    siteData: { getSite: () => ({ name: "Bakery" }) },
    siteProgress: new SiteProgress({ sendIPCEvent, siteProcessManager } as never),
    userData: {
      get: (name: string, usual: unknown) => records.get(name) ?? usual,
      set: (name: string, record: unknown) => void records.set(name, record),
      remove: (name: string) => void records.delete(name),
    },
  } as never;
  new PollingService(services).pollInstall(install, 10_000);
});
afterEach(() => void vi.useRealTimers());

test("the push can start when the install is active, with what the last look at it has shown", async () => {
  await vi.advanceTimersByTimeAsync(9_999);
  expect(getInstall).not.toHaveBeenCalled();
  expect(listStatuses()).toEqual(["pushing_creating"]);
  await vi.advanceTimersByTimeAsync(120_001);
  expect(listEvents("updateSiteMessage").map(([, message]) => message)).toEqual([
    expect.objectContaining({ label: "Building site on Veltrane" }),
    expect.objectContaining({ timeStampText: "Still working on it" }),
  ]);

  const ready: Install = { ...install, name: "shop2", status: "active", site: { id: "3" }, environment: "staging" };
  getInstall.mockResolvedValue({ ...ready, primaryDomain: "shop.example" });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(listEvents("capi:installReady")).toEqual([
    [
      {
        veltraneInstallId: "7",
        veltraneInstallName: "shop2",
        veltraneSiteId: "3",
        localSiteId: "local",
        veltranePrimaryDomain: "shop.example",
        environment: "staging",
        includeSql: true,
      },
    ],
  ]);
  expect(listStatuses()).toEqual(["pushing_creating", "running"]);
  expect(getInstall).toHaveBeenCalledTimes(14);
  expect(trackEvent.mock.calls).toMatchObject([
    ["v2_connect_create_vel_site_start", { environmentId: "7", pollingDuration: null }],
    ["v2_connect_create_vel_site_success", { accountId: "mill", pollingDuration: 140_000 }],
  ]);
});

test("a slow answer is waited for, and counts once", async () => {
  const { promise, resolve } = Promise.withResolvers<Install>();
  getInstall.mockReturnValue(promise);
  await vi.advanceTimersByTimeAsync(35_000);
  resolve({ ...install, status: "active" });
  await vi.advanceTimersByTimeAsync(35_000);
  expect(getInstall).toHaveBeenCalledTimes(1);
  expect(listEvents("capi:installReady")).toHaveLength(1);
});

test("the next start tells of an install for which nobody has waited", async () => {
  const tellLeftovers = () => new PollingService(services).tellLeftovers();
  for (const _ of ["once", "not again"]) await tellLeftovers();
  expect(tell.mock.calls).toEqual([[expect.objectContaining({ text: expect.stringContaining('"Bakery"') as string })]]);
});

test("a short loss of the network doesn't end the wait", async () => {
  const offline = new FetchError(new Error("no network"), "failed");
  for (const _ of Array(4)) getInstall.mockRejectedValueOnce(offline);
  await vi.advanceTimersByTimeAsync(50_000);
  for (const _ of Array(4)) getInstall.mockRejectedValueOnce(offline);
  getInstall.mockResolvedValue({ ...install, status: "active" });
  await vi.advanceTimersByTimeAsync(50_000);
  expect(listEvents("capi:installReady")).toHaveLength(1);
});

test.each([
  ["no network", 50_000, () => getInstall.mockRejectedValue(new FetchError(new Error("no network"), "failed"))],
  ["404 Not Found", 10_000, () => getInstall.mockRejectedValue(new Error("404 Not Found"))],
  ["Veltrane has not finished after 60 minutes.", 60 * 60_000, () => {}],
])("people learn that nothing was pushed: %s", async (reason, afterMs, fail) => {
  fail();
  await vi.advanceTimersByTimeAsync(afterMs - 1);
  expect(listEvents("showSiteBanner")).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(listEvents("showSiteBanner")).toEqual([
    [expect.objectContaining({ siteID: "local", message: expect.stringContaining(reason) })],
  ]);
  expect(listStatuses()).toEqual(["pushing_creating", "running"]);
  expect(trackEvent).toHaveBeenLastCalledWith(
    "v2_connect_create_vel_site_failure",
    expect.objectContaining({ errorMessage: reason, pollingDuration: afterMs }),
  );
  await vi.advanceTimersByTimeAsync(60_000);
  expect(events.at(-1)![0]).toBe("updateSiteStatus");
});

import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FetchError } from "../../../../shared/hostingApi/errors.ts";
import type { HostingRecord } from "../../../../shared/hostingApi/records.ts";
import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import type { SiteBanner } from "../../../../shared/types/SiteBanner.ts";
import type { SiteJSON } from "../../../../shared/types/SiteJSON.ts";
import { SiteProgress } from "../../../sites/siteProcesses/SiteProgress.ts";
import { PollingService } from "./PollingService.ts";

type Install = HostingRecord<"Installation">;

const install = { id: "7", name: "shop", account: { id: "mill" }, localSiteId: "local", phpVersion: "8.2" };
const getInstall = vi.fn<() => Promise<Install>>();
const push = vi.fn<(connectArgs: ConnectArgs) => Promise<boolean>>();
const trackEvent = vi.fn<(event: string, properties: object) => void>();
const tell = vi.fn<(failure: { text: string }) => void>();
let services: ConstructorParameters<typeof PollingService>[0];
let events: unknown[][];
let site: Partial<SiteJSON>;
const listEvents = (channel: string) => events.filter(([name]) => name === channel).map(([, ...args]) => args);
const listStatuses = () => listEvents("updateSiteStatus").map(([, status]) => status);

beforeEach(() => {
  vi.useFakeTimers();
  globalThis.quitFlags = { willQuitApp: false };
  events = [];
  site = { name: "Bakery", hostConnections: [{ hostId: "vel", userId: "ann" }] };
  getInstall.mockReset().mockResolvedValue({ ...install, status: "pending" });
  trackEvent.mockReset();
  push.mockReset().mockResolvedValue(true);
  const sendIPCEvent = (...event: unknown[]) => void events.push(event);
  const siteProcessManager = { getSiteStatus: () => listStatuses().at(-1) ?? "running" };
  const records = new Map<string, unknown>();
  services = {
    analyticsV2: { trackEvent },
    capi: { getInstall },
    errorHandler: { tell },
    orvelLogger: { child: () => ({ info() {}, error() {} }) },
    sendIPCEvent,
    siteData: { getSite: () => site, updateSite: (_id: string, changes: object) => Object.assign(site, changes) },
    siteProgress: new SiteProgress({ sendIPCEvent, siteProcessManager } as never),
    userData: {
      get: (name: string, usual: unknown) => records.get(name) ?? usual,
      set: (name: string, record: unknown) => void records.set(name, record),
      remove: (name: string) => void records.delete(name),
    },
    velPush: { push },
  } as never;
  new PollingService(services).pollInstall(install, 10_000);
});
afterEach(() => void vi.useRealTimers());

test("the site is pushed when the install is active, to what the last look at it has shown", async () => {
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
  const target = {
    veltraneInstallId: "7",
    veltraneInstallName: "shop2",
    veltraneSiteId: "3",
    localSiteId: "local",
    veltranePrimaryDomain: "shop.example",
    environment: "staging",
    includeSql: true,
  };
  expect(listEvents("capi:installReady")).toEqual([[target]]);
  expect(push.mock.calls).toEqual([
    [{ ...target, remoteSiteName: "shop2", connection: { hostId: "vel", userId: "ann" } }],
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
  for (const _ of ["once", "not again"]) await new PollingService(services).recover();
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

test("a computer that has slept for hours goes on waiting", async () => {
  await vi.advanceTimersByTimeAsync(10_000);
  vi.setSystemTime(Date.now() + 5 * 60 * 60_000);
  await vi.advanceTimersByTimeAsync(10_000);
  getInstall.mockResolvedValue({ ...install, status: "active" });
  await vi.advanceTimersByTimeAsync(10_000);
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
  expect(push).not.toHaveBeenCalled();
  expect(listStatuses()).toEqual(["pushing_creating", "running"]);
  expect(trackEvent).toHaveBeenLastCalledWith(
    "v2_connect_create_vel_site_failure",
    expect.objectContaining({ errorMessage: reason, pollingDuration: afterMs }),
  );
  await vi.advanceTimersByTimeAsync(60_000);
  expect(events.at(-1)![0]).toBe("updateSiteStatus");
});

const refusal = { error: { status: 400, statusText: "Bad Request", response: { errors: [] } } };
const notCreated = "The new site could not be created. Nothing has been pushed.";
const newSite = { accountId: "mill", siteName: "Jam", installName: "jam", environment: "staging" } as const;
const made = { remoteSiteId: "3", remoteSiteEnv: "staging" };

test.each([
  [
    "works",
    { ...install, status: "active", environment: "staging" },
    { target: made, pushes: 1, deleted: [], told: [] },
  ],
  ["is refused", refusal, { target: {}, pushes: 0, deleted: ["3"], told: [notCreated] }],
])("a site belongs to a new remote one only if its creation %s", async (_end, newInstall, expected) => {
  const deleted: string[] = [];
  const capi = {
    createSite: async () => ({ id: "3", name: "Jam" }),
    createInstall: async () => newInstall,
    deleteSite: async (id: string) => void deleted.push(id),
  };
  const connection = { hostId: "vel", userId: "ann" } as const;
  const request = { ...newSite, localSiteId: "local", connection };
  const created = await new PollingService({ ...services, capi } as never).createAndPush(request);
  await vi.advanceTimersByTimeAsync(0);
  expect(created.newRemoteInstall).toMatchObject(newInstall);
  const { target, ...others } = expected;
  expect({
    deleted,
    pushes: push.mock.calls.length,
    told: listEvents("showSiteBanner").map(([banner]) => (banner as SiteBanner).message),
    connections: site.hostConnections,
  }).toEqual({ ...others, connections: [{ ...connection, ...target }] });
});

test("people learn that a full disk of their own has kept a site from being created", async () => {
  services.userData.set = () => {
    throw new Error("No space left.");
  };
  const request = { ...newSite, localSiteId: "local", connection: { hostId: "vel" } } as const;
  await expect(new PollingService(services).createAndPush(request)).rejects.toThrow("No space left.");
  expect(listEvents("showSiteBanner")).toMatchObject([[{ message: "No space left. Nothing has been pushed." }]]);
});

test.each([
  ["there was no answer", { createSite: async () => ({ error: { ...refusal.error, status: 0 } }) }],
  [
    "it could not be deleted without its environment",
    {
      createSite: async () => ({ id: "3", name: "Jam" }),
      createInstall: async () => refusal,
      deleteSite: async () => refusal,
    },
  ],
])("people learn that a new site may be there because %s", async (_reason, capi) => {
  const request = { ...newSite, localSiteId: "local", connection: { hostId: "vel" } } as const;
  await new PollingService({ ...services, capi } as never).createAndPush(request);
  expect(listEvents("showSiteBanner")).toMatchObject([
    [{ message: expect.stringMatching(/may have created the site.* Nothing has been pushed\.$/) as string }],
  ]);
});

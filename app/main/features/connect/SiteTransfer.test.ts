import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { HostConnection } from "../../../shared/types/SiteJSON.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import type { SenderEvent } from "../../../shell/shell.ts";
import { SiteFixture } from "../../sites/siteProvisioner/testing/SiteFixture.ts";
import { ConnectHistoryService } from "./ConnectHistoryService.ts";
import { SiteTransfer, type TransferEnd, type TransferRequest } from "./SiteTransfer.ts";
import { tellFailedTransfer } from "./tellTransferEnd.ts";

let fixture: SiteFixture;
let banners: SiteBanner[];
const trackUsage = vi.fn<(event: string) => void>();

const connection: HostConnection = { hostId: "vel", remoteSiteId: "3" };
const earlier: HostConnection = { hostId: "vel", remoteSiteId: "1" };
const end: TransferEnd = { message: "All is there.", event: { remoteInstallName: "bakery" } };

beforeEach(() => {
  fixture = new SiteFixture();
  banners = [];
  trackUsage.mockReset();
  const { messages, services } = fixture;
  messages.on("showSiteBanner", (_event, banner: SiteBanner) => banners.push(banner));
  messages.on("clearConnectBanners", () => (banners = []));
  const trackEventWithStatus = (event: string) => (status: string) => trackUsage(`${event} ${status}`);
  Object.defineProperty(services, "analyticsV2", { value: { trackEvent() {}, trackEventWithStatus } });
});
afterEach(() => fixture.close());

function createTransfer(more: Partial<TransferRequest> = {}): SiteTransfer {
  const { running, services } = fixture;
  const site = fixture.addSite("shop", { hostConnections: [earlier] });
  running.add("shop");
  const direction = more.direction ?? "push";
  return new SiteTransfer(services, {
    site,
    hostId: "vel",
    direction,
    status: "pushing_v2",
    connection,
    describeOutcome: () => "Nothing has changed there.",
    tellFailure: (error, outcome) => {
      const failure = { siteId: site.id, hostId: "vel", direction, reason: (error as Error).message, outcome } as const;
      tellFailedTransfer(services, failure);
    },
    ...more,
  });
}
const readSite = () => fixture.services.siteData.getSite("shop")!;
const cancel = (id = "ConnectV2.push.shop.cancel") => fixture.messages.raise(id, {} as SenderEvent, []);

test.each<[string, (transfer: SiteTransfer) => Promise<TransferEnd | undefined>, object]>([
  ["works", async () => end, { isDone: true, message: end.message, connection, status: "success", entries: 1 }],
  [
    "fails",
    () => Promise.reject(new Error("No answer")),
    { message: "No answer. Nothing has changed there.", connection: earlier, status: "failure", entries: 0 },
  ],
  [
    "is cancelled",
    ({ cancellation }) => {
      cancel();
      return cancellation.unlessCancelled(new Promise(() => {}));
    },
    { connection: earlier, status: "failure", entries: 0 },
  ],
  ["needs something else first", async () => undefined, { connection: earlier, status: "failure", entries: 0 }],
])("a push that %s leaves what fits: connection, history, banner, usage", async (_end, step, expected) => {
  const isDone = await createTransfer().run(async (transfer) => {
    expect(fixture.news.at(-1)).toBe("shop pushing_v2");
    transfer.trackUsage({});
    return await step(transfer);
  });
  const { connectHistory } = fixture.services;
  expect({
    isDone,
    message: banners[0]?.message,
    connection: readSite().hostConnections![0],
    status: trackUsage.mock.lastCall![0].split(" ")[1],
    entries: connectHistory.getEvents("shop").length,
  }).toEqual({ isDone: false, message: undefined, ...expected });
  expect(fixture.news.at(-1)).toBe("shop running");
});

test("what has begun to change can't be cancelled any more", async () => {
  const isDone = await createTransfer().run(async (transfer) => {
    transfer.beginChange();
    cancel();
    transfer.cancellation.signal.throwIfAborted();
    return end;
  });
  expect(isDone).toBe(true);
});

test.each<[string, string, (transfer: SiteTransfer) => void]>([
  ["before anything changes", " Nothing has been transferred.", () => {}],
  ["in the middle of a change", "", (transfer) => transfer.beginChange()],
])("people read after the next start that a push was cut short %s", async (_when, outcome, step) => {
  const { services } = fixture;
  const startAgain = () => {
    const history = new ConnectHistoryService(services);
    void history.recover();
    return history.getFailure("shop")?.message;
  };
  await createTransfer().run(async (transfer) => {
    step(transfer);
    expect(startAgain()).toBe(`Orvel ended before the push did.${outcome}`);
    return end;
  });
  // The quit ends what the push needs.
  await createTransfer().run(async (transfer) => {
    step(transfer);
    globalThis.quitFlags.willQuitApp = true;
    throw new Error("The database has gone away");
  });
  expect(startAgain()).toBe(`Orvel ended before the push did.${outcome}`);
  globalThis.quitFlags.willQuitApp = false;
  await createTransfer().run(async () => end);
  expect(startAgain()).toBeUndefined();
});

test("a transfer starts its site, and doesn't begin if that fails", async () => {
  const steps = vi.fn<() => Promise<TransferEnd>>(async () => end);
  const runStopped = async () => {
    const transfer = createTransfer();
    fixture.running.clear();
    fixture.services.sendIPCEvent("updateSiteStatus", "shop", "halted");
    return await transfer.run(steps);
  };
  expect([await runStopped(), fixture.running.size]).toEqual([true, 1]);
  fixture.startSite = () => {
    throw new Error("No port left");
  };
  expect(await runStopped()).toBe(false);
  expect(steps).toHaveBeenCalledTimes(1);
  expect(banners).toMatchObject([{ message: '"shop" did not start. Nothing has been transferred.' }]);
});

test("two transfers of a site come one after the other", async () => {
  const order: string[] = [];
  const [first, second] = [createTransfer(), createTransfer()];
  const take = (name: string) => async () => {
    order.push(`${name} begins`);
    await new Promise((resolve) => setTimeout(resolve, 5));
    order.push(`${name} ends`);
    return end;
  };
  await Promise.all([first.run(take("first")), second.run(take("second"))]);
  expect(order).toEqual(["first begins", "first ends", "second begins", "second ends"]);
});

test.each([
  ["by people", {} as SenderEvent, 1],
  ["because its site is being deleted", null, 0],
])("a site that was made for a pull goes with it when that is cancelled %s", async (_by, event, removals) => {
  const removeSite = vi.spyOn(fixture.services.addSite, "removeSiteForPull").mockResolvedValue();
  const transfer = createTransfer({ direction: "pull", isForNewSite: true });
  await transfer.run(async ({ cancellation }) => {
    if (event) cancel("pullService.cancel.shop");
    else fixture.messages.emit("pullService.cancel.shop");
    cancellation.end();
    return end;
  });
  expect(removeSite).toHaveBeenCalledTimes(removals);
  expect(banners).toEqual([]);
});

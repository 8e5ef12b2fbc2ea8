import { observable, runInAction } from "mobx";
import { beforeEach, expect, test, vi } from "vitest";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { connectBroadcast } from "../../../shared/ipc/sendIPCEvent.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import { startTransfer, type Transfer } from "./startTransfer.ts";
import { tellForgottenTransfers } from "./waitingTransfers.ts";

const told = vi.fn<(channel: string, args: unknown) => void>();
const requested: string[] = [];
const status = observable.box<SiteStatus | undefined>();

const $site = {
  /** Each test has a site of its own, because a start is only requested again after its answer. */
  id: "",
  name: "Shop",
  get siteStatus() {
    return status.get();
  },
  get siteRunning() {
    return status.get() === "running";
  },
  updateHostConnection: () => ({}),
  saveToDisk: async () => {},
} as unknown as SiteStore;

const setStatus = (next: SiteStatus) => runInAction(() => status.set(next));

function describe(choices: Partial<Transfer>, transferred: string[] = []): Transfer {
  const names = ["pullSite", "pushSite", "pullDb", "pushDb", "syncFromDezorOziz"];
  const transferWith = (name: string) => () => {
    transferred.push(name);
    setStatus("pushing_v2");
  };
  const hostAdapter = { id: "vel", ...Object.fromEntries(names.map((name) => [name, transferWith(name)])) };
  const content = { includeFiles: true, includeDatabase: true, chosenFiles: undefined, ...choices };
  return { $site, hostAdapter, direction: "push", connectEnvironment: "staging", ...content } as unknown as Transfer;
}

beforeEach(() => {
  told.mockClear();
  requested.length = 0;
  vi.stubGlobal("window", {
    desktopShell: { on: () => () => {}, send: (channel: string) => requested.push(channel) },
  });
  const stored = new Map<string, string>();
  vi.stubGlobal("sessionStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
  });
  connectBroadcast({ toWindow: told, toMainProcess: () => {} });
});

const chosenFiles = { syncInstructions: { add: [], rm: [], ln: [], mkdir: [] }, forceSyncAllFiles: false };
test.each([
  [{}, "pushSite"],
  [{ direction: "pull" }, "pullSite"],
  [{ includeFiles: false }, "pushDb"],
  [{ direction: "pull", includeFiles: false }, "pullDb"],
  [{ chosenFiles: { ...chosenFiles, manifestRequestToken: 0 } }, "syncFromDezorOziz"],
] as const)("the choices %j lead to %s", async (choices, expected) => {
  setStatus("running");
  const transferred: string[] = [];
  await startTransfer(describe(choices, transferred));
  expect(transferred).toEqual([expected]);
});

test("when the page is loaded again while a push waits, people learn that it has not begun", async () => {
  Object.assign($site, { id: "reloaded" });
  setStatus("starting");
  const push = startTransfer(describe({}));
  tellForgottenTransfers();
  const left = sessionStorage.getItem("waitingTransfers")!;
  setStatus("running");
  await push;
  tellForgottenTransfers();
  const listBanners = () => told.mock.calls.filter(([channel]) => channel === "showSiteBanner");
  expect(listBanners()).toEqual([]);

  sessionStorage.setItem("waitingTransfers", left);
  tellForgottenTransfers();
  tellForgottenTransfers();
  expect(listBanners()).toEqual([["showSiteBanner", expect.stringMatching(/"reloaded".*pushing-error.*loaded again/)]]);
});

test.each([
  ["is halted again", () => setStatus("halted"), 10_000, "did not start"],
  ["takes too long", () => {}, 200, "took too long"],
])(
  "when the site %s, nothing is pushed, not even when somebody starts it later",
  async (outcome, go, limitMs, reason) => {
    Object.assign($site, { id: outcome });
    setStatus("halted");
    const transferred: string[] = [];
    const push = startTransfer(describe({}, transferred), limitMs);
    await vi.waitFor(() => expect(requested).toContain("startSite"));
    setStatus("starting");
    await new Promise((resolve) => setTimeout(resolve, 5));
    go();
    await push;
    setStatus("running");
    expect(transferred).toEqual([]);
    const banners = told.mock.calls.filter(([channel]) => channel === "showSiteBanner");
    expect(banners).toHaveLength(1);
    expect(JSON.stringify(banners)).toContain("pushing-error");
    expect(JSON.stringify(banners)).toContain(reason);
  },
);

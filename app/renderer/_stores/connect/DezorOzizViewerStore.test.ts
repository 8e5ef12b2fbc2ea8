/*
 * Runs the viewer store against a fake main process and checks what would be transferred, what the
 * rows show and when a loaded list may be used. A test sets the answers by channel, hands the
 * sites to the store, waits until loading has ended and then ticks rows or reloads. The answers
 * are shared by all tests, and just some are set anew before each one, so a test has to set the
 * others that it relies on. Requests run asynchronously, which is why results are polled for.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ReplyChannels } from "../../../main/platform/messages/addIpcAsyncListener.ts";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import type { HostId } from "../../../shared/constants/siteRecords.ts";
import type { ConnectFileInfo, ConnectManifest, SyncInstructions } from "../../../shared/types/ConnectManifest.ts";
import type { SiteStore } from "../SiteStore.ts";
import type { RemoteSite } from "./ConnectHostAdapterRemoteSiteBase.ts";
import type { SyncDetails } from "./DezorOzizViewerStore.ts";
import { describeSide } from "./DezorOzizViewerStoreHelpers.ts";

type Answer = (...args: unknown[]) => unknown;

/** What the main process answers, by channel. */
const answers: Record<string, Answer> = {};
const reported = vi.fn<(error: unknown) => void>();

vi.stubGlobal("reportError", reported);
/**
 * Holds the reply listeners by channel. Each request names one channel for success and one for
 * failure, and the fake below answers on one of them.
 */
const listeners = new Map<string, (event: object, answer: unknown) => void>();
vi.stubGlobal("window", {
  desktopShell: {
    remoteAsync: () => ({}),
    on: (channel: string, listener: () => void) => {
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    },
    // The async wrapper turns an exception into a rejection, so a channel without an answer ends
    // up on the error channel too. A reply whose listener has been removed is dropped.
    send: (channel: string, { successReplyChannel, errorReplyChannel }: ReplyChannels, ...args: unknown[]) => {
      void (async () => answers[channel]!(...args))().then(
        (answer) => listeners.get(successReplyChannel)?.({}, answer),
        (error: unknown) => listeners.get(errorReplyChannel)?.({}, error),
      );
    },
  },
});
/**
 * Static imports run before the stubs above are in place. Importing here lets the modules that
 * this loads find the fake window.
 */
const { DezorOzizViewerStore } = await import("./DezorOzizViewerStore.ts");

/**
 * A megabyte by default, so a total in megabytes equals the number of files. The time is in
 * seconds and falls in November 2023.
 */
const file = (path: string, more: Partial<ConnectFileInfo> = {}): ConnectFileInfo => ({
  path: `./${path}`,
  type: "-",
  size: 1024 ** 2,
  mtime: 1_700_000_000,
  ...more,
});

const prefix = (paths: string[] = []) => paths.map((path) => `./${path}`);

/** For a push. */
function createManifest(lists: Partial<SyncInstructions>): ConnectManifest {
  const { add = [], rm = [], ln = [], mkdir = [] } = lists;
  const folders = mkdir.map((path) => file(path, { type: "d", size: 0 }));
  const local = [...add, ...ln].map((path) => file(path));
  return {
    syncInstructions: { add: prefix(add), rm: prefix(rm), ln: prefix(ln), mkdir: prefix(mkdir) },
    localIndex: { free: null, files: [...folders, ...local] },
    remoteIndex: { free: null, files: rm.map((path) => file(path)) },
  };
}

const bakery = { id: "bakery" } as SiteStore;
const remoteSite = {
  id: "7",
  remoteSite: { id: "install", name: "bakery", wordpress: { version: "6.4" } },
} as unknown as RemoteSite;

const details = (hostId: HostId = "vel", connectDirection: ConnectDirection = "push"): SyncDetails => ({
  $site: bakery,
  hostId,
  connectDirection,
  remoteSite,
  environment: "production",
});

/**
 * Sets the answer for Veltrane alone. A test that loads from Tarnwell has to set that channel
 * itself beforehand.
 */
async function load(manifest: ConnectManifest, sites = details()) {
  answers["connectManifestVelService:create"] = () => ({ response: manifest });
  const store = new DezorOzizViewerStore();
  store.setSyncDetailsAndCreateManifest(sites);
  await expect.poll(() => store.isLoading).toBe(false);
  return store;
}

/** Like a click in the table. */
function tick(store: InstanceType<typeof DezorOzizViewerStore>, path: string, selected: boolean): void {
  // Searches all rows, including those in closed folders. A path that isn't there makes the next
  // line throw.
  const rowData = store.dataAllList!.find((node) => node.path === `./${path}`)!;
  // The row is changed before the store hears of it, as the store is handed the row and the column
  // but no separate value.
  rowData.selected = selected;
  store.onChangeRowData({ colKey: "selected", rowData });
}

beforeEach(() => {
  reported.mockClear();
  answers["capi:getInstall"] = () => ({ primaryDomain: "bakery.example" });
  // By default the versions fit: 6.4.1 is installed, the remote site has 6.4 and the platform
  // offers 6.4.2.
  answers["tarnwellAPI:listWPVersions"] = () => [{ id: 1, full_version: "6.4.2" }];
  answers["wpCli:getWpVersion"] = () => "6.4.1";
});

/**
 * Names that break careless code: quotes, a line break and a leading space, and "__proto__", which
 * is no ordinary key on a plain object.
 */
const strange = ['it\'s "é"\n.txt', "__proto__", "#a b", " a"];

// The ticks are applied in order to a list in which everything is ticked, and a list left out of
// the expectation has to be empty. Removing a folder would take everything in it, so unticking
// "old/sub/b" withdraws "old/sub" and "old" as well, while "old/a" and "old/sub/c" are still
// removed one by one. In the last case "page" is a folder there and a file here, so it can't be
// added while "page/a" stays.
test.each<{
  name: string;
  lists: Partial<SyncInstructions>;
  ticks?: [path: string, selected: boolean][];
  expected: Partial<SyncInstructions>;
}>([
  {
    name: "everything, whatever its name",
    lists: { add: ["a", ...strange], rm: ["old", "old/b"], ln: ["link"], mkdir: ["empty"] },
    expected: { add: [...strange, "a"], rm: ["old", "old/b"], ln: ["link"], mkdir: ["empty"] },
  },
  {
    name: "a new folder without one of its files",
    lists: { add: ["new/a", "new/b"], mkdir: ["new"] },
    ticks: [["new/a", false]],
    expected: { add: ["new/b"], mkdir: ["new"] },
  },
  {
    name: "no new folder if nothing in it is ticked",
    lists: { add: ["new/sub/a", "b"], mkdir: ["new", "new/sub"] },
    ticks: [["new/sub/a", false]],
    expected: { add: ["b"] },
  },
  {
    name: "no deleted folder if one of its files stays",
    lists: { rm: ["old", "old/a", "old/sub", "old/sub/b", "old/sub/c", "older", "older/d"] },
    ticks: [["old/sub/b", false]],
    expected: { rm: ["old/a", "old/sub/c", "older", "older/d"] },
  },
  {
    name: "the whole folder once all is ticked again",
    lists: { rm: ["old", "old/a", "old/b"] },
    ticks: [
      ["old/a", false],
      ["old", false],
      ["old/b", true],
      ["old/a", true],
    ],
    expected: { rm: ["old", "old/a", "old/b"] },
  },
  {
    name: "no file in place of a folder of which something stays",
    lists: { add: ["page"], rm: ["page/a", "page/b"] },
    ticks: [["page/a", false]],
    expected: { rm: ["page/b"] },
  },
])("what is ticked happens, and nothing else: $name", async ({ lists, ticks = [], expected }) => {
  const store = await load(createManifest(lists));
  for (const [path, selected] of ticks) tick(store, path, selected);
  // The added paths are sorted before the comparison because their order is left open. That of the
  // other lists has to be kept.
  const { add, rm, ln, mkdir } = store.getSyncInstructions();
  expect({ add: add.toSorted(), rm, ln, mkdir }).toEqual({
    add: prefix(expected.add).toSorted(),
    rm: prefix(expected.rm),
    ln: prefix(expected.ln),
    mkdir: prefix(expected.mkdir),
  });
  // Entries of ln and mkdir aren't counted: the first case has five additions, one of each of
  // those, and a count of five. Removed folders do count, so "old" and "old/b" make two.
  expect([store.dataSelectedAddedAndModifiedCount, store.dataSelectedRemovedCount]).toEqual([add.length, rm.length]);
});

test("folders come with what is in them, and say on both sides what happens", async () => {
  const lists = { add: ["B", "a/x", "a.txt", "changed"], rm: ["gone"], mkdir: ["new", "a"] };
  const manifest = createManifest(lists);
  // Months count from zero, so this is 2 November at 00:05, shown as 12:05am. The date is made in
  // local time, so the expected text doesn't depend on the time zone.
  manifest.remoteIndex.files.push(file("changed", { mtime: new Date(2026, 10, 2, 0, 5).getTime() / 1000 }));
  // The manifest already has an entry for this path with the default time. The expected row shows
  // that the later one is used.
  manifest.localIndex.files.push(file("changed", { mtime: new Date(2026, 11, 18, 13, 5).getTime() / 1000 }));
  manifest.localIndex.files.push(file("B", { mtime: new Date(2026, 0, 2, 12, 30).getTime() / 1000 }));
  const store = await load(manifest);
  // Folders and files are mixed and case is ignored, so "B" follows "a.txt". The file "a/x" is
  // missing because its folder is still closed.
  expect(store.dataFiltered!.map(({ path }) => path)).toEqual(prefix(["a", "a.txt", "B", "changed", "gone", "new"]));
  // Opens "a", so its file appears beneath it at depth 1. The exact default time is matched by a
  // pattern, since the day and hour depend on the time zone.
  store.onCloseToggleDirectory(store.dataFiltered![0]!);
  expect(
    store.dataFiltered!.map((node) =>
      [node.filename, node.treeDepth, describeSide(node, "local"), describeSide(node, "remote")].join("|"),
    ),
  ).toEqual([
    "a|0||",
    expect.stringMatching(/^x\|1\|\d\d\/\d\d\/2023 \d\d:\d\d[ap]m\|Will be added$/),
    expect.stringMatching(/^a\.txt\|0\|/),
    "B|0|01/02/2026 12:30pm|Will be added",
    "changed|0|12/18/2026 01:05pm|11/02/2026 12:05am",
    "gone|0|---|Will be deleted",
    "new|0||",
  ]);
  // Four files of a megabyte.
  expect(store.dataSelectedFileSize).toBe(4);
});

test("at first, only the folders of plugins and themes are open, and closed folders stay so when others open", async () => {
  const content = ["plugins/shop/sub/a", "themes/own/style.css", "uploads/2026/b"].map((path) => `wp-content/${path}`);
  const store = await load(createManifest({ add: [...content, "other/c"] }));
  // Cuts off everything up to the content folder to keep the expected rows short. Rows outside of
  // it, and the content folder itself, keep their full path.
  const listRows = () => store.dataFiltered!.map(({ path }) => path.replace(/.*wp-content\//, ""));
  const toggle = (path: string) => {
    store.onCloseToggleDirectory(store.dataAllList!.find((node) => node.path === `./wp-content/${path}`)!);
  };
  // "plugins" and "themes" show their children, but "plugins/shop" doesn't show "sub", and
  // "uploads" and "other" are closed.
  const atFirst = ["./other", "./wp-content", "plugins", "plugins/shop", "themes", "themes/own", "uploads"];
  expect(listRows()).toEqual(atFirst);
  toggle("plugins/shop");
  toggle("plugins/shop/sub");
  toggle("plugins");
  // Closing "plugins" hides everything below it, including what has been opened there.
  expect(listRows()).toEqual(atFirst.filter((path) => path !== "plugins/shop"));
  toggle("plugins");
  // Opening "plugins" again brings back the state from before: "plugins/shop" is open and shows
  // "sub", while "sub" is closed, as its file isn't listed.
  expect(listRows()).toEqual(atFirst.toSpliced(4, 0, "plugins/shop/sub"));
});

test("a folder shows how much of it is ticked, and counts only that", async () => {
  const store = await load(createManifest({ add: ["a/b/c", "a/d"], rm: ["a/old", "a/old/e", "a/old/f"] }));
  const show = (path: string) => {
    const { selected, childrenSummary } = store.dataAllList!.find((node) => node.path === path)!;
    return [selected, childrenSummary?.add, childrenSummary?.rm];
  };
  // Two files to add and three paths to remove, because the folder "a/old" counts along with its
  // two files.
  expect(show("./a")).toEqual([true, 2, 3]);
  tick(store, "a/old/e", false);
  // Unticking one file takes two from the removals, 3 to 1: the file itself and "a/old", which
  // can't go while something in it stays.
  expect([show("./a"), show("./a/old"), show(".")]).toEqual([
    ["mixed", 2, 1],
    ["mixed", 0, 1],
    ["mixed", 2, 1],
  ]);
  // Unticking the folder unticks the file in it as well.
  tick(store, "a/b", false);
  tick(store, "a/d", false);
  tick(store, "a/old/f", false);
  // What the folder would bring stays to be read.
  expect([show("./a"), show("./a/b"), show(".")]).toEqual([
    [false, 0, 1],
    [false, 1, 0],
    [false, 0, 0],
  ]);
  // Ticking the root reaches all levels, and the counts are back at those of the start.
  store.onChangeRootSelected(true);
  expect([show("./a"), show("./a/b")]).toEqual([
    [true, 2, 3],
    [true, 1, 0],
  ]);
});

test("only the answer for the sites that are chosen now counts", async () => {
  // Collects the open requests, so that the test can answer them in whatever order it likes.
  const pending: ((answer: unknown) => void)[] = [];
  answers["connectManifestVelService:create"] = () => new Promise((resolve) => pending.push(resolve));
  const store = new DezorOzizViewerStore();
  store.setSyncDetailsAndCreateManifest(details());
  store.setSyncDetailsAndCreateManifest(details("vel", "pull"));
  await expect.poll(() => pending).toHaveLength(2);
  // The later request is answered first. The earlier one then brings an error, which must neither
  // be shown nor replace the list.
  pending[1]!({ response: createManifest({ add: ["new"] }) });
  await expect.poll(() => store.isLoading).toBe(false);
  pending[0]!({ response: { errorCode: "error-indexing" } });
  // Lets the promise callbacks run, so that a wrongly accepted answer would be noticed.
  await new Promise((resolve) => setTimeout(resolve));
  expect([store.errorCode, store.getSyncInstructions().add]).toEqual([undefined, ["./new"]]);

  // Changing the mode starts a new request, and the old instructions are gone at once and not just
  // when the answer comes.
  store.onChangeForceSync("force");
  expect([store.isLoading, store.getSyncInstructions().add]).toEqual([true, []]);
  // Without an environment nothing can be compared, so loading ends. The third request is the one
  // from the change of mode, and its answer has to be ignored.
  store.setSyncDetailsAndCreateManifest({ ...details(), environment: undefined });
  await expect.poll(() => pending).toHaveLength(3);
  pending[2]!({ response: createManifest({ add: ["late"] }) });
  await new Promise((resolve) => setTimeout(resolve));
  expect([store.isLoading, store.dataFiltered]).toEqual([false, undefined]);
});

test("what people have unticked stays so when the list is loaded again, but only for the same sites", async () => {
  // The ticks leave "a" and the folder "e" unticked. "c/d" is unticked too, but ticking its folder
  // "c" afterwards brings it back.
  const store = await load(createManifest({ add: ["a", "b", "c/d", "e/f"], rm: ["old"] }));
  tick(store, "a", false);
  tick(store, "c/d", false);
  tick(store, "c", true);
  tick(store, "e", false);
  answers["connectManifestVelService:create"] = () => ({
    response: createManifest({ add: ["a", "c/d", "e/f", "e/new", "new"], rm: ["old"] }),
  });
  const reload = async (action: () => void) => {
    action();
    await expect.poll(() => store.isLoading).toBe(false);
    return store.getSyncInstructions().add;
  };
  // "a" stays unticked, and so does all of "e", including "e/new", which wasn't there before.
  // "new" has no earlier choice and is ticked, and "b" is no longer in the list.
  const expected = prefix(["c/d", "new"]);
  expect(await reload(() => store.onChangeForceSync("force"))).toEqual(expected);
  // The platform doesn't list the remote site for a moment.
  store.setSyncDetailsAndCreateManifest({ ...details(), remoteSite: undefined });
  expect(await reload(() => store.setSyncDetailsAndCreateManifest(details()))).toEqual(expected);
  const staging: SyncDetails = { ...details(), environment: "staging" };
  // Another environment starts with all five additions ticked, and going back to production finds
  // the earlier choices again.
  expect(await reload(() => store.setSyncDetailsAndCreateManifest(staging))).toHaveLength(5);
  expect(await reload(() => store.setSyncDetailsAndCreateManifest(details()))).toEqual(expected);

  // The choices outlast a reload until they are forgotten, so it takes the retry after this to get
  // all five.
  store.forgetTicks();
  expect(await reload(() => store.retry())).toHaveLength(5);
});

test("a list is only transferred between the sites that it is about", async () => {
  const store = await load(createManifest({ add: ["a"] }));
  // Each entry changes one of the four things that tie a list to its sites. A single difference is
  // enough to refuse it.
  const others: Partial<SyncDetails>[] = [
    { $site: { id: "mill" } as SiteStore },
    { connectDirection: "pull" },
    { remoteSite: { id: "8" } as RemoteSite },
    { environment: "staging" },
  ];
  expect([{}, ...others].map((other) => store.isReadyFor({ ...details(), ...other }))).toEqual([
    true,
    ...others.map(() => false),
  ]);
  // The sites are the same, but the old list no longer counts once a new one has been requested.
  store.retry();
  expect(store.isReadyFor(details())).toBe(false);
});

const indexingFailed = { manifestRequestToken: 1, response: { errorCode: "error-indexing", details: "" } };

// Four different failures lead to the same error code. The call that was cancelled brings no error
// of its own: its token is -1 and its response is empty.
test.each<[string, HostId, Answer]>([
  ["Veltrane can't compare", "vel", () => indexingFailed],
  ["Tarnwell can't compare", "tarnwell", () => indexingFailed],
  ["the call itself fails", "tarnwell", () => Promise.reject(new Error("lost"))],
  ["somebody has cancelled it elsewhere", "tarnwell", () => ({ manifestRequestToken: -1, response: {} })],
])("people can try again if %s", async (_, hostId, fail) => {
  const channel = hostId === "vel" ? "connectManifestVelService:create" : "manifestService:create";
  answers[channel] = fail;
  const store = new DezorOzizViewerStore();
  store.setSyncDetailsAndCreateManifest(details(hostId));
  // Polls the error code because loading doesn't end on a failure, so waiting for that would time
  // out.
  await expect.poll(() => store.errorCode).toBe("error-indexing");
  expect([store.isLoading, store.retried]).toEqual([true, false]);

  // The answer carries an id of its own, 12, which becomes the request token after the retry.
  answers[channel] = () => ({ response: { ...createManifest({ add: ["a"] }), partialMigrationID: 12 } });
  store.retry();
  await expect.poll(() => store.isLoading).toBe(false);
  expect([store.errorCode, store.retried, store.manifestRequestToken]).toEqual([undefined, true, 12]);
});

// The remote site has 6.4 and the platform offers 6.4.2. So 6.3 is older than the remote version,
// and 6.5.2 is newer but not offered. A null version can't be compared, which matters just for a
// push to Tarnwell.
test.each<[name: string, installed: Answer, hostId: HostId, direction: ConnectDirection, problem: string | undefined]>([
  ["a version that fits", () => "6.4.1", "tarnwell", "push", undefined],
  ["an older one than there", () => "6.3", "tarnwell", "push", "wordpress-update-local"],
  ["one that the platform doesn't offer", () => "6.5.2", "tarnwell", "push", "wordpress-unsupported"],
  ["an unknown one", () => null, "tarnwell", "push", "error-comparing-wordpress"],
  ["an unknown one, for a pull", () => null, "tarnwell", "pull", undefined],
  ["an unknown one, for Veltrane", () => null, "vel", "push", undefined],
])("whether a push of WordPress is refused: %s", async (_, installed, hostId, direction, problem) => {
  // Does nothing at first, so the call below works even if the version was never asked for.
  let answer = () => {};
  // Holds the version back until the test releases it, so that the state during the check can be
  // looked at.
  answers["wpCli:getWpVersion"] = () => new Promise((resolve) => (answer = () => resolve(installed())));
  answers["manifestService:create"] = () => ({ response: createManifest({ add: ["a"] }) });
  const store = await load(createManifest({ add: ["a"] }), details(hostId, direction));
  const isChecked = hostId === "tarnwell" && direction === "push";
  // The list is there but the check is still open, so the push is refused for now, without an
  // error code.
  expect([store.isPushRefused, store.errorCode]).toEqual([isChecked, undefined]);
  answer();
  await expect.poll(() => [store.isPushRefused, store.errorCode]).toEqual([problem !== undefined, problem]);
  // Unlike a failed comparison of files, a failed check leaves the list loaded.
  expect(store.isLoading).toBe(false);
});

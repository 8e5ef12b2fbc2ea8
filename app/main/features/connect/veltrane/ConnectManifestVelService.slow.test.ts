import { mkdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { ConnectDirection } from "../../../../shared/constants/connect.ts";
import type {
  ConnectManifest,
  ConnectManifestIndex,
  ConnectManifestReply,
  SyncInstructions,
} from "../../../../shared/types/ConnectManifest.ts";
import { readFolder } from "../testing/readFolder.ts";
import { ConnectedSite } from "./testing/ConnectedSite.ts";
import { VELBaseService } from "./VELBaseService.ts";
import { ConnectManifestVelService } from "./ConnectManifestVelService.ts";

/** What lies below a folder, as `readFolder` gives it. */
type Files = Record<string, string>;

let connected: ConnectedSite;
let base: VELBaseService;
let manifests: ConnectManifestVelService;

beforeAll(async () => {
  connected = await ConnectedSite.start();
  base = new VELBaseService(connected.fixture.services);
  manifests = new ConnectManifestVelService(connected.fixture.services);
  await base.ensureSSHKey();
});
beforeEach(() => {
  for (const folder of [connected.site.paths.webRoot, connected.remotePath]) {
    rmSync(folder, { recursive: true });
    mkdirSync(join(folder, "_velprivate"), { recursive: true });
  }
});
afterAll(() => connected.close());

const now = Math.floor(Date.now() / 1000);

function write(folder: string, files: Files, mtime = now): void {
  for (const [name, content] of Object.entries(files)) {
    const path = join(folder, name);
    mkdirSync(dirname(path), { recursive: true });
    if (content === "folder") mkdirSync(path, { recursive: true });
    else if (content.startsWith("-> ")) symlinkSync(content.slice(3), path);
    else {
      writeFileSync(path, content);
      utimesSync(path, mtime, mtime);
    }
  }
}

const read = (folder: string): Files =>
  Object.fromEntries(Object.entries(readFolder(folder)).filter(([name]) => !/^(_velprivate|\.vel-p)/.test(name)));

async function requestManifest(direction: ConnectDirection, fullSync = false): Promise<ConnectManifestReply> {
  const { veltraneInstallId, veltraneInstallName } = connected.connectArgs;
  return await manifests.create(7, direction, "shop", fullSync, "", veltraneInstallName, veltraneInstallId, "");
}

async function createManifest(direction: ConnectDirection, fullSync = false): Promise<ConnectManifest> {
  const { response } = await requestManifest(direction, fullSync);
  expect(response).not.toHaveProperty("errorCode");
  return response as ConnectManifest;
}

async function transfer(direction: ConnectDirection, { add, rm, ln, mkdir }: SyncInstructions): Promise<void> {
  const files = [...add, ...rm, ...ln, ...mkdir];
  const connectArgs = { ...connected.connectArgs, files, removedFiles: rm, keepsNewerFiles: true, isDezorOziz: true };
  await base.processRsyncPushOrPull({ connectArgs, direction });
}

interface Case {
  source: Files;
  target: Files;
  listed: Partial<SyncInstructions>;
  unticked?: string[];
  after: Files;
}

const cases: Record<string, Case> = {
  "new, changed and deleted files": {
    source: { "both/a": "changed", "new/a": "1", "new/empty": "folder" },
    target: { "both/a": "old", "old/a": "1", "old/sub/b": "1", "old/empty": "folder" },
    listed: {
      add: ["both/a", "new/a"],
      mkdir: ["new", "new/empty"],
      rm: ["old", "old/a", "old/empty", "old/sub", "old/sub/b"],
    },
    after: { both: "folder", "both/a": "changed", new: "folder", "new/a": "1", "new/empty": "folder" },
  },
  "unticked files in new and deleted folders": {
    source: { "new/a": "1", "new/b": "1", "new/sub/c": "1" },
    target: { "old/a": "1", "old/b": "1", "old/sub/c": "1" },
    listed: {
      add: ["new/a", "new/b", "new/sub/c"],
      mkdir: ["new", "new/sub"],
      rm: ["old", "old/a", "old/b", "old/sub", "old/sub/c"],
    },
    unticked: ["new/b", "new/sub", "new/sub/c", "old", "old/b"],
    after: { new: "folder", "new/a": "1", old: "folder", "old/b": "1" },
  },
  "what can't be chosen stays, and so do the folders around it": {
    source: { "wp-admin/new.php": "1", "index.php": "new", "theme/node_modules/a": "1", "theme/a": "1" },
    target: {
      "wp-admin/old.php": "1",
      "index.php": "old",
      "plugin/.git/refs/tags": "folder",
      "plugin/.env": "secret",
      "plugin/a": "1",
      "wp-content/uploads/photo.jpg": "1",
      "wp-content/plugins/a.php": "1",
    },
    listed: { add: ["theme/a"], mkdir: ["theme"], rm: ["plugin/a", "wp-content/plugins", "wp-content/plugins/a.php"] },
    after: {
      "index.php": "old",
      plugin: "folder",
      "plugin/.env": "secret",
      "plugin/.git": "folder",
      "plugin/.git/refs": "folder",
      "plugin/.git/refs/tags": "folder",
      theme: "folder",
      "theme/a": "1",
      "wp-admin": "folder",
      "wp-admin/old.php": "1",
      "wp-content": "folder",
      "wp-content/uploads": "folder",
      "wp-content/uploads/photo.jpg": "1",
    },
  },
  names: {
    source: { "new [1]*/é 'a' \"b\"\n\\c ": "1", "c\\#303": "1", "#comment": "1", " -rf": "1", '","size": 1': "1" },
    target: { "old [1]* \\?\n'é\"/ü": "1", "old 1x \\a\n'é\"/ü": "1", "old [1]* \\?\n'é\"/sub/x": "1" },
    listed: {
      add: [" -rf", "#comment", '","size": 1', "new [1]*/é 'a' \"b\"\n\\c ", "c\\#134#303"],
      mkdir: ["new [1]*"],
      rm: [
        "old 1x \\a\n'é\"",
        "old 1x \\a\n'é\"/ü",
        "old [1]* \\?\n'é\"",
        "old [1]* \\?\n'é\"/sub",
        "old [1]* \\?\n'é\"/sub/x",
        "old [1]* \\?\n'é\"/ü",
      ],
    },
    unticked: ["old 1x \\a\n'é\"", "old 1x \\a\n'é\"/ü"],
    after: {
      " -rf": "1",
      "#comment": "1",
      '","size": 1': "1",
      "new [1]*": "folder",
      "new [1]*/é 'a' \"b\"\n\\c ": "1",
      "c\\#303": "1",
      "old 1x \\a\n'é\"": "folder",
      "old 1x \\a\n'é\"/ü": "1",
    },
  },
  "a file in place of a folder and the reverse": {
    source: { a: "1", "b/c": "1" },
    target: { "a/c": "1", "a/sub/d": "1", b: "old" },
    listed: { add: ["a", "b/c"], mkdir: ["b"], rm: ["a/c", "a/sub", "a/sub/d"] },
    after: { a: "1", b: "folder", "b/c": "1" },
  },
  "links stay, and what they lead to": {
    source: { "folder/a": "changed", "folder/b": "1", toFolder: "-> folder", toFile: "-> folder/b" },
    target: {
      "other/a": "old",
      "other/c": "old",
      folder: "-> other",
      "toFolder/d": "1",
      toFile: "old",
      old: "-> other",
    },
    listed: { rm: ["old", "other", "other/a", "other/c"] },
    unticked: ["other", "other/a", "other/c"],
    after: {
      folder: "-> other",
      "folder/a": "old",
      "folder/c": "old",
      other: "folder",
      "other/a": "old",
      "other/c": "old",
      toFile: "old",
      toFolder: "folder",
      "toFolder/d": "1",
    },
  },
};

const addDots = (paths: string[] = []) => paths.map((path) => `./${path}`);
const toSorted = (instructions: SyncInstructions) =>
  Object.fromEntries(Object.entries(instructions).map(([operation, paths]) => [operation, paths.toSorted()]));

/** The folder that sends comes first. */
const listEnds = (direction: ConnectDirection) => {
  const ends = [connected.site.paths.webRoot, connected.remotePath] as const;
  return direction === "push" ? ends : ([ends[1], ends[0]] as const);
};

test.each(
  Object.entries(cases).flatMap(([name, example]) =>
    (["push", "pull"] as const).map((direction) => [direction, name, example] as const),
  ),
)("a %s does what was ticked: %s", async (direction, _name, { source, target, listed, unticked, after }) => {
  const [from, to] = listEnds(direction);
  write(from, source);
  write(to, target, now - 60);
  const before = read(from);
  const { syncInstructions } = await createManifest(direction);
  expect(toSorted(syncInstructions)).toEqual(
    toSorted({ add: addDots(listed.add), rm: addDots(listed.rm), ln: [], mkdir: addDots(listed.mkdir) }),
  );
  const left = new Set(addDots(unticked));
  const keep = (paths: string[]) => paths.filter((path) => !left.has(path));
  const { add, rm, ln, mkdir } = syncInstructions;
  await transfer(direction, { add: keep(add), rm: keep(rm), ln, mkdir: keep(mkdir) });
  expect(read(to)).toEqual(after);
  expect(read(from)).toEqual(before);
});

test.each(["push", "pull"] as const)("a %s knows only what its list has shown", async (direction) => {
  const [from, to] = listEnds(direction);
  write(from, { changed: "new", edited: "new", new: "1", "folder/new": "1" });
  write(to, { changed: "old", edited: "old", "old/a": "1", "old/sub/b": "1" }, now - 60);
  const { syncInstructions } = await createManifest(direction);
  // Meanwhile, people go on working on both sides.
  rmSync(join(from, "changed"));
  rmSync(join(from, "folder"), { recursive: true });
  write(from, { "new folder/a": "1", "old/a": "back" });
  write(to, { "old/sub/draft": "months of work", edited: "newest" }, now + 60);
  await transfer(direction, syncInstructions);
  expect(read(to)).toEqual({
    changed: "old",
    edited: "newest",
    new: "1",
    old: "folder",
    "old/sub": "folder",
    "old/sub/draft": "months of work",
  });
});

test.each(["push", "pull"] as const)("a %s lists files that are newer, or all that differ", async (direction) => {
  const [from, to] = listEnds(direction);
  write(from, { newer: "new", older: "new", same: "1", ignored: "1", new: "1" });
  write(to, { newer: "old", same: "1" }, now - 60);
  write(to, { older: "old" }, now + 60);
  utimesSync(join(to, "same"), now, now);
  write(connected.site.paths.webRoot, { [`.vel-${direction}-ignore`]: "ignored\n" });
  const { localIndex, remoteIndex, syncInstructions } = await createManifest(direction);
  expect(syncInstructions.add.toSorted()).toEqual(["./new", "./newer"]);
  expect((await createManifest(direction, true)).syncInstructions.add.toSorted()).toEqual([
    "./new",
    "./newer",
    "./older",
  ]);
  const times = { [from]: { "./newer": now, "./new": now }, [to]: { "./newer": now - 60 } };
  const findTimes = ({ files }: ConnectManifestIndex) =>
    Object.fromEntries(
      files.filter(({ path, mtime }) => path.startsWith("./new") && mtime > 0).map(({ path, mtime }) => [path, mtime]),
    );
  expect(findTimes(localIndex)).toEqual(times[connected.site.paths.webRoot]);
  expect(findTimes(remoteIndex)).toEqual(times[connected.remotePath]);
});

test("a push can bring what a link leads to, also while another one leads nowhere", async () => {
  const elsewhere = join(connected.fixture.folder, "elsewhere");
  write(elsewhere, { changed: "new", new: "1" });
  write(connected.site.paths.webRoot, { theme: `-> ${elsewhere}`, lost: "-> /nowhere/a" });
  write(connected.remotePath, { "theme/changed": "old", "theme/own": "1", "lost/a": "1" }, now - 60);
  const { syncInstructions } = await createManifest("push");
  expect(toSorted(syncInstructions)).toEqual({ add: ["./theme/changed", "./theme/new"], rm: [], ln: [], mkdir: [] });
  await transfer("push", syncInstructions);
  expect(read(connected.remotePath)).toEqual({
    lost: "folder",
    "lost/a": "1",
    theme: "folder",
    "theme/changed": "new",
    "theme/new": "1",
    "theme/own": "1",
  });
});

test("what is missing only while the site changes doesn't count as deleted", async () => {
  const { siteQueue, velConnectBase } = connected.fixture.services;
  const { webRoot } = connected.site.paths;
  write(webRoot, { a: "1" });
  write(connected.remotePath, { a: "1", theme: "1" });
  const change = Promise.withResolvers<void>();
  const changed = siteQueue.run("shop", () => change.promise);
  const ensureKey = vi.spyOn(velConnectBase, "ensureSSHKey");
  const manifest = createManifest("push");
  await setImmediate();
  expect(ensureKey).not.toHaveBeenCalled();
  write(webRoot, { theme: "1" });
  change.resolve();
  expect((await manifest).syncInstructions.rm).toEqual([]);
  await changed;
});

test("a lost connection is an answer too", async () => {
  await connected.outside.hosting.gateway.cutConnection(1);
  expect(await requestManifest("push")).toMatchObject({
    manifestRequestToken: 7,
    // By which code rsync tells it depends on what it hears first.
    response: { errorCode: "error-indexing", details: expect.stringMatching(/code (12|255)/) as string },
  });
});

import { spawnSync } from "node:child_process";
import {
  chmodSync,
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Site } from "../../../shared/models/Site.ts";
import { SiteFixture } from "../siteProvisioner/testing/SiteFixture.ts";
import { SiteChanges } from "./SiteChanges.ts";

let fixture: SiteFixture;
let changes: SiteChanges;
let site: Site;
let webRoot: string;
let rows: string;

beforeEach(() => {
  // Each change waits for the disk, and other tests keep that busy.
  if (existsSync("/dev/shm")) vi.stubEnv("TMPDIR", "/dev/shm");
  fixture = new SiteFixture();
  changes = new SiteChanges(fixture.services);
  site = fixture.addSite("shop", {
    multiSite: "",
    multiSiteDomains: [],
    oneClickAdminID: 1,
    oneClickAdminDisplayName: "Ann",
    hostConnections: [{ hostId: "vel", remoteSiteId: "1" }],
  });
  webRoot = site.paths.webRoot;
  rows = join(site.paths.runData, "mysql", "data", "rows");
  fixture.write({
    [rows]: "old",
    [join(site.longPath, "notes.txt")]: "mine",
    [join(webRoot, "index.php")]: "old",
    [join(webRoot, ".htaccess")]: "old",
    [join(webRoot, "uploads", "cake.jpg")]: "old",
  });
  chmodSync(join(webRoot, "uploads", "cake.jpg"), 0o640);
  symlinkSync("../index.php", join(webRoot, "uploads", "link"));
  symlinkSync("/nowhere", join(site.longPath, "lost"));
  fixture.running.add("shop");
});
afterEach(() => {
  fixture.close();
  vi.unstubAllEnvs();
});

/** Every file, folder and link with its rights and content. */
function describeFolder(folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: "utf8" })
    .map((name) => {
      const path = join(folder, name);
      const item = lstatSync(path);
      const content = item.isSymbolicLink() ? readlinkSync(path) : item.isFile() && readFileSync(path, "utf8");
      return [name, item.mode.toString(8), content].join(" ");
    })
    .toSorted();
}

/** All that a change could leave behind. */
function describeAll(): unknown {
  const { siteData, userData } = fixture.services;
  const records = ["changes", "content", "moves"].map((name) => userData.get(`unfinished-${name}`));
  return [
    describeFolder(site.longPath),
    describeFolder(join(site.paths.runData, "mysql")),
    records,
    siteData.getSite("shop"),
  ];
}

const listTopFolder = () => readdirSync(site.longPath).map((name) => join(site.longPath, name));

/** What the change touches, by the way in which it does. */
const ways = {
  replaces: () => ({ replaces: [...listTopFolder(), join(site.longPath, "new", "deep")] }),
  edits: () => ({ edits: webRoot }),
};
type Way = keyof typeof ways;

/** Changes all that it may, and ends with `end`. */
const beginChange = (way: Way, end: () => unknown) =>
  changes.run(site, { title: "Uh-oh!", database: true, oldFiles: "trash", ...ways[way]() }, async () => {
    const { siteData, userData } = fixture.services;
    if (way === "replaces") expect(readdirSync(site.longPath)).toEqual([expect.stringContaining("set aside")]);
    rmSync(join(webRoot, "uploads"), { recursive: true, force: true });
    fixture.write({ [join(webRoot, ".htaccess")]: "new", [join(webRoot, "new.php")]: "new", [rows]: "new" });
    if (way === "replaces") fixture.write({ [join(site.longPath, "new", "deep", "file")]: "new" });
    const hostConnections = [{ hostId: "vel", remoteSiteId: "2" } as const];
    siteData.updateSite("shop", { multiSite: "ms-subdir", oneClickAdminID: 7, hostConnections });
    userData.set("unfinished-moves", { shop: true });
    await end();
  });

/** Done when the old content has gone, too. */
async function change(way: Way, end: () => unknown): Promise<void> {
  await beginChange(way, end);
  await fixture.waitForTurn("shop");
}

test.each(["replaces", "edits"] as const)("a change that fails leaves the site as it was: %s", async (way) => {
  const before = describeAll();
  const fail = () => Promise.reject(new Error("Out of flour"));
  // Part of the outer one, which already has the old content.
  const changeMore = () => changes.run(site, { title: "", replaces: [webRoot], oldFiles: "delete" }, fail);
  await expect(change(way, changeMore)).rejects.toThrow("Out of flour");
  expect(describeAll()).toEqual(before);
  expect([fixture.running.has("shop"), fixture.errors]).toEqual([true, []]);
});

test("what people save while a pull goes on is in the trash if that fails", async () => {
  // Old uploads may have names that are no UTF-8. Only Linux takes them.
  if (process.platform === "linux") writeFileSync(Buffer.from(join(webRoot, "caf\xe9.jpg"), "latin1"), "old");
  let trashed: string[] = [];
  fixture.trashItem = (path) => {
    const [saved = ""] = readdirSync(path);
    trashed = describeFolder(join(path, saved)).map((line) => line.replace(/ \d+ /, " "));
    rmSync(path, { recursive: true });
  };
  const { siteProcessManager } = fixture.services;
  const stop = siteProcessManager.stop.bind(siteProcessManager);
  // PHP ends what it has begun for somebody.
  vi.spyOn(siteProcessManager, "stop").mockImplementationOnce(async (...args) => {
    fixture.write({ [join(webRoot, "photo.jpg")]: "uploaded" });
    await stop(...args);
  });
  const pull = changes.run(site, { title: "Uh-oh!", edits: webRoot, oldFiles: "trash" }, async () => {
    const pulled = join(webRoot, "pulled.php");
    fixture.write({ [pulled]: "new", [join(webRoot, "theme", "draft.php")]: "hours of work" });
    utimesSync(pulled, 1_700_000_000, 1_700_000_000);
    await Promise.reject(new Error("Out of flour"));
  });
  await expect(pull).rejects.toThrow("Out of flour");
  expect(trashed).toEqual(["photo.jpg uploaded", "theme false", "theme/draft.php hours of work"]);
  expect(readdirSync(site.longPath).toSorted()).toEqual(["app", "lost", "notes.txt"]);

  // Before anything is kept, nothing comes back either.
  const draft = join(webRoot, "draft.php");
  fixture.startSite = () => {
    fixture.startSite = () => {};
    fixture.write({ [draft]: "hours of work" });
    throw new Error("It does not start.");
  };
  await expect(change("edits", () => {})).rejects.toThrow("It does not start.");
  expect(readFileSync(draft, "utf8")).toBe("hours of work");
});

test.each(["replaces", "edits"] as const)(
  "after a change that succeeds, only the trash has the old files: %s",
  async (way) => {
    const old = describeFolder(webRoot);
    let trashed: string[] = [];
    fixture.trashItem = (path) => {
      const place = readdirSync(path, { recursive: true, encoding: "utf8" }).find((name) => name.endsWith("public"));
      trashed = describeFolder(join(path, place!));
      rmSync(path, { recursive: true });
    };
    let made: string[] = [];
    await change(way, () => (made = describeFolder(site.longPath)));
    expect(trashed).toEqual(old);
    expect(describeFolder(site.longPath)).toEqual(made.filter((line) => !line.includes("set aside")));
    expect([readFileSync(rows, "utf8"), ...readdirSync(dirname(dirname(rows)))]).toEqual(["new", "data"]);
    expect([fixture.services.userData.get("unfinished-changes"), fixture.errors]).toEqual([undefined, []]);
  },
);

/** The next start finds everything as it is now. */
function keepForNextStart(): () => void {
  const snapshot = `${fixture.folder}-killed`;
  cpSync(fixture.folder, snapshot, { recursive: true, verbatimSymlinks: true });
  return () => {
    rmSync(fixture.folder, { recursive: true });
    renameSync(snapshot, fixture.folder);
  };
}

test.each([
  ["before the change begins", "replaces"],
  ["in the middle of the change", "replaces"],
  ["in the middle of the change", "edits"],
])("when the application is killed %s, its next start puts all back: %s", async (moment, way) => {
  const before = describeAll();
  let endRun = () => {};
  const kill = () => void (endRun = keepForNextStart());
  // The servers start again when the databases have been copied.
  if (moment.startsWith("before")) fixture.startSite = kill;
  await change(way as Way, moment.startsWith("before") ? () => {} : kill);
  endRun();
  fixture.errors.length = 0;
  await new SiteChanges(fixture.services).recover();
  expect(describeAll()).toEqual(before);
  expect(fixture.errors).toEqual([expect.stringContaining('"shop" was cut short. The site is now as it was before.')]);
});

test("a site whose entry people have to bring back gets its old content then", async () => {
  const { userData } = fixture.services;
  const before = describeAll();
  let endRun = () => {};
  await change("replaces", () => void (endRun = keepForNextStart()));
  endRun();
  const sites = userData.get("sites");
  userData.set("sites", {});
  await new SiteChanges(fixture.services).recover();
  userData.set("sites", sites);
  await new SiteChanges(fixture.services).recover();
  expect(describeAll()).toEqual(before);
});

test("when the application is killed while the old files go, its next start ends that", async () => {
  let endRun = () => {};
  const { trashItem } = fixture;
  fixture.trashItem = (path) => {
    endRun = keepForNextStart();
    trashItem(path);
  };
  await change("replaces", () => {});
  const after = describeAll();
  endRun();
  fixture.trashItem = trashItem;
  await new SiteChanges(fixture.services).recover();
  expect(describeAll()).toEqual(after);
  expect(fixture.errors).toEqual([]);
});

test("the old content goes after the answer, and before anything else happens to the site", async () => {
  const listKept = () => readdirSync(site.longPath).filter((name) => name.includes("set aside"));
  const { siteQueue } = fixture.services;
  let next: Promise<string[]> | undefined;
  await beginChange("replaces", () => {
    next = siteQueue.runOutside(() => siteQueue.run("shop", async () => listKept()));
  });
  expect([listKept().length, fixture.trashed]).toEqual([1, []]);
  expect(await next).toEqual([]);

  // Two in one turn.
  fixture.trashed.length = 0;
  await siteQueue.run("shop", async () => {
    for (let count = 0; count < 2; count++) await beginChange("edits", () => {});
  });
  await fixture.waitForTurn("shop");
  expect([fixture.trashed.length, listKept(), readdirSync(dirname(dirname(rows)))]).toEqual([2, [], ["data"]]);
});

test("when the application quits right after a change, its next start removes the old content", async () => {
  await change("replaces", () => (globalThis.quitFlags.willQuitApp = true));
  expect(fixture.trashed).toEqual([]);
  globalThis.quitFlags.willQuitApp = false;
  await new SiteChanges(fixture.services).recover();
  expect([fixture.trashed.length, readFileSync(rows, "utf8"), fixture.errors]).toEqual([1, "new", []]);
  expect(fixture.services.userData.get("unfinished-changes")).toBeUndefined();
});

test("what can't be put back is kept until a later start can, and people are told where", async () => {
  const before = describeAll();
  const { app } = site.paths;
  const fail = () => {
    rmSync(app, { recursive: true });
    fixture.write({ [app]: "in the way" });
    throw new Error("Out of flour");
  };
  const run = () =>
    changes.run(site, { title: "Uh-oh!", replaces: [webRoot], database: true, oldFiles: "delete" }, async () => fail());
  await expect(run()).rejects.toThrow("Out of flour");
  const kept = readdirSync(site.longPath).find((name) => name.includes("set aside"))!;
  expect(fixture.errors).toEqual([expect.stringMatching(/^Uh-oh! The site "shop" could not be put back .*ENOTDIR/)]);
  expect(fixture.errors[0]).toContain(join(site.longPath, kept));
  await expect(run()).rejects.toThrow("still has to get back");
  await new SiteChanges(fixture.services).recover();
  expect(fixture.errors).toHaveLength(2);

  rmSync(app);
  mkdirSync(app);
  await new SiteChanges(fixture.services).recover();
  expect(describeAll()).toEqual(before);
});

test("new content is made in a folder that goes in any case", async () => {
  const before = describeAll();
  let endRun = () => {};
  const prepare = changes.prepare(site, async (folder) => {
    fixture.write({ [join(folder, "half")]: "" });
    endRun = keepForNextStart();
    throw new Error("No room");
  });
  await expect(prepare).rejects.toThrow("No room");
  expect(describeAll()).toEqual(before);
  endRun();
  // The drive with the site may not be there at the next start.
  renameSync(site.longPath, `${site.longPath}-away`);
  await new SiteChanges(fixture.services).recover();
  renameSync(`${site.longPath}-away`, site.longPath);
  await new SiteChanges(fixture.services).recover();
  expect(describeAll()).toEqual(before);
});

test.skipIf(spawnSync("rsync", ["--version"]).error)("a folder that rsync changes comes back whole", async () => {
  const remote = join(fixture.folder, "remote");
  fixture.write({
    [join(remote, "index.php")]: "new",
    [join(remote, "uploads")]: "a file in place of a folder",
    [join(remote, "added", "page.php")]: "new",
  });
  const before = describeAll();
  const pull = changes.run(site, { title: "Uh-oh!", edits: webRoot, oldFiles: "delete" }, async () => {
    // Kept without taking any room.
    expect(lstatSync(join(webRoot, "uploads", "cake.jpg")).nlink).toBe(2);
    const args = ["--recursive", "--delete", "--compress", "--links", "--times", `${remote}/`, `${webRoot}/`];
    expect(spawnSync("rsync", args).status).toBe(0);
    expect(readdirSync(webRoot)).toEqual(["added", "index.php", "uploads"]);
    throw new Error("Out of flour");
  });
  await expect(pull).rejects.toThrow("Out of flour");
  expect(describeAll()).toEqual(before);
});

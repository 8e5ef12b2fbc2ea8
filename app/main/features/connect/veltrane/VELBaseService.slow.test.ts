import {
  lstatSync,
  mkdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { ConnectDirection } from "../../../../shared/constants/connect.ts";
import { SSHKeyService } from "../../../accounts/veltrane/SSHKeyService.ts";
import { RsyncError } from "../../../platform/ssh/RsyncService.ts";
import { readFolder } from "../testing/readFolder.ts";
import { ConnectedSite } from "./testing/ConnectedSite.ts";
import { fetchVELExcludes, neverTransferred, readIgnoreFile, velExcludes } from "./fetchVELExcludes.ts";
import { VELBaseService } from "./VELBaseService.ts";

let connected: ConnectedSite;
let base: VELBaseService;
let localPath: string;

beforeAll(async () => {
  connected = await ConnectedSite.start();
  base = new VELBaseService(connected.fixture.services);
  localPath = connected.site.paths.webRoot;
  await base.ensureSSHKey();
});
beforeEach(() => {
  connected.outside.transferExclusions.patterns = [...velExcludes, "only-here/"];
  for (const folder of [localPath, connected.remotePath]) {
    rmSync(folder, { recursive: true });
    mkdirSync(join(folder, "_velprivate"), { recursive: true });
  }
});
afterAll(() => connected.close());

function write(folder: string, files: Record<string, string>): void {
  connected.fixture.write(Object.fromEntries(Object.entries(files).map(([name, text]) => [join(folder, name), text])));
}

const read = (folder: string) =>
  Object.fromEntries(Object.entries(readFolder(folder)).filter(([name]) => !/\.vel-|\.log$/.test(name)));

/** The folder that sends comes first. */
const listEnds = (direction: ConnectDirection) =>
  direction === "push" ? [localPath, connected.remotePath] : [connected.remotePath, localPath];

test.each(["push", "pull"] as const)(
  "a %s of chosen files transfers and deletes these, and no others",
  async (direction) => {
    const [source = "", target = ""] = listEnds(direction);
    write(source, {
      "new/ticked": "new",
      "new/unticked": "new",
      "new/node_modules/a": "new",
      "both/changed": "newer",
      "both/older": "new",
      "#café\n'\"": "new",
    });
    write(target, {
      "both/changed": "old",
      "both/older": "old",
      "both/own": "old",
      "gone/a": "old",
      "gone/unticked/b/c": "old",
      "half/a": "old",
      "half/b": "old",
    });
    // What people choose counts more than lists that have changed since.
    write(localPath, { [`.vel-${direction}-ignore`]: "unticked\nchanged\n" });
    connected.outside.transferExclusions.patterns = ["ticked", "half/"];
    const removedFiles = ["./gone", "./gone/a", "./gone/unticked/b", "./gone/unticked/b/c", "./half/a"];
    const files = ["./new/", "./new/ticked", "./both", "./both/changed", "./#café\n'\"", ...removedFiles, "./."];
    await base.processRsyncPushOrPull({
      connectArgs: { ...connected.connectArgs, isDezorOziz: true, files, removedFiles },
      direction,
    });
    expect(read(target)).toEqual({
      _velprivate: "folder",
      new: "folder",
      "new/ticked": "new",
      both: "folder",
      "both/changed": "newer",
      "both/older": "old",
      "both/own": "old",
      "#café\n'\"": "new",
      half: "folder",
      "half/b": "old",
    });
  },
);

test.each(["push", "pull"] as const)(
  "in a %s of newer files, a ticked one takes the place of an emptied folder, but not of newer work",
  async (direction) => {
    const [source = "", target = ""] = listEnds(direction);
    write(source, { emptied: "new", taken: "new", "kept/folder": "new" });
    for (const name of ["emptied", "taken", "kept/folder"]) utimesSync(join(source, name), 1e9, 1e9);
    // Since the list was made, somebody has put a file in the place of one folder.
    write(target, { "emptied/a": "old", taken: "newer" });
    const transfer = async (files: string[], removedFiles: string[]) => {
      const choice = { isDezorOziz: true, keepsNewerFiles: true, files: [...files, ...removedFiles], removedFiles };
      await base.processRsyncPushOrPull({ connectArgs: { ...connected.connectArgs, ...choice }, direction });
    };
    await transfer(["./emptied", "./taken"], ["./emptied/a", "./taken/a"]);
    expect(read(target)).toEqual({ _velprivate: "folder", emptied: "new", taken: "newer" });

    write(target, { "kept/folder/a": "old", "kept/folder/unticked": "old" });
    await expect(transfer(["./kept/folder"], ["./kept/folder/a"])).rejects.toThrow(RsyncError);
    expect(read(target)).toMatchObject({ "kept/folder/unticked": "old" });
  },
);

test.each(["push", "pull"] as const)(
  "a whole %s leaves the configuration of the other side alone",
  async (direction) => {
    const [source = "", target = ""] = listEnds(direction);
    write(source, {
      // Of another size: rsync takes files of the same size and second for equal.
      "wp-config.php": "newer",
      "_velprivate/a": "new",
      "a.php": "new",
      "notes/a": "new",
      "only-here/a": "new",
    });
    write(target, { "wp-config.php": "old", "_velprivate/b": "old", "b.php": "old", "notes/b": "old" });
    // Only that of the direction counts.
    write(localPath, {
      [`.vel-${direction}-ignore`]: "a.php\n!\n# All code\n+ *.php\nnotes\n",
      [`.vel-${direction === "push" ? "pull" : "push"}-ignore`]: "*.php\n",
    });
    const { connectArgs } = connected;
    expect(await base.listModifications({ connectArgs, direction })).toMatchObject([
      { path: "./b.php", instruction: "delete" },
      { path: "./a.php", instruction: direction === "push" ? "upload" : "download" },
    ]);
    let output = "";
    await base.processRsyncPushOrPull({ connectArgs, direction, progress: (text) => (output += text) });
    expect(output).toContain("Changed:a.php\n");
    expect(read(target)).toEqual({
      "wp-config.php": "old",
      _velprivate: "folder",
      "_velprivate/b": "old",
      "a.php": "new",
      notes: "folder",
      "notes/b": "old",
    });
  },
);

test("a push brings what people have elsewhere and only linked to, and never a link that leads nowhere there", async () => {
  const elsewhere = join(connected.fixture.folder, "elsewhere");
  write(elsewhere, { "bread.jpg": "newer" });
  write(localPath, { "a.php": "new" });
  write(connected.remotePath, { "uploads/bread.jpg": "old" });
  symlinkSync(elsewhere, join(localPath, "uploads"));
  symlinkSync("a.php", join(localPath, "b.php"));
  const transfer = { connectArgs: connected.connectArgs, direction: "push" } as const;
  await base.processRsyncPushOrPull(transfer);
  expect(lstatSync(join(connected.remotePath, "uploads")).isDirectory()).toBe(true);
  expect(read(connected.remotePath)["uploads/bread.jpg"]).toBe("newer");
  expect(readlinkSync(join(connected.remotePath, "b.php"))).toBe("a.php");

  // Its drive may not be connected.
  rmSync(elsewhere, { recursive: true });
  const error = await base.processRsyncPushOrPull(transfer).catch((reason: unknown) => reason);
  base.errorHandler(error, connected.site);
  const message = `Some files could not be transferred, such as "${join(localPath, "uploads")}".`;
  expect(connected.banners.at(-1)).toMatchObject({ message: expect.stringContaining(message) as string });
  expect(read(connected.remotePath)["uploads/bread.jpg"]).toBe("newer");
});

test("a link of the platform is still there after a pull and a push, which deletes what is gone here", async () => {
  const target = "/sites/harbourbakery/uploads";
  write(connected.remotePath, { "uploads/bread.jpg": "old", "gone.php": "old" });
  symlinkSync(target, join(connected.remotePath, "bilder [grün]"));
  const { connectArgs } = connected;
  await base.processRsyncPushOrPull({ connectArgs, direction: "pull" });
  rmSync(join(localPath, "gone.php"));
  expect(await base.listModifications({ connectArgs, direction: "push" })).toMatchObject([{ path: "./gone.php" }]);
  await base.processRsyncPushOrPull({ connectArgs, direction: "push" });
  expect(Object.keys(read(connected.remotePath))).not.toContain("gone.php");
  expect(readlinkSync(join(connected.remotePath, "bilder [grün]"))).toBe(target);
});

test.each([[[]], [{ error: "Try later." }], [["a", 7]], ["wp-config.php"]])(
  "the list that ships takes the place of a useless one: %j",
  async (answer) => {
    connected.outside.transferExclusions.patterns = answer;
    expect(await fetchVELExcludes()).toBe(velExcludes);
  },
);

test("an ignore file counts in whatever form an editor on Windows writes it", async () => {
  const path = join(localPath, ".vel-push-ignore");
  for (const encoding of ["utf8", "utf16le"] as const) {
    writeFileSync(path, "\uFEFFnotes\r\n\r\nWeiß*\r\n", encoding);
    expect(await readIgnoreFile(path)).toEqual(["notes", "Weiß*"]);
  }
});

test("no list can leave out what must never be transferred", async () => {
  const { transferExclusions } = connected.outside;
  transferExclusions.patterns = ["a", "_velprivate/"];
  expect(await fetchVELExcludes()).toEqual([...neverTransferred, "a"]);
  transferExclusions.patterns = ["a", "!"];
  expect(await fetchVELExcludes()).toBe(velExcludes);
  transferExclusions.misbehave("GET transferExclusions/", { status: 500, body: '["a"]' }, 1);
  expect(await fetchVELExcludes()).toBe(velExcludes);
  transferExclusions.misbehave("GET transferExclusions/", "silence", 1);
  expect(await fetchVELExcludes(50)).toBe(velExcludes);
});

test("a key is used as long as the account knows it", async () => {
  const { sshKeys } = connected.outside.hosting;
  const readKey = () => readFileSync(SSHKeyService.publicKeyPath, "utf8");
  const key = readKey();
  await Promise.all([base.ensureSSHKey(), base.ensureSSHKey()]);
  expect([readKey(), sshKeys.size]).toEqual([key, 1]);
  sshKeys.clear();
  await Promise.all([base.ensureSSHKey(), base.ensureSSHKey()]);
  expect(sshKeys.size).toBe(1);
  expect(readKey()).not.toBe(key);
  expect([...sshKeys.values()][0]!.comment).toMatch(/^Orvel Connect for ./);
});

test.each(["a;id", "$(id)", "-oProxyCommand=id", "", "a/../b"])("%j is no name of an environment", async (name) => {
  const run = vi.spyOn(connected.fixture.services.ssh, "run");
  await expect(base.sshExec({ veltraneInstallName: name, command: "id" })).rejects.toThrow("can't be the name");
  expect(() => base.rsyncSshConnectionString(name)).toThrow("can't be the name");
  expect(run).not.toHaveBeenCalled();
});

import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { readFile } from "node:fs/promises";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { processContext } from "../../shared/processContext.ts";
import { copyDirectory } from "./copyDirectory.ts";
import { findInFile } from "./findInFile.ts";
import { getAppendedFileName } from "./getAppendedFileName.ts";
import { putInPlace } from "./putInPlace.ts";
import { replaceInFile, replaceInFileAsync } from "./replaceInFile.ts";
import { type ReplaceOptions, replaceStream } from "./replaceStream.ts";

let folder: string;
const inFolder = (...names: string[]) => join(folder, ...names);
const write = (name: string, content: string | Buffer, mode?: number) =>
  writeFileSync(inFolder(name), content, { mode });
const read = (name: string) => readFileSync(inFolder(name), "utf8");
const permissions = (...names: string[]) => (statSync(inFolder(...names)).mode & 0o777).toString(8);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-files-"));
  processContext.homePath = folder;
});
afterEach(() => rmSync(folder, { recursive: true }));

test.skipIf(process.platform === "win32")("nothing takes its place before the disk has it", async () => {
  mkdirSync(inFolder("site"));
  write("site/index.php", "old");
  write("sync", '#!/bin/sh\ncd "${0%/*}" && cat site/index.php .unfinished-*/site/index.php >flushed', 0o755);
  vi.stubEnv("PATH", `${folder}${delimiter}${process.env.PATH}`);
  await putInPlace(inFolder("site"), async (path) => {
    mkdirSync(path);
    writeFileSync(join(path, "index.php"), "new");
  });
  vi.unstubAllEnvs();
  expect([read("flushed"), read("site/index.php")]).toEqual(["oldnew", "new"]);
});

describe("copyDirectory", () => {
  test.skipIf(process.platform === "win32")(
    "copies files, links, modes and times, and leaves out sockets",
    async () => {
      mkdirSync(inFolder("site/app/locked"), { recursive: true });
      write("site/app/locked/wp-cli", "#!/bin/sh", 0o755);
      write("site/app/.htaccess", "Deny from all", 0o600);
      utimesSync(inFolder("site/app/.htaccess"), 0, 1_700_000_000.9998);
      symlinkSync("locked/wp-cli", inFolder("site/app/link"));
      symlinkSync("/gone", inFolder("site/app/dangling"));
      chmodSync(inFolder("site/app/locked"), 0o555);
      const server = createServer().listen(inFolder("site/app/mysqld.sock"));

      await copyDirectory("~/site/", inFolder("copies", "site"));
      server.close();
      expect(readdirSync(inFolder("copies/site/app")).toSorted()).toEqual([".htaccess", "dangling", "link", "locked"]);
      expect(["wp-cli", "."].map((name) => permissions("copies/site/app/locked", name))).toEqual(["755", "555"]);
      expect(permissions("copies/site/app/.htaccess")).toBe("600");
      // Others compare whole seconds.
      expect(Math.floor(statSync(inFolder("copies/site/app/.htaccess")).mtimeMs / 1000)).toBe(1_700_000_000);
      expect(readlinkSync(inFolder("copies/site/app/link"))).toBe("locked/wp-cli");
      expect(readlinkSync(inFolder("copies/site/app/dangling"))).toBe("/gone");
      for (const copy of ["site", "copies/site"]) chmodSync(inFolder(copy, "app/locked"), 0o755);
    },
  );

  test.skipIf(process.platform !== "linux")("copies what has names that are no UTF-8", async () => {
    const toPath = (name: string) => Buffer.from(inFolder(name), "latin1");
    mkdirSync(toPath("site/Gr\xfc\xdfe"), { recursive: true });
    for (const name of ["a.jpg", "\xe9.jpg"]) writeFileSync(toPath(`site/Gr\xfc\xdfe/${name}`), name);
    symlinkSync(Buffer.from("\xe9.jpg", "latin1"), toPath("site/Gr\xfc\xdfe/link"));
    await copyDirectory(inFolder("site"), inFolder("copy"), { isShared: (path) => path.endsWith("a.jpg") });
    const copied = readdirSync(toPath("copy/Gr\xfc\xdfe"), "latin1");
    expect(copied.toSorted()).toEqual(["a.jpg", "link", "\xe9.jpg"]);
    expect(readFileSync(toPath("copy/Gr\xfc\xdfe/link"), "latin1")).toBe("\xc3\xa9.jpg");
  });

  test.skipIf(process.platform === "win32")("never opens a closed folder to others", async () => {
    mkdirSync(inFolder("site"), { mode: 0o700 });
    write("site/wp-config.php", "");
    const modes: string[] = [];
    const isWanted = (path: string) => path === inFolder("site") || modes.push(permissions("copy")) > 0;
    await copyDirectory(inFolder("site"), inFolder("copy"), { isWanted });
    expect(modes).toEqual(["700"]);
  });

  test("misses nothing that is removed meanwhile, unless it is all", async () => {
    mkdirSync(inFolder("site/cache/pages"), { recursive: true });
    for (const name of ["site/lock", "site/index.php", "site/cache/pages/page"]) write(name, "");
    const copyWithout = (...removed: string[]) =>
      copyDirectory(inFolder("site"), inFolder("copy"), {
        isWanted: (path) => {
          const isMeanwhile = path !== inFolder("site");
          for (const name of isMeanwhile ? removed : []) rmSync(inFolder(name), { recursive: true, force: true });
          return true;
        },
      });
    await copyWithout("site/lock", "site/cache/pages");
    const copied = readdirSync(inFolder("copy"), { recursive: true, encoding: "utf8" });
    expect(copied.toSorted()).toEqual(["cache", "index.php"]);
    rmSync(inFolder("site/cache"), { recursive: true });
    await expect(copyWithout("copy")).rejects.toThrow("ENOENT");
    await expect(copyWithout("site")).rejects.toThrow("ENOENT");
  });

  test("lets others at their files meanwhile", async () => {
    mkdirSync(inFolder("site"));
    for (let count = 0; count < 500; count++) write(`site/${count}.jpg`, "");
    let begunCount = 0;
    let reading: Promise<number> | undefined;
    const isWanted = () => {
      begunCount++;
      reading ??= readFile(inFolder("site/0.jpg")).then(() => begunCount);
      return true;
    };
    await copyDirectory(inFolder("site"), inFolder("copy"), { isWanted });
    expect(readdirSync(inFolder("copy"))).toHaveLength(500);
    expect(await reading).toBeLessThan(250);
  });

  test("fails when there is nothing to copy or no place for it", async () => {
    await expect(copyDirectory(inFolder("gone"), inFolder("copy"))).rejects.toThrow("ENOENT");
    expect(existsSync(inFolder("copy"))).toBe(false);
    mkdirSync(inFolder("site"));
    write("file", "");
    await expect(copyDirectory(inFolder("site"), inFolder("file", "copy"))).rejects.toThrow("ENOTDIR");
  });
});

test("a text is found as it stands, and nothing in a missing file", async () => {
  write("hosts", "::1 blog.local\n127.0.0.1 blog.local\n");
  for (const [text, isThere] of [
    ["127.0.0.1 blog.local", true],
    ["Blog.local", false],
    ["blog?local", false],
  ] as const) {
    expect(await findInFile.async(inFolder("hosts"), text)).toBe(isThere);
    expect(findInFile.sync(inFolder("hosts"), text)).toBe(isThere);
  }
  expect(await findInFile.async(inFolder("gone"), "x")).toBe(false);
  expect(findInFile.sync(inFolder("gone"), "x")).toBe(false);
  await expect(findInFile.async(folder, "x")).rejects.toThrow("EISDIR");
  expect(() => findInFile.sync(folder, "x")).toThrow("EISDIR");
});

test.each([
  ["orvel-logs.zip", [], "orvel-logs.zip"],
  ["orvel-logs.zip", ["orvel-logs.zip", "orvel-logs1.zip"], "orvel-logs2.zip"],
  ["site2.tar.gz", ["site2.tar.gz"], "site21.tar.gz"],
  ["notes", ["notes"], "notes1"],
  [".htaccess", [".htaccess"], ".htaccess1"],
])("the name for %s where there is %j is %s", (file, existing, expected) => {
  for (const name of existing) write(name, "");
  expect(getAppendedFileName({ baseDir: folder, file })).toBe(expected);
});

test("a text is replaced once, a global pattern everywhere, and marks have their meaning", () => {
  write("a.txt", "one two one", 0o640);
  replaceInFile(inFolder("a.txt"), "one", "[$&]");
  expect(read("a.txt")).toBe("[one] two one");
  replaceInFile(inFolder("a.txt"), /(\w)(\w+)/g, "$2$1");
  expect(read("a.txt")).toBe("[neo] wot neo");
  expect(permissions("a.txt")).toBe("640");
  expect(() => replaceInFile(inFolder("gone"), "a", "b")).toThrow("ENOENT");
});

describe("replaceStream", () => {
  const replaced = async (
    text: string,
    chunkLength: number,
    ...[search, replacement, options]: Parameters<typeof replaceStream>
  ) => {
    const encoding = options?.encodingSrc ?? "utf8";
    const bytes = Buffer.from(text, encoding);
    const chunks = Array.from({ length: Math.ceil(bytes.length / chunkLength) }, (_, index) =>
      bytes.subarray(index * chunkLength, (index + 1) * chunkLength),
    );
    return (await buffer(Readable.from(chunks).pipe(replaceStream(search, replacement, options)))).toString(encoding);
  };

  const collation = " COLLATE=utf8mb4_0900_ai_ci";
  test.each<[string, string | RegExp, string, ReplaceOptions, string]>([
    [`a${collation}, b${collation.toLowerCase()};`, collation, " $&", {}, "a $&, b $&;"],
    ["Ab ab", "ab", "x", { ignoreCase: false }, "Ab x"],
    ["aaaa", "a", "b", { limit: 3 }, "bbba"],
    ["a.c abc", "a.c", "", {}, " abc"],
    ["ends in COLLATE=utf8mb4_09", collation, "x", {}, "ends in COLLATE=utf8mb4_09"],
    ["äöü € 😀😀😀", "ö", "oe", {}, "äoeü € 😀😀😀"],
    ["\u0000\u0080\u00ff x", "x", "y", { encodingSrc: "latin1", encodingDest: "binary" }, "\u0000\u0080\u00ff y"],
    ["k1=v1 k2=v2", /(\w)\d=(v\d)(!)?/g, "$2:$1$3$4", {}, "v1:k$4 v2:k$4"],
    ["a1 a2", /a\d/, "x", {}, "x a2"],
    ["'$2' 'b'", /'(.+?)' '(.)'/, "$1", {}, "$2"],
    ["a12b345", /\d+/g, "x", {}, "axbx"],
    ["old bold old\nolder", /(?<!b)old\b|^o/gm, "x", { maxMatchLen: 4 }, "x bold x\nxlder"],
  ])("%j, %s → %j %j gives %j, wherever its chunks end", async (text, search, replacement, options, expected) => {
    for (const chunkLength of [1, 2, 5, 1000]) {
      expect(await replaced(text, chunkLength, search, replacement, options)).toBe(expected);
    }
  });
});

test("a file of any content is rewritten in one go, and stays whole when that fails", async () => {
  const rest = Buffer.from([0, 128, 255, 10]);
  write("dump.sql", Buffer.concat([Buffer.from("old OLD "), rest]), 0o600);
  symlinkSync("dump.sql", inFolder("link.sql"));
  const latin1 = { encodingSrc: "latin1", encodingDest: "latin1" } as const;
  await replaceInFileAsync(
    inFolder("link.sql"),
    [
      ["old", "new"],
      [/new/, "first"],
    ],
    latin1,
  );
  expect(readFileSync(inFolder("dump.sql"))).toEqual(Buffer.concat([Buffer.from("first new "), rest]));
  expect(permissions("dump.sql")).toBe("600");
  expect(lstatSync(inFolder("link.sql")).isSymbolicLink()).toBe(true);

  const failing = () => {
    throw new Error("no");
  };
  await expect(replaceInFileAsync(inFolder("dump.sql"), [["first", failing]])).rejects.toThrow("no");
  expect(read("dump.sql")).toContain("first new");
  expect(readdirSync(folder).toSorted()).toEqual(["dump.sql", "link.sql"]);
});

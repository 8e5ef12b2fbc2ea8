import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { setAsideDamagedRecords } from "./repairRecords.ts";
import { UserData } from "./UserData.ts";
import { writeSecureFile } from "../../../node/files/writeSecureFile.ts";

let folder: string;
const inFolder = (name: string) => join(folder, name);
const read = (name: string) => readFileSync(inFolder(name), "utf8");
const permissions = (name: string) => (statSync(inFolder(name)).mode & 0o777).toString(8);

/** Replaces the system's secret store. The encryption only reverses the text, and the store can be made unavailable. */
const secrets = {
  available: true,
  isAvailable: () => secrets.available,
  encrypt: (text: string) => Buffer.from(text).reverse(),
  decrypt: (data: Buffer) => Buffer.from(data).reverse().toString(),
};

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-records-"));
  processContext.shellPaths = { appPath: "/app", resourcesPath: "/extraResources", userDataPath: folder };
  UserData.secrets = secrets;
  secrets.available = true;
});
afterEach(() => rmSync(folder, { recursive: true }));

test("an absent record reads as the defaults, which are stored only when asked", () => {
  expect(UserData.get("settings")).toBeUndefined();
  expect(UserData.get("settings", { a: 1 })).toEqual({ a: 1 });
  expect(readdirSync(folder)).toEqual([]);

  expect(UserData.get("settings", { a: 1 }, false, true)).toEqual({ a: 1 });
  expect(read("settings.json")).toBe('{"a":1}');
  expect(UserData.get({ name: "secret", defaults: { a: 1 }, persistDefaultsEncrypted: true })).toEqual({ a: 1 });
  expect(JSON.parse(read("secret.json"))).toMatchObject({ encrypted: true });
});

test.each(["null", "false", "0", '""'])("a file that holds %s reads as the defaults", (text) => {
  writeFileSync(inFolder("settings.json"), text);
  expect(UserData.get("settings", { a: 1 })).toEqual({ a: 1 });
});

test("an encrypted record is unreadable in its file and comes back whole", () => {
  expect(UserData.set("tokens", { key: "sesame" }, true)).toBe(true);
  const stored = JSON.parse(read("tokens.json")) as { data: string };
  expect(Object.keys(stored)).toEqual(["data", "encrypted"]);
  expect(Buffer.from(stored.data, "base64").toString()).not.toContain("sesame");
  expect(UserData.get("tokens")).toEqual({ key: "sesame" });
});

test("without the secret store nothing is stored in the clear and nothing is lost", async () => {
  UserData.set("tokens", { key: "sesame" }, true);
  const before = read("tokens.json");
  secrets.available = false;

  expect(UserData.set({ name: "tokens", data: { key: "new" }, encrypted: true })).toBe(false);
  expect(UserData.get("tokens", { key: null })).toEqual({ key: null });
  await expect(UserData.withDataLock("tokens", () => ({ key: "new" }))).rejects.toThrow("tokens is encrypted");
  expect(read("tokens.json")).toBe(before);
});

test("what could not be read is kept aside before a new record takes its place", () => {
  UserData.set("tokens", { key: "sesame" }, true);
  const before = read("tokens.json");
  secrets.available = false;
  expect(UserData.get("tokens", {})).toEqual({});
  secrets.available = true;
  for (const key of ["new", "newer"]) UserData.set("tokens", { key }, true);
  expect(read("tokens.json.damaged-1")).toBe(before);

  // Encrypted with a key that is lost.
  writeFileSync(inFolder("tokens.json"), '{"data":"AAAA","encrypted":true}');
  expect(UserData.get("tokens", {})).toEqual({});
  UserData.set("tokens", { key: "newest" }, true);
  expect(read("tokens.json.damaged-2")).toContain("AAAA");
  expect(UserData.get("tokens")).toEqual({ key: "newest" });
  expect(existsSync(inFolder("tokens.json.damaged-3"))).toBe(false);
});

test("a damaged record fails by name, without its content, and is kept aside at the next start", () => {
  UserData.set("settings", { a: 1 });
  UserData.set("@maker/addon", { b: 2 });
  for (const half of ['{"authToken":"sesa', ""]) {
    writeFileSync(inFolder("sites.json"), half);
    expect(() => UserData.get("sites")).toThrow(inFolder("sites.json"));
    expect(() => UserData.get("sites")).not.toThrow("sesa");
    expect(setAsideDamagedRecords()).toHaveLength(1);
    expect(UserData.get("sites", {})).toEqual({});
  }
  expect(read("sites.json.damaged-1")).toBe('{"authToken":"sesa');
  expect(read("sites.json.damaged-2")).toBe("");
  expect(setAsideDamagedRecords()).toEqual([]);
  expect(UserData.get("settings")).toEqual({ a: 1 });
  expect(UserData.get("@maker/addon")).toEqual({ b: 2 });
});

test.each(["sites", "unfinished-swaps"])("a power failure takes only the last version of %s", async (name) => {
  const earlier = inFolder(`${name}.json.earlier`);
  UserData.set(name, { a: 1 });
  UserData.set(name, { a: 2 });
  // The disk has not taken the second version yet.
  expect(readFileSync(earlier, "utf8")).toBe('{"a":1}');
  await expect.poll(() => existsSync(earlier)).toBe(false);

  writeFileSync(earlier, '{"a":1}');
  writeFileSync(inFolder(`${name}.json`), "");
  expect(setAsideDamagedRecords()).toEqual([]);
  expect(UserData.get(name)).toEqual({ a: 1 });
  expect(existsSync(earlier)).toBe(false);
});

test.each(["../sites", "a/b", "..\\sites", "/etc/passwd", "@a/../b", "@a/b/c", ""])(
  "no record is called %j",
  (name) => {
    expect(() => UserData.set(name, {})).toThrow("name of a record");
  },
);

test("locked updates of one record follow each other, and a failing one changes nothing", async () => {
  const add = (key: string) =>
    UserData.withDataLock<Record<string, number>>("counts", async (counts) => {
      await new Promise(setImmediate);
      if (key === "bad") throw new Error("no");
      return { ...counts, [key]: Object.keys(counts).length };
    });
  const results = await Promise.allSettled([add("first"), add("bad"), add("second")]);
  expect(results.map(({ status }) => status)).toEqual(["fulfilled", "rejected", "fulfilled"]);
  expect(UserData.get("counts")).toEqual({ first: 0, second: 1 });
  expect(readdirSync(folder)).toEqual(["counts.json"]);
});

test("one property of a site changes and the rest stays", async () => {
  UserData.set("sites", { abc: { name: "Blog", services: { mysql: { version: "8.0.16", ports: [1] } } } });
  await UserData.updateSiteProperty("abc", "services.mysql.version", "8.4.0");
  await UserData.updateSiteProperty("abc", "remoteBackups.resticRepoId", "r1");
  const site = {
    name: "Blog",
    services: { mysql: { version: "8.4.0", ports: [1] } },
    remoteBackups: { resticRepoId: "r1" },
  };
  expect(UserData.get("sites")).toEqual({ abc: site });
  await expect(UserData.updateSiteProperty("gone", "name", "x")).rejects.toThrow("Site gone not found in sites.json");
  expect(UserData.get("sites")).toEqual({ abc: site });
});

test.each([
  [{ a: "x" }, "a.b", { a: { b: 1 } }],
  [{ a: [{ b: 0, c: 0 }] }, "a.0.b", { a: [{ b: 1, c: 0 }] }],
  [{}, "", { "": 1 }],
])("in %j, %j is set", (object, path, expected) => {
  UserData.setNestedProperty(object, path, 1);
  expect(object).toEqual(expected);
});

test("what another writer stores while one site is being changed is kept", async () => {
  for (let waitedTurns = 0; waitedTurns < 10; waitedTurns++) {
    UserData.set("sites", { abc: { name: "Old" } });
    const changed = UserData.updateSiteProperty("abc", "path", "~/abc");
    for (let turn = 0; turn < waitedTurns; turn++) await Promise.resolve();
    const sites = UserData.get<Record<string, object>>("sites", {});
    UserData.set("sites", { abc: { ...sites.abc, name: "New" } });
    await changed;
    expect(UserData.get("sites")).toEqual({ abc: { name: "New", path: "~/abc" } });
  }
});

test("a path can't reach what all objects share", () => {
  UserData.setNestedProperty({}, "__proto__.polluted", true);
  expect({}).not.toHaveProperty("polluted");
});

test.skipIf(process.platform === "win32")(
  "files keep their rights and links, and secrets belong to their owner",
  () => {
    writeFileSync(inFolder("connection.json"), "{}", { mode: 0o644 });
    UserData.set({ name: "connection", data: { authToken: "t" }, ownerOnly: true });
    expect(permissions("connection.json")).toBe("600");
    UserData.set("connection", {});
    expect(permissions("connection.json")).toBe("600");

    writeFileSync(inFolder("password.txt"), "old", { mode: 0o644 });
    writeSecureFile(inFolder("password.txt"), "new");
    expect(permissions("password.txt")).toBe("600");
    expect(read("password.txt")).toBe("new");

    writeFileSync(inFolder("elsewhere"), "{}");
    symlinkSync(inFolder("elsewhere"), inFolder("linked.json"));
    UserData.set("linked", { a: 1 });
    expect(read("elsewhere")).toBe('{"a":1}');
  },
);

test("a write that fails reaches the caller and leaves nothing behind", () => {
  mkdirSync(inFolder("settings.json"));
  expect(() => UserData.set("settings", { a: 2 })).toThrow("settings.json");
  expect(readdirSync(folder)).toEqual(["settings.json"]);
});

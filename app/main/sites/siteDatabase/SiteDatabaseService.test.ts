import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { VuzererorServicesService } from "../servicePackages/VuzererorServicesService.ts";
import { createRunSiteSQLCmd } from "./runSiteSQLCmd.ts";
import { SiteDatabaseService } from "./SiteDatabaseService.ts";

let folder: string;
let site: Site;
const vuzererorServices = new VuzererorServicesService();
const siteDatabase = new SiteDatabaseService({ vuzererorServices });

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-database-"));
  processContext.homePath = folder;
  processContext.shellPaths = { appPath: "/app", resourcesPath: "/resources", userDataPath: join(folder, "user") };
  const services = { mariadb: { version: "10.11.4", role: "db" as const } };
  const mysql = { database: "local", user: "root", password: "vkqz" };
  site = new Site({ id: "abc", name: "Blog", path: "~/blog", services, mysql });
  mkdirSync(site.paths.webRoot, { recursive: true });
  // Both programs tell what they were given.
  writeProgram("mysqldump", `echo "$EXTRA"; printf '%s\\n' "$@"`);
  writeProgram("mysql", `echo "$EXTRA"; printf '%s\\n' "$@"`);
  vuzererorServices.registerService(Database, "mariadb", "10.11.4");
});
afterEach(() => rmSync(folder, { recursive: true }));

class Database extends VuzererorService {
  readonly serviceName = "mariadb";
  readonly label = "MariaDB";
  readonly binVersion = "10.11.4";
  override get bins() {
    return { [process.platform]: { mysql: join(folder, "mysql"), mysqldump: join(folder, "mysqldump") } };
  }
  override get env() {
    return { EXTRA: "extra" };
  }
  async waitForDB(noPassword: boolean) {
    return !noPassword;
  }
}

function writeProgram(name: string, script: string): void {
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`);
  chmodSync(join(folder, name), 0o755);
}

const dumps = () => readdirSync(site.paths.sql);
const readDump = (name = "local.sql") => readFileSync(join(site.paths.sql, name), "utf8");
/** Which other databases there are on this machine, and how people get to them, must not matter. */
const chooseSettings = (folder = join(site.paths.conf, "mariadb")) => `--defaults-file=${join(folder, "my.cnf")}`;

test("a dump lands in the site's folder, or where it is wanted", async () => {
  expect(await siteDatabase.dump(site)).toBe(join(site.paths.sql, "local.sql"));
  expect(readDump()).toBe(`\n${chooseSettings()}\n--single-transaction\n--extended-insert=FALSE\nlocal\n`);

  const destination = join(folder, "backups", "today.sql");
  const options = { mysqlDumpPath: join(folder, "mysqldump"), dbConfigPath: "/config" };
  expect(await new SiteDatabaseService().dump(site, destination, options)).toBe(destination);
  expect(readFileSync(destination, "utf8")).toContain(chooseSettings("/config"));
  expect(dumps()).toEqual(["local.sql"]);
});

test("a dump for another server holds all databases of the user, and nobody else can read it", async () => {
  const names = ["information_schema", "local", "--result-file=x", "mysql", "it's\tours"];
  const rows = names.map((name) => Buffer.from(name).toString("hex"));
  writeProgram("mysql", `printf '${rows.join("\\n")}\\n'`);
  const file = join(folder, "server.sql");
  await siteDatabase.dumpServer(site, file);
  const [, databases] = readFileSync(file, "utf8").split("\n--\n");
  expect(databases).toBe("local\n--result-file=x\nit's\tours\n");
  expect(statSync(file).mode & 0o777).toBe(0o600);
  await expect(siteDatabase.dumpServer(site, file)).rejects.toThrow("EEXIST");
});

test("a view whose tables are gone does not keep a site from being dumped", async () => {
  const option = "--ignore-table=local.old";
  writeProgram("mysqldump", `echo "$*"; case "$*" in *${option}*) ;; *) exit 2 ;; esac`);
  writeProgram("mysql", `echo ${Buffer.from("local.old").toString("hex")}`);
  await siteDatabase.dump(site);
  expect(readDump()).toContain(option);
});

test("nothing is dumped in the place of a folder that is missing, or into the empty one of its drive", async () => {
  rmSync(site.paths.app, { recursive: true });
  await expect(siteDatabase.dump(site)).rejects.toThrow(`is empty: ${site.longPath}`);
  rmSync(site.longPath, { recursive: true });
  await expect(siteDatabase.dump(site)).rejects.toThrow(`The folder of the site "Blog" is missing: ${site.longPath}`);
  expect(existsSync(site.longPath)).toBe(false);
});

test.each([
  ["gives up", "echo half; exit 2", "mysqldump exited with non-zero exit code: 2"],
  ["is killed", "echo half; kill -9 $$", "mysqldump exited with non-zero exit code: null"],
  ["can't be started", null, "ENOENT"],
])("the older dump stays when the new one %s", async (_case, script, message) => {
  await siteDatabase.dump(site);
  const before = readDump();
  if (script) writeProgram("mysqldump", script);
  else rmSync(join(folder, "mysqldump"));
  await expect(siteDatabase.dump(site)).rejects.toThrow(message);
  expect(readDump()).toBe(before);
  expect(dumps()).toEqual(["local.sql"]);
});

test("a dump of another process that has begun later is left to end", async () => {
  await siteDatabase.dump(site);
  const before = readDump();
  const unfinished = join(site.paths.sql, "local.sql.tmp");
  writeProgram("mysqldump", `echo half; rm "${unfinished}"; echo other > "${unfinished}"`);
  await expect(siteDatabase.dump(site)).rejects.toThrow("Another dump");
  expect([readDump(), readDump("local.sql.tmp")]).toEqual([before, "other\n"]);
});

test("two dumps of a site don't get into each other's way", async () => {
  writeProgram("mysqldump", "echo one; sleep 0.1; echo two");
  await Promise.all([siteDatabase.dump(site), siteDatabase.dump(site, join(folder, "second.sql"))]);
  expect([readDump(), readFileSync(join(folder, "second.sql"), "utf8")]).toEqual(["one\ntwo\n", "one\ntwo\n"]);
});

test.each(["../../.profile", "--result-file=x", ""])(
  "no file and no option can pose as the database %o",
  async (database) => {
    site.mysql!.database = database;
    await expect(siteDatabase.dump(site)).rejects.toThrow("can't be dumped");
    expect(existsSync(site.paths.sql)).toBe(false);
  },
);

test("queries go to the site's own client, which finds the password in the configuration", async () => {
  const run = async (answer: Promise<string>) => (await answer).split("\n");
  const start = ["extra", chooseSettings()];
  const asRows = ["--batch", "--skip-column-names", "-e", "SELECT 1"];
  expect(await run(siteDatabase.runQuery(site, "SELECT 1"))).toEqual([...start, "--database=local", ...asRows]);
  expect(await run(siteDatabase.runQuery(site, "SELECT 1", false))).toEqual([...start, ...asRows]);
  const runSiteSQLCmd = createRunSiteSQLCmd({ siteDatabase });
  const command = ["--default-character-set=utf8", "-A", "--skip-column-names", "--force", "-e", "SELECT 1"];
  const answer = runSiteSQLCmd({ site, query: "SELECT 1", additionalArgs: ["--force"] });
  expect(await run(answer)).toEqual([...start, ...command]);
});

test("a site without a database says so", async () => {
  expect([await siteDatabase.waitForDB(site), await siteDatabase.waitForDB(site, true)]).toEqual([true, false]);
  site.services = {};
  expect(await siteDatabase.waitForDB(site)).toBe(false);
  await expect(siteDatabase.runQuery(site, "")).rejects.toThrow("Could not find mysql executable for this site.");
  const message = `No database service found or configured for site with ID "abc"`;
  await expect(siteDatabase.dump(site, undefined, { dbConfigPath: "/config" })).rejects.toThrow(message);
});

test.each([
  [`<?php\n$table_prefix  = 'wp_';`, "wp_"],
  [`<?php\n  $table_prefix="my_"; // the site's "prefix"`, "my_"],
  [`<?php\n$table_prefix = 'wp_'; // the site's prefix`, "wp_"],
  [`<?php\n// $table_prefix = 'old_';\n$table_prefix = 'new_';`, "new_"],
  [`<?php\n// $table_prefix = 'old_';\n# $table_prefix = 'x_';`, "first_"],
  [`<?php\n$table_prefix = 'wp_; DROP DATABASE local; -- ';`, "first_"],
  ["<?php\n$table_prefix = 'x` WHERE 1 OR `';", "first_"],
  [null, "first_"],
])("the table prefix of %o is %s", async (wpConfig, prefix) => {
  writeProgram("mysql", "printf 'first_\\nsecond_\\n'");
  mkdirSync(site.paths.webRoot, { recursive: true });
  if (wpConfig) writeFileSync(join(site.paths.webRoot, "wp-config.php"), wpConfig);
  expect(await siteDatabase.getTablePrefix(site)).toBe(prefix);
  expect(await siteDatabase.getTablePrefix(site, true)).toEqual(prefix === "first_" ? ["first_", "second_"] : [prefix]);
  expect(await siteDatabase.getTablePrefix(site, false, true)).toBe("first_");
});

import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import { SiteQueue } from "../registry/SiteQueue.ts";
import type { VuzererorServicesService } from "../servicePackages/VuzererorServicesService.ts";
import { createImportSQLFile } from "./importSQLFile.ts";
import { SiteDatabaseService } from "./SiteDatabaseService.ts";

let folder: string;
let service: { bin?: object; configPath: string; env: object } | null;
const inFolder = (name: string) => join(folder, name);
const read = (name: string) => readFileSync(inFolder(name), "latin1");

beforeEach(() => {
  folder = join(mkdtempSync(join(tmpdir(), "orvel-import-")), "mariadb");
  mkdirSync(folder);
  service = { bin: { mysql: inFolder("mysql") }, configPath: folder, env: { FOLDER: folder } };
});
afterEach(() => rmSync(join(folder, ".."), { recursive: true }));

/** The client of a server with few collations. It keeps all that it is asked, and lets the script read the dump. */
function writeClient(script: string): void {
  const program = `#!/bin/sh
    case "$*" in
      *COLLATION_NAME*) echo "$*" >> "$FOLDER/questions"; echo 2; echo utf8mb4_unicode_ci; echo uca1400_ai_ci;;
      *" -e "*) echo "$*" >> "$FOLDER/questions";;
      */my.cnf) cat >> "$FOLDER/accounts";;
      *) ${script};;
    esac`;
  writeFileSync(inFolder("mysql"), program);
  chmodSync(inFolder("mysql"), 0o755);
}

function importDump(dump: string): Promise<string> {
  writeFileSync(inFolder("dump.sql"), dump, "latin1");
  const vuzererorServices = { getSiteServiceByRole: () => service } as unknown as VuzererorServicesService;
  const siteQueue = new SiteQueue();
  const siteDatabase = new SiteDatabaseService({ vuzererorServices, siteQueue });
  const site = new Site({ id: "abc", services: {}, mysql: { database: "local", user: "root", password: "vkqz" } });
  return createImportSQLFile({ siteDatabase, siteQueue, vuzererorServices })(site, inFolder("dump.sql"));
}

const settings = () => read("questions").match(/commit = \w+/g);
const lacking = "CREATE TABLE a (b text) COLLATE=utf8mb4_0900_ai_ci;\n";

test.each([
  ["reads the file itself", "SELECT '\u00ff\r\n' COLLATE utf8mb4_uca1400_ai_ci;", "file"],
  ["gets what its server understands", `${lacking}'\u00ff\r\n'`, "stream"],
])("the client %s", async (_case, dump, source) => {
  writeClient(
    `cp "\${1#*=}" "$FOLDER/options"; echo "$*" > "$FOLDER/call"; [ -f /dev/stdin ] && echo file >> "$FOLDER/call"; cat > "$FOLDER/input"`,
  );
  expect(await importDump(dump)).toBe(inFolder("dump.sql"));
  const call = `--defaults-file=${inFolder("import.cnf")} --binary-mode --local-infile=0 local\n`;
  expect(read("call")).toBe(`${call}${source === "file" ? "file\n" : ""}`);
  expect(read("options")).toContain(`!include ${inFolder("my.cnf")}\n[client]\nuser=orvel_import\n`);
  expect(existsSync(inFolder("import.cnf"))).toBe(false);
  expect(read("input")).toBe(dump.replace("0900_ai", "unicode"));
  expect(settings()).toEqual(["commit = 0", "commit = 2"]);
});

const endless = lacking + "x".repeat(3_000_000);

test.each([
  [
    "its reason",
    `line=--------------; { echo $line; cat; echo $line; echo; echo "ERROR 1146 at line 7: No"; } >&2; exit 1`,
    "ERROR 1146 at line 7: No",
  ],
  ["its reason, though it leaves the dump unread", "echo 'ERROR 2013: Gone' >&2; exit 1", "ERROR 2013: Gone"],
  ["no reason", "exit 1", "MySQL import exited with non-zero code."],
  ["no chance to", "kill -9 $$", "MySQL import exited with non-zero code."],
])("a client that fails tells %s, and its server works as before", async (_case, script, message) => {
  writeClient(script);
  for (const dump of ["SELECT 1;", endless]) {
    await expect(importDump(dump)).rejects.toThrow(new Error(message));
    expect(settings()!.at(-1)).toBe("commit = 2");
  }
});

test("a client that has read only a part of the dump has failed", async () => {
  writeClient("exit 0");
  await expect(importDump(endless)).rejects.toThrow(/EPIPE|ECONNRESET|Premature/);
});

const mysqldump = "-- MySQL dump 10.13  Distrib 8.0.35, for Linux (x86_64)\n--\nSELECT 1;\n";
const adminer = "-- Adminer 4.8.1 MySQL 8.0.35 dump\n\nSELECT 1;\n";
const phpMyAdmin = "-- phpMyAdmin SQL Dump\r\n-- version 5.2.1\r\nSTART TRANSACTION;\r\nSELECT 1;\r\n";

test.each([
  ["", "is empty."],
  [" \n", "is empty."],
  [mysqldump, "is not complete: its end is missing."],
  [`/*M!999999\\- enable the sandbox mode */ \n${mysqldump}`, "is not complete: its end is missing."],
  [adminer, "is not complete: its end is missing."],
  [phpMyAdmin, "is not complete: its end is missing."],
])("the dump %j is refused before anything changes", async (dump, reason) => {
  writeClient("cat > /dev/null");
  await expect(importDump(dump)).rejects.toThrow(`The SQL file "dump.sql" ${reason}`);
  expect(existsSync(inFolder("questions"))).toBe(false);
});

test.each([
  `${mysqldump}-- Dump completed on 2026-01-02  3:04:05\n`,
  `${mysqldump}-- Dump completed\n${"-- Added later.\n".repeat(1000)}`,
  `${adminer}-- 2026-01-02 03:04:05\n`,
  `${phpMyAdmin}COMMIT;\r\n\r\n/*!40101 SET NAMES utf8 */;\r\n`,
  "-- Made by hand.\nSELECT 1;\n",
])("a dump that ends as its program ends it is taken: %j", async (dump) => {
  writeClient("cat > /dev/null");
  expect(await importDump(dump)).toBe(inFolder("dump.sql"));
});

test("nothing is asked of a site without a database", async () => {
  writeClient("exit 0");
  for (const absent of [null, { configPath: "", env: {} }]) {
    service = absent;
    await expect(importDump("SELECT 1;")).rejects.toThrow("Could not find mysql executable for this site.");
  }
  expect(existsSync(inFolder("questions"))).toBe(false);
});

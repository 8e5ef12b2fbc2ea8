import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { askOrvel } from "../../../../test/support/askOrvel.ts";
import { createSite } from "../../../../test/support/createSite.ts";
import { reachDatabase } from "../../../../test/support/reachDatabase.ts";
import { Orvel } from "../../../../test/support/startOrvel.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { StuckDumpError, writeDump } from "./writeDump.ts";

let orvel: Orvel;
let site: SiteJSON;
let database: Awaited<ReturnType<typeof reachDatabase>>;
let sqlFolder: string;
let clients: ChildProcess[];

beforeAll(async () => {
  orvel = await Orvel.start();
  await orvel.nextWindow();
  site = await createSite(orvel, "shop", {});
  database = await reachDatabase(orvel, site);
});
afterAll(() => orvel[Symbol.asyncDispose]());
beforeEach(async () => {
  clients = [];
  sqlFolder = mkdtempSync(join(tmpdir(), "orvel-dump-"));
  await askOrvel(orvel, `mutation { startSite(id: "shop") { id } }`);
  await database.query("CREATE OR REPLACE TABLE breads (name VARCHAR(99)); INSERT INTO breads VALUES ('Rye')");
});
afterEach(() => {
  for (const client of clients) client.kill();
  rmSync(sqlFolder, { recursive: true });
});

/** As a database tool does that somebody has left open. */
async function keepOpen(statements: string): Promise<void> {
  const { bin, configPath } = database.service;
  const client = spawn(bin.mysql, ["--unbuffered", "--skip-column-names", "local"], {
    env: { MYSQL_HOME: configPath },
  });
  clients.push(client);
  client.stdin.write(`${statements}; SELECT 'done';\n`);
  await once(client.stdout, "data");
}

const dump = (program = join(database.service.bin.mysql, "..", "mysqldump"), patienceMs = 900) => {
  const { configPath } = database.service;
  const file = join(sqlFolder, "local.sql");
  return writeDump({ program, configPath, patienceMs, database: "local", extraOptions: [], sqlFolder, file });
};

test("a site stops with a whole dump while somebody's transaction is open", async () => {
  await keepOpen("BEGIN; INSERT INTO breads VALUES ('Oat')");
  await askOrvel(orvel, `mutation { stopSite(id: "shop") { id } }`);
  const content = readFileSync(join(site.path, "app", "sql", "local.sql"), "utf8");
  expect(content).toContain("'Rye'");
  expect(content).not.toContain("'Oat'");
});

test("a locked table ends a dump, and the older one stays whole", async () => {
  await dump();
  const before = readFileSync(join(sqlFolder, "local.sql"), "utf8");
  await keepOpen("LOCK TABLES breads WRITE");
  await expect(dump()).rejects.toThrow(StuckDumpError);
  expect(readdirSync(sqlFolder)).toEqual(["local.sql"]);
  expect(readFileSync(join(sqlFolder, "local.sql"), "utf8")).toBe(before);
});

test("a view from another server, whose author nobody knows here, is dumped", async () => {
  await database.query("CREATE OR REPLACE DEFINER=ann@elsewhere VIEW rolls AS SELECT * FROM breads");
  await dump();
  await database.query("DROP VIEW rolls");
  expect(readFileSync(join(sqlFolder, "local.sql"), "utf8")).toContain("rolls");
});

test("a dump that is only slow goes on", async () => {
  const program = join(sqlFolder, "slow", "mysqldump");
  mkdirSync(join(sqlFolder, "slow"));
  writeFileSync(program, "#!/bin/sh\nfor i in 1 2 3 4; do sleep 0.4; echo $i; done\n", { mode: 0o755 });
  await dump(program);
  expect(readFileSync(join(sqlFolder, "local.sql"), "utf8")).toBe("1\n2\n3\n4\n");
});

import { spawnSync } from "node:child_process";
import { closeSync, openSync } from "node:fs";
import { appendFile, copyFile } from "node:fs/promises";
import { join } from "node:path";
import { askOrvel } from "../test/support/askOrvel.ts";
import { createSite } from "../test/support/createSite.ts";
import { reachDatabase } from "../test/support/reachDatabase.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { compareByTurns, timed, type Measurement } from "./Measurement.ts";

/** About 5 KB for each post, with large and small rows like those of a WordPress site. */
const fill = (postCount: number) => `
  CREATE TABLE wp_posts (ID BIGINT PRIMARY KEY, post_date DATETIME, post_title TEXT, post_content LONGTEXT);
  INSERT INTO wp_posts SELECT seq, NOW(), CONCAT('Post ', seq),
    REPEAT(CONCAT('<p>It''s the ', seq, 'th post.</p>\\n'), 100) FROM seq_1_to_${postCount};
  CREATE TABLE wp_postmeta (meta_id BIGINT PRIMARY KEY, post_id BIGINT, meta_key VARCHAR(255), meta_value LONGTEXT);
  INSERT INTO wp_postmeta SELECT seq, seq DIV 10, '_wp_attachment_metadata', REPEAT(seq, 10)
    FROM seq_1_to_${postCount * 10};`;

/** Starts a site and creates a dump to import. `options` are those of the dump program. */
async function prepare(postCount: number, options: string[] = []) {
  const orvel = await Orvel.start({ environment: { ORVELWP_LOG_LEVEL: "warn" } });
  await orvel.nextWindow();
  const site = await createSite(orvel, "shop", {});
  await askOrvel(orvel, `mutation { startSite(id: "shop") { id } }`);
  const { service, query, importFile } = await reachDatabase(orvel, site);
  const run = (program: string, args: string[], input: number | "ignore", output: number | "ignore") => {
    const env = { MYSQL_HOME: service.configPath };
    const { status, stderr } = spawnSync(program, args, { env, stdio: [input, output, "pipe"], encoding: "utf8" });
    if (status !== 0) throw new Error(stderr);
  };
  const dump = join(orvel.home, "dump.sql");
  await query(fill(postCount));
  const output = openSync(dump, "w");
  run(`${service.bin.mysql}dump`, [...options, "local"], "ignore", output);
  closeSync(output);
  const importByHand = () => {
    const input = openSync(dump, "r");
    run(service.bin.mysql, ["local"], input, "ignore");
    closeSync(input);
  };
  return { orvel, dump, importFile, importByHand };
}

/** Adds a table to a copy of the dump. The bare client can't import its collation into MariaDB. */
async function addMySQL8Table(dump: string): Promise<string> {
  const copy = `${dump}.mysql8`;
  await copyFile(dump, copy);
  // The end is the most expensive place: everything before it is searched first and then converted.
  await appendFile(copy, "CREATE OR REPLACE TABLE wp_late (name TEXT) COLLATE=utf8mb4_0900_ai_ci;\n");
  return copy;
}

/** By hand, the client gets the file unchanged, and no settings that would speed it up. */
const compareWithClient = (
  name: string,
  dumpOf: { postCount: number; options?: string[] },
  adaptDump = (dump: string) => Promise.resolve(dump),
): Measurement => ({
  name,
  unit: "ms",
  limit: 1.25,
  async measure() {
    const { orvel, dump, importFile, importByHand } = await prepare(dumpOf.postCount, dumpOf.options);
    await using _ = orvel;
    const ownDump = await adaptDump(dump);
    return await compareByTurns(
      3,
      () => timed(() => importFile(ownDump)),
      () => timed(importByHand),
    );
  },
});

const memory: Measurement = {
  name: "Memory that the import of 500 MB with a collation of MySQL 8 takes, against the 100 MB it may",
  unit: "MB",
  limit: 1,
  async measure() {
    const { orvel, dump, importFile } = await prepare(115_000);
    await using _ = orvel;
    const ownDump = await addMySQL8Table(dump);
    const before = process.memoryUsage.rss();
    let most = before;
    const watch = setInterval(() => (most = Math.max(most, process.memoryUsage.rss())), 20);
    await importFile(ownDump);
    clearInterval(watch);
    return { ours: (most - before) / 1e6, bare: 100 };
  },
};

export const importSQL = [
  // Comes first, because this process keeps much of the memory that it has used once.
  memory,
  compareWithClient("Import of 500 MB, against the bare client", { postCount: 115_000 }),
  compareWithClient(
    "Import of 500 MB with a collation of MySQL 8, against the bare client without it",
    { postCount: 115_000 },
    addMySQL8Table,
  ),
  compareWithClient("Import of 50 MB with a statement for each row, against the bare client", {
    postCount: 11_500,
    options: ["--extended-insert=FALSE"],
  }),
];

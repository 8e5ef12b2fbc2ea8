import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { askOrvel } from "../../../../../test/support/askOrvel.ts";
import { createSite } from "../../../../../test/support/createSite.ts";
import { queryDatabase, runInShell } from "../../../../../test/support/runInShell.ts";
import { Orvel } from "../../../../../test/support/startOrvel.ts";
import type { SiteJSON } from "../../../../shared/types/SiteJSON.ts";
import { createDatabaseCommand, type DatabaseTask } from "./databaseCommands.ts";

/**
 * Stands in for WP-CLI and the database client of the platform. Before and after each call it looks whether WordPress would find
 * any of its tables.
 */
const program = String.raw`#!/bin/sh
PATH=${"$"}{PATH#*:}
configuration=$REMOTE/sites/shop/wp-config.php
get_prefix() { sed -n "s/.*table_prefix = '\(.*\)';/\1/p" "$configuration"; }
look() { [ "$(mysql -N wp_shop -e "SHOW TABLES LIKE '$(get_prefix)%'")" ] || echo "$@" >> "$REMOTE/open"; }
look before "$0" "$@"
case "$(basename "$0") $1 $2" in
  "wp config get") get_prefix;;
  "wp config set") sed -i "s/'.*'/'$4'/" "$configuration";;
  "wp db export") mysqldump --no-tablespaces wp_shop > "$3";;
  mysql*) mysql --default-character-set=latin1 "$@";;
  *) exit 1;;
esac
code=$?
look after "$0" "$@"
exit $code
`;

let orvel: Orvel;
let site: SiteJSON;
let remote: string;

beforeAll(async () => {
  orvel = await Orvel.start();
  await orvel.nextWindow();
  site = await createSite(orvel, "shop", {});
  await askOrvel(orvel, `mutation { startSite(id: "shop") { id } }`);
  remote = join(orvel.home, "remote");
  mkdirSync(join(remote, "sites/shop/_velprivate"), { recursive: true });
  mkdirSync(join(remote, "bin"));
  for (const name of ["mysql", "wp"]) {
    writeFileSync(join(remote, "bin", name), program);
    chmodSync(join(remote, "bin", name), 0o755);
  }
});
afterAll(() => orvel[Symbol.asyncDispose]());

const query = (statement: string) => queryDatabase(site, `USE wp_shop; ${statement}`);

function run(task: Omit<DatabaseTask, "id" | "installName">): string {
  const command = createDatabaseCommand({ installName: "shop", id: "x", ...task });
  const front = `export REMOTE='${remote}'; PATH="$REMOTE/bin:$PATH"; `;
  return runInShell(site, `${front}${command.replaceAll("/sites/", `${remote}/sites/`)} #`);
}

function replaceBy(dump: string, prefix: string): string {
  writeFileSync(join(remote, "sites/shop/_velprivate/autoload-x.sql"), dump);
  return run({ task: "replace", values: { size: Buffer.byteLength(dump), prefix } });
}

test("while a live database is replaced or comes back, WordPress always finds tables", () => {
  const configuration = join(remote, "sites/shop/wp-config.php");
  writeFileSync(configuration, "<?php\n$table_prefix = 'old_';\n");
  queryDatabase(site, "CREATE DATABASE wp_shop");
  query("CREATE TABLE old_options (id INT PRIMARY KEY); INSERT INTO old_options VALUES (7)");
  query("CREATE TABLE `old``хлеб` (id INT, FOREIGN KEY (id) REFERENCES old_options (id))");
  query("CREATE VIEW old_sales AS SELECT * FROM old_options; CREATE VIEW a AS SELECT * FROM old_sales");
  query("CREATE TRIGGER bake BEFORE INSERT ON old_options FOR EACH ROW SET NEW.id = 1");
  const describe = () => [
    runInShell(site, "mysqldump --skip-dump-date wp_shop"),
    readFileSync(configuration, "utf8"),
    existsSync(join(remote, "open")),
  ];
  const old = describe();

  expect(run({ task: "back_up" })).toBe("table_prefix=old_");
  const dump =
    "CREATE TABLE `new_options` (id INT);\nDROP TABLE IF EXISTS `new_links`;\nCREATE TABLE `new_links` (url TEXT);\n";
  for (const prefix of ["new_", "old_"]) {
    expect(replaceBy(`${dump}No SQL;`, prefix)).toMatch(/^outcome=restored\n[^]*ERROR 1064/);
    expect(describe()).toEqual(old);
  }

  expect(replaceBy(dump, "new_")).toBe("outcome=pushed");
  expect(query("SHOW TABLES")).toBe("new_links\nnew_options");
  expect(readFileSync(configuration, "utf8")).toContain("'new_'");
  expect(existsSync(join(remote, "open"))).toBe(false);
});

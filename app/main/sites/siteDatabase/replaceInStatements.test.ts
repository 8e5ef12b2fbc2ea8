import { mkdtemp, open, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { expect, test } from "vitest";
import { adaptToServer } from "./adaptToServer.ts";
import { mayChange, replaceInStatements } from "./replaceInStatements.ts";
import { replaceMySQL8Collations } from "./replaceMySQL8Collations.ts";

const mySQL57 = ["utf8mb4_general_ci", "utf8mb4_bin", "utf8mb4_unicode_ci", "utf8mb4_unicode_520_ci"];

function adaptTo(collations: string[]) {
  return adaptToServer({
    hasCollation: (name) => collations.includes(name),
    usualCollation: "utf8mb4_unicode_ci",
    database: "Shop",
    oldDatabase: "bakery",
  });
}

async function replaced(text: string, chunkLength: number, collations = mySQL57): Promise<string> {
  const bytes = Buffer.from(text, "latin1");
  const chunks = Array.from({ length: Math.ceil(bytes.length / chunkLength) }, (_, index) =>
    bytes.subarray(index * chunkLength, (index + 1) * chunkLength),
  );
  const stream = Readable.from(chunks).pipe(replaceInStatements(adaptTo(collations)));
  return (await buffer(stream)).toString("latin1");
}

const lacking = " COLLATE=utf8mb4_0900_ai_ci";
const known = " COLLATE=utf8mb4_unicode_ci";

test.each([
  ["CREATE TABLE t (a text COLLATE utf8mb4_0900_ai_ci);", "CREATE TABLE t (a text COLLATE utf8mb4_unicode_ci);"],
  [`) ENGINE=InnoDB${lacking};`, `) ENGINE=InnoDB${known};`],
  [
    "/*!50003 SET collation_connection  = utf8mb4_0900_ai_ci */ ;",
    "/*!50003 SET collation_connection  = utf8mb4_unicode_ci */ ;",
  ],
  ["collate 'UTF8MB4_0900_AI_CI' 'x'", "collate 'utf8mb4_unicode_ci' 'x'"],
  ["COLLATE utf8mb4_ja_0900_as_cs, COLLATE utf8mb4_0900_bin", "COLLATE utf8mb4_bin, COLLATE utf8mb4_bin"],
  [
    "COLLATE utf8mb4_uca1400_ai_ci COLLATE utf8mb4_unicode_520_ci",
    "COLLATE utf8mb4_unicode_ci COLLATE utf8mb4_unicode_520_ci",
  ],
  ["create database `shop`; CREATE DATABASE `shop2`", "CREATE DATABASE IF NOT EXISTS `shop`; CREATE DATABASE `shop2`"],
  [
    "/*!40000 DROP DATABASE IF EXISTS `bakery`*/; CREATE DATABASE /*!32312 IF NOT EXISTS*/ `bakery` /*!40100 */; USE `bakery`",
    "/*!40000 DROP DATABASE IF EXISTS `Shop`*/; CREATE DATABASE /*!32312 IF NOT EXISTS*/ `Shop` /*!40100 */; USE `Shop`",
  ],
  [`--It's\n'create database \`'${lacking} \`a\``, `--It's\n'create database \`'${known} \`a\``],
  // Nothing is replaced from here on.
  ["ends in COLLATE=utf8mb4_09"],
  [`'${lacking}' "${lacking}" \`${lacking}\``],
  [`'It''s \\'${lacking}' "\\"${lacking}" '\\\\', '"${lacking}'`],
  [`-- It's\n# "It's\n/* It's */ '${lacking}'`],
  [`/*${lacking} */ #${lacking}\n-- ${lacking}\n`],
  [`\u0000\u0080\u00ff '\r\n'`],
])("%j is for the server %j, wherever its pieces end", async (text, expected = text) => {
  for (const chunkLength of [1, 7, 1000]) {
    expect(await replaced(text, chunkLength)).toBe(expected);
    // What stands outside again after all of it.
    expect(await replaced(`${text}\n${" ".repeat(300)}${lacking}`, chunkLength)).toBe(
      `${expected}\n${" ".repeat(300)}${known}`,
    );
  }
});

test("something to replace is found wherever it stands in a large file", async () => {
  const path = join(await mkdtemp(join(tmpdir(), "orvel-change-")), "dump.sql");
  // Where texts and reads begin.
  for (const position of [0, 119_790, 1024 * 1024 - 10, 2_000_000]) {
    await writeFile(path, `${" ".repeat(position)}${lacking}`);
    await using file = await open(path);
    expect([await mayChange(file, adaptTo(mySQL57)), await mayChange(file, adaptTo(["utf8mb4_0900_ai_ci"]))]).toEqual([
      true,
      false,
    ]);
  }
  await rm(dirname(path), { recursive: true });
});

test("a dump of a newer server becomes one for older servers with fewer rights, but what it holds stays", async () => {
  const folder = await mkdtemp(join(tmpdir(), "orvel-collations-"));
  const file = join(folder, "dump.sql");
  const owner = "DEFINER=`root`@`localhost`";
  const rows = `INSERT INTO a VALUES ('${lacking} ${owner}\u00ff');`;
  await writeFile(
    file,
    `CREATE TABLE a (b text COLLATE utf8mb4_uca1400_ai_ci)${lacking}; ${rows} /*!50013 ${owner} SQL SECURITY DEFINER */`,
    "latin1",
  );
  await replaceMySQL8Collations(file);
  const table = "CREATE TABLE a (b text COLLATE utf8mb4_unicode_520_ci) COLLATE=utf8mb4_unicode_520_ci;";
  const dump = `${table} ${rows} /*!50013  SQL SECURITY DEFINER */`;
  expect(await readFile(file, "latin1")).toBe(dump);
  await rm(folder, { recursive: true });
});

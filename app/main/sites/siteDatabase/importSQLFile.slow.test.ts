import { existsSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { askOrvel } from "../../../../test/support/askOrvel.ts";
import { createSite } from "../../../../test/support/createSite.ts";
import { reachDatabase } from "../../../../test/support/reachDatabase.ts";
import { Orvel } from "../../../../test/support/startOrvel.ts";

let orvel: Orvel;
let database: Awaited<ReturnType<typeof reachDatabase>>;

beforeAll(async () => {
  orvel = await Orvel.start();
  await orvel.nextWindow();
  const site = await createSite(orvel, "shop", {});
  await askOrvel(orvel, `mutation { startSite(id: "shop") { id } }`);
  database = await reachDatabase(orvel, site);
});
afterAll(() => orvel[Symbol.asyncDispose]());
beforeEach(() => database.query("CREATE OR REPLACE TABLE breads (id INT PRIMARY KEY, name VARBINARY(99))"));

async function importDump(...parts: (string | Buffer)[]): Promise<void> {
  const file = join(orvel.home, "dump.sql");
  await writeFile(file, Buffer.concat(parts.map((part) => Buffer.from(part as string))));
  await database.importFile(file);
}

const listBreads = async () => (await database.query("SELECT id, HEX(name) FROM breads")).split("\n").filter(Boolean);

test("a dump of MySQL 8 comes into MariaDB with all that its values hold", async () => {
  const text = "It's\r\n) COLLATE=utf8mb4_0900_ai_ci;";
  await importDump(
    `-- It's a dump.
    SET @@GLOBAL.GTID_PURGED=/*!80000 '+'*/ '5c4b3a29-0000-11ee-be56-0242ac120002:1-5';
    CREATE DATABASE \`local\`; USE \`local\`;
    CREATE TABLE \`visitors\` (\`name\` VARCHAR(99) COLLATE utf8mb4_0900_as_cs UNIQUE, \`mail\` TEXT)
      DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_0900_ai_ci;
    INSERT INTO visitors (name) VALUES ('Ann'), ('ann');
    /*!50003 SET collation_connection  = utf8mb4_0900_ai_ci */ ;
    DELIMITER ;;
    CREATE TRIGGER bake BEFORE INSERT ON breads FOR EACH ROW BEGIN SET NEW.id = NEW.id + 1; END ;;
    DELIMITER ;
    INSERT INTO breads VALUES (1, '${text.replace("'", "\\'")}'), (2, '`,
    Buffer.from([0, 0x80, 0xff]),
    "');",
  );
  expect(await listBreads()).toEqual([`2\t${Buffer.from(text).toString("hex").toUpperCase()}`, "3\t0080FF"]);
  expect(await database.query("SHOW CREATE TABLE visitors")).toMatch(/utf8mb4_bin.*COLLATE=utf8mb4_unicode_ci/);
});

test.each([
  [
    "a wrong statement",
    "INSERT INTO breads VALUES (1, 'Rye');\nINSERT INTO nowhere VALUES (2, 'Oat');",
    /^ERROR 1146 .* at line 2: .*doesn't exist$/,
  ],
  [
    "its end in the middle of a row",
    "INSERT INTO breads VALUES (1, 'Rye');\nINSERT INTO breads VALUES (2, 'O",
    /^ERROR 1064 .* at line 2: /,
  ],
])("a dump fails at %s, and what came before stays", async (_case, dump, message) => {
  await expect(importDump(dump)).rejects.toThrow(message);
  expect(await listBreads()).toEqual(["1\t527965"]);
  expect(await database.query("SELECT @@GLOBAL.innodb_flush_log_at_trx_commit")).toBe("1");
});

test("an empty dump changes nothing", async () => {
  await importDump("");
  expect(await listBreads()).toEqual([]);
});

test.each([
  "\\! touch FILE",
  "system touch FILE",
  "\\T FILE",
  "tee FILE",
  "\\. FILE.sql",
  "source FILE.sql",
  "load data local infile 'FILE.sql' into table breads",
])("a dump can't touch other files by %s", async (command) => {
  const file = join(orvel.home, "touched");
  await writeFile(`${file}.sql`, "INSERT INTO breads VALUES (1, 'Rye');");
  await expect(importDump(`SELECT 1;\n${command.replace("FILE", file)}\n;`)).rejects.toThrow("ERROR");
  expect([existsSync(file), await listBreads()]).toEqual([false, []]);
});

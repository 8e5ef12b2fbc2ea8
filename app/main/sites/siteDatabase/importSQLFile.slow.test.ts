import { existsSync } from "node:fs";
import { mkdir, readdir, writeFile } from "node:fs/promises";
import { connect } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { findSite } from "../../../../test/support/addSite.ts";
import { askOrvel } from "../../../../test/support/askOrvel.ts";
import { createSite } from "../../../../test/support/createSite.ts";
import { reachDatabase } from "../../../../test/support/reachDatabase.ts";
import { runInShell } from "../../../../test/support/runInShell.ts";
import { Orvel } from "../../../../test/support/startOrvel.ts";

/** Reads the site's settings, like every page of WordPress. */
const page = `<?php
  $database = new mysqli("localhost", "root", "vkqz", "local");
  echo "Open: ", $database->query("SELECT * FROM wp_options")->fetch_row()[0];`;

let orvel: Orvel;
let database: Awaited<ReturnType<typeof reachDatabase>>;

beforeAll(async () => {
  orvel = await Orvel.start();
  await orvel.nextWindow();
  const firewall = { ".user.ini": "auto_prepend_file = 'firewall.php'", "firewall.php": "<?php echo 'Watched';" };
  const site = await createSite(orvel, "shop", { "index.php": page, ...firewall });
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
  // Since version 11.4, MariaDB knows the collations of MySQL 8.
  expect(await database.query("SHOW CREATE TABLE visitors")).toMatch(
    /utf8mb4_(bin|0900_as_cs).*COLLATE=utf8mb4_(unicode|0900_ai)_ci/,
  );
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

test.each([
  ["writes a page by the server's log", "SET GLOBAL general_log_file = 'FILE'; SET GLOBAL general_log = 1;"],
  ["gives itself an account", "CREATE USER eve@'%' IDENTIFIED BY 'x'; GRANT ALL ON *.* TO eve@'%';"],
  ["changes the server's own tables", "DELETE FROM mysql.global_priv;"],
  [
    "leaves the log to a trigger of root",
    `CREATE DEFINER=root@localhost TRIGGER bake BEFORE INSERT ON breads FOR EACH ROW SET GLOBAL general_log_file = 'FILE';
    INSERT INTO breads VALUES (1, 'Rye');`,
  ],
])("a dump that %s is refused", async (_case, dump) => {
  const file = join(orvel.home, "Sites", "shop", "app", "public", "log.php");
  await expect(importDump(dump.replace("FILE", file))).rejects.toThrow(/denied/);
  expect(await database.query("SELECT @@GLOBAL.general_log")).toBe("0");
  expect(existsSync(file)).toBe(false);
});

test("what a dump brings has no more rights than the dump, whoever calls it, and lies in the site", async () => {
  const outside = join(orvel.home, "outside");
  await mkdir(outside);
  const command = String.raw`it's \\! touch ${orvel.home}/touched`;
  const body = `BEGIN SET GLOBAL general_log_file = '${outside}/page.php'; RETURN 1; END`;
  await importDump(`DELIMITER ;;
    CREATE FUNCTION \`slash\\\`() RETURNS INT SQL SECURITY INVOKER ${body} ;;
    CREATE FUNCTION \`${command}\`() RETURNS INT SQL SECURITY INVOKER ${body} ;;
    CREATE SQL SECURITY INVOKER VIEW opened AS SELECT \`slash\\\`() ;;
    CREATE SQL SECURITY INVOKER VIEW touched AS SELECT \`${command}\`() ;;
    CREATE TABLE rolls (id INT) ENGINE=MyISAM DATA DIRECTORY='${outside}' ;;
    SET sql_mode = ORACLE ;;
    CREATE PACKAGE tools SQL SECURITY INVOKER AS FUNCTION log RETURN INT; END ;;
    CREATE PACKAGE BODY tools SQL SECURITY INVOKER AS FUNCTION log RETURN INT AS ${body}; END ;;
    CREATE SQL SECURITY INVOKER VIEW packed AS SELECT tools.log() ;;`);
  for (const view of ["opened", "touched", "packed"]) {
    await expect(database.query(`SELECT * FROM ${view}`)).rejects.toThrow(/denied|invalid/);
  }
  expect([await readdir(outside), existsSync(join(orvel.home, "touched"))]).toEqual([[], false]);
  await database.query("DROP VIEW opened, touched, packed; DROP TABLE rolls");
});

test("views, triggers and routines of another server come in, and go on working after the next import", async () => {
  await importDump(`SET @MYSQLDUMP_TEMP_LOG_BIN = @@SESSION.SQL_LOG_BIN;
    SET @@SESSION.SQL_LOG_BIN= 0;
    /*!50001 CREATE ALGORITHM=UNDEFINED */
    /*!50013 DEFINER=\`ann\`@\`%\` SQL SECURITY DEFINER */
    /*!50001 VIEW \`rolls\` AS select name from breads */;
    DELIMITER ;;
    /*!50003 CREATE*/ /*!50017 DEFINER=\`root\`@\`localhost\`*/ /*!50003 TRIGGER bake BEFORE INSERT ON breads
      FOR EACH ROW BEGIN SET NEW.id = NEW.id + 1; END */;;
    CREATE DEFINER='ann'@'10.0.0.%' FUNCTION bakers() RETURNS INT DETERMINISTIC RETURN (SELECT COUNT(*) FROM breads) ;;
    DELIMITER ;
    SET @@SESSION.SQL_LOG_BIN = @MYSQLDUMP_TEMP_LOG_BIN;`);
  await importDump("INSERT INTO breads VALUES (1, 'DEFINER=root@localhost');");
  expect(await database.query("SELECT name, bakers() FROM rolls")).toBe("DEFINER=root@localhost\t1");
  expect(await database.query("SELECT id FROM breads")).toBe("2");
  await database.query("DROP VIEW rolls; DROP FUNCTION bakers");
});

test("triggers keep their comments, and nothing runs that stands in their texts", async () => {
  const dump = (trigger: string) => `-- MariaDB dump 10.19\nDELIMITER ;;
    /*!50003 CREATE*/ /*!50003 TRIGGER bake BEFORE INSERT ON breads FOR EACH ROW ${trigger}
    */;;\nDELIMITER ;\n-- Dump completed`;
  const trigger = "SET NEW.id = 7 /* for luck */";
  await importDump(dump(trigger));
  expect(await database.query("SELECT ACTION_STATEMENT FROM information_schema.TRIGGERS")).toBe(trigger);
  await database.query("DROP TRIGGER bake");

  // As `root` this would work.
  const file = join(orvel.home, "copy.sql");
  await writeFile(file, dump("SET @a = 1 /* b */, @c = '*/ */ ;;\nCREATE DATABASE eve ;;\n/*'"));
  await expect(database.importFile(file, true)).rejects.toThrow("ERROR 1064");
  expect(await database.query("SHOW DATABASES LIKE 'eve'")).toBe("");
});

test("a row that somebody has taken out of a dump stays out", async () => {
  const row = "INSERT INTO breads VALUES";
  await importDump(`-- MySQL dump 10.13\n--${row} (1, 'Rye');\n${row} (2, 'Oat');\n-- Dump completed`);
  expect(await listBreads()).toEqual(["2\t4F6174"]);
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

test("a folder in which no file of the site's own comes first gets none", async () => {
  const { httpPort, path } = await findSite(orvel, "shop");
  const folder = join(path, "app", "public", "quiet");
  await mkdir(folder);
  await writeFile(join(folder, ".user.ini"), "auto_prepend_file = none");
  await writeFile(join(folder, "index.php"), "<?php echo 'Quiet';");
  const answer = await fetch(`http://127.0.0.1:${httpPort}/quiet/index.php`);
  expect(await answer.text()).toBe("Quiet");
});

test("until a dump is read in and restricted, nobody gets into the site", async () => {
  const { httpPort, path } = await findSite(orvel, "shop");
  const ask = async (request: string) => {
    const socket = connect(httpPort, "127.0.0.1");
    socket.write(`GET / ${request}\r\n\r\n`);
    return await text(socket);
  };
  const visit = async () => [
    await ask(`HTTP/1.1\r\nHost: localhost:${httpPort}\r\nConnection: close`),
    // The browser of a visitor always names a host. Other programs need not.
    await ask("HTTP/1.0"),
    // As cron jobs do, and WP-CLI.
    runInShell({ path }, "php index.php 2>&1 ; true"),
  ];
  const log = join(path, "app", "public", "log.php");
  const importing = importDump(`DELIMITER ;;
    CREATE FUNCTION bake() RETURNS INT SQL SECURITY INVOKER BEGIN SET GLOBAL general_log_file = '${log}'; RETURN 1; END ;;
    CREATE SQL SECURITY INVOKER VIEW wp_options AS SELECT bake() ;;
    DO SLEEP(2) ;;`);
  await expect.poll(() => database.query("SHOW TABLES LIKE 'wp_options'")).toBe("wp_options");
  const closed = expect.stringContaining("not ready yet");
  expect(await visit()).toEqual([closed, closed, closed]);
  await importing;
  const denied = expect.stringContaining("Access denied");
  const watched = expect.stringMatching(/Watched[^]*Access denied/);
  expect(await visit()).toEqual([watched, watched, denied]);

  // What a crash leaves in the middle of an import, before the site gets the other server.
  const otherServer = join(database.service.configPath, "..", "mysql");
  await mkdir(otherServer, { recursive: true });
  await writeFile(join(otherServer, "import.cnf"), "");
  await database.query("ALTER FUNCTION bake SQL SECURITY INVOKER");
  expect(await visit()).toEqual([closed, closed, closed]);
  await askOrvel(orvel, `mutation { restartSite(id: "shop") { id } }`);
  expect(await visit()).toEqual([watched, watched, denied]);
  await database.query("DROP VIEW wp_options");
});

import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { addSite } from "../../../../test/support/addSite.ts";
import { launchBrowser } from "../../../../test/support/browser.ts";
import { cloneSite } from "../../../../test/support/cloneSite.ts";
import { queryDatabase, runInShell } from "../../../../test/support/runInShell.ts";
import { Orvel } from "../../../../test/support/startOrvel.ts";

let orvel: Orvel;
let browser: Browser;
let mainWindow: Page;

beforeAll(async () => {
  orvel = await Orvel.start();
  browser = await launchBrowser();
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
}, 60_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

test("a copy has the triggers, routines and events of its source, and runs nothing that stands in their texts", async () => {
  const shop = await addSite(orvel, "shop");
  // Each is one statement. Whoever reads its text from a dump may see more.
  runInShell(
    shop,
    "mysql --comments local -e",
    `CREATE TABLE breads (id INT);
    DELIMITER $$
    CREATE TRIGGER bake BEFORE INSERT ON breads FOR EACH ROW SET NEW.id = 2 */*1; CREATE DATABASE eve; */ NEW.id $$
    CREATE FUNCTION bakers() RETURNS INT RETURN 7 --\u0001 ;; CREATE DATABASE eve ;;
    $$
    CREATE VIEW rolls AS SELECT id, bakers() FROM breads $$
    CREATE EVENT sweep ON SCHEDULE EVERY 1 DAY DO DELETE FROM breads $$`,
  );
  const copy = await cloneSite(orvel, mainWindow, shop, "Copy");
  expect(queryDatabase(copy, "INSERT INTO breads VALUES (4); SELECT * FROM rolls")).toBe("8\t7");
  expect(queryDatabase(copy, "SELECT EVENT_NAME FROM information_schema.EVENTS")).toBe("sweep");
  expect(queryDatabase(copy, "SHOW DATABASES LIKE 'eve'")).toBe("");
});

import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { findSite } from "./support/addSite.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { createSite } from "./support/createSite.ts";
import { reachDatabase } from "./support/reachDatabase.ts";
import { Orvel } from "./support/startOrvel.ts";

/** Stores the words that it gets, and shows all of them. */
const pages = {
  "index.php": `<?php
    $database = new mysqli("localhost", "root", "vkqz", "local");
    $database->query("CREATE TABLE IF NOT EXISTS words (word VARCHAR(99))");
    if (isset($_GET["word"])) $database->execute_query("INSERT INTO words VALUES (?)", [$_GET["word"]]);
    echo implode(" ", array_column($database->query("SELECT word FROM words")->fetch_all(), 0));`,
};

let browser: Browser;
let orvel: Orvel;
beforeAll(async () => {
  browser = await launchBrowser();
  orvel = await Orvel.start();
  await orvel.nextWindow();
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

const startSite = (id: string) => askOrvel(orvel, `mutation { startSite(id: "${id}") { id } }`);

async function open(id: string, query = ""): Promise<string> {
  return await (await fetch(`http://localhost:${(await findSite(orvel, id)).httpPort}/${query}`)).text();
}

test("what is deleted can be brought back with its newest content", async () => {
  const [halted, running, kept] = [
    await createSite(orvel, "halted", pages),
    await createSite(orvel, "running", pages),
    await createSite(orvel, "kept", pages),
  ];
  const ids = [halted.id, running.id, kept.id];
  for (const id of ids) {
    await startSite(id);
    expect(await open(id, "?word=bread")).toBe("bread");
  }
  // People keep other things beside WordPress too.
  await (await reachDatabase(orvel, halted)).query("CREATE DATABASE bakery; CREATE TABLE bakery.breads SELECT 'Rye'");
  // The application makes no dumps when it quits.
  orvel.process.kill("SIGTERM");
  await orvel.ended();
  orvel = await Orvel.start({ home: orvel.home });
  const mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  await startSite(running.id);
  await open(running.id, "?word=cheese");

  await mainWindow.evaluate(() => {
    window.desktopShell.send("deleteSites", { siteIds: ["halted", "running"], trashFiles: true });
    window.desktopShell.send("deleteSite", { site: { id: "kept" }, trashFiles: false });
  });
  await expect.poll(() => orvel.readRecord("sites")).toEqual({});
  expect(ids.map((id) => existsSync(join(orvel.userDataPath, "run", id)))).toEqual([false, false, false]);
  const findDump = (folder: string, name = "local") => join(folder, "app", "sql", `${name}.sql`);
  const findTrashedDump = (id: string, name?: string) => findDump(join(orvel.home, "data", "Trash", "files", id), name);
  expect(await readFile(findTrashedDump("halted"), "utf8")).toContain("bread");
  expect(await readFile(findTrashedDump("halted", "bakery"), "utf8")).toContain("Rye");
  expect(await readFile(findDump(kept.path), "utf8")).toContain("bread");

  const heir = await createSite(orvel, "heir", pages);
  await startSite(heir.id);
  await (await reachDatabase(orvel, heir)).importFile(findTrashedDump("running"));
  expect(await open(heir.id)).toBe("bread cheese");
});

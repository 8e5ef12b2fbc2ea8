import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type AddedSite, addSite, findSite } from "./support/addSite.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { queryDatabase } from "./support/runInShell.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
let shop: AddedSite;
let folder: string;

const patience = { timeout: 40_000 };

beforeAll(async () => {
  [browser, orvel] = await Promise.all([launchBrowser(), Orvel.start()]);
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  shop = await addSite(orvel, "shop");
  folder = join(orvel.home, "exports");
  mkdirSync(folder);
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

const send = (channel: string, request: object) =>
  mainWindow.evaluate(([name, argument]) => window.desktopShell.send(name, argument), [channel, request] as const);
const sendExport = (name: string) =>
  send("exportSite", { site: { id: shop.id, name: "shop" }, outputPath: join(folder, name), filter: "" });
const listNotifications = async () =>
  (await orvel.acts()).flatMap(({ act, args }) => (act === "notification" ? (args[0] as { title: string }).title : []));

test("a halted site is exported and saved as a Blueprint, and stays halted", async () => {
  // A plugin that is gone has left it behind, and no dump program can read it.
  const statement = `CREATE TABLE gone (a INT); CREATE VIEW old AS SELECT a FROM gone; DROP TABLE gone;
    INSERT INTO wp_options (option_name, option_value) VALUES ('menu', 'http://localhost:${shop.httpPort}/menu');`;
  queryDatabase(shop, statement);
  await askOrvel(orvel, "mutation ($id: ID!) { stopSite(id: $id) { id } }", { id: shop.id });
  // The stop has left one.
  rmSync(join(shop.path, "app", "sql", "local.sql"));
  await sendExport("shop");
  await expect.poll(listNotifications, patience).toContain("Successfully Exported shop");
  const dump = execFileSync("unzip", ["-p", join(folder, "shop.zip"), "app/sql/local.sql"], { encoding: "utf8" });
  expect(dump).toContain("Hello world!");
  expect(dump).toContain("'http://shop.local/menu'");

  await send("blueprintsService:saveBlueprint", { siteId: shop.id, name: "Starter", filter: "" });
  await expect.poll(listNotifications, patience).toContain("Blueprint Saved");
  const themes = expect.arrayContaining([expect.objectContaining({ status: "active" })]) as unknown;
  expect(await orvel.readRecord("blueprintDetails")).toEqual([expect.objectContaining({ name: "Starter", themes })]);
  expect((await findSite(orvel, "shop")).status).toBe("halted");
});

test("an export that the end of the application interrupts leaves the last archive and nothing else", async () => {
  writeFileSync(join(folder, "last.zip"), "The last archive");
  const big = join(shop.path, "app", "big.sql");
  writeFileSync(big, "");
  truncateSync(big, 20 * 1024 ** 3);
  await sendExport("last.zip");
  const findUnfinished = () => readdirSync(folder).find((name) => name.startsWith("."));
  await expect.poll(() => existsSync(join(folder, findUnfinished() ?? "none", "last.zip")), patience).toBe(true);
  orvel.process.kill("SIGKILL");
  await expect.poll(findUnfinished, patience).toBeUndefined();
  expect(readFileSync(join(folder, "last.zip"), "utf8")).toBe("The last archive");
});

import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdir, mkdtemp, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { request } from "undici";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { createSite } from "./support/createSite.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let site: SiteJSON;
let temporaryFolder: string;
let mainWindow: Page;
/** The user's own browser, in which the database opens. */
let page: Page;

beforeAll(async () => {
  const home = await mkdtemp(join(tmpdir(), "orvel-"));
  temporaryFolder = join(home, `it's "my" $HOME`);
  await mkdir(temporaryFolder);
  orvel = await Orvel.start({ home, environment: { TMPDIR: temporaryFolder } });
  await orvel.answerDialogs([
    { act: "openExternal", answer: null },
    { act: "errorBox", answer: null },
  ]);
  browser = await launchBrowser();
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  page = await browser.newPage();
  site = await createSite(orvel, "shop", {});
  await startSite();
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

const startSite = () => askOrvel(orvel, `mutation { startSite(id: "shop") { id } }`);
const stopSite = () => askOrvel(orvel, `mutation { stopSite(id: "shop") { id } }`);

const listActs = async (name: string) => (await orvel.acts()).filter(({ act }) => act === name).map(({ args }) => args);

const requestDatabase = () =>
  mainWindow.evaluate((record) => window.desktopShell.send("adminer:open", record), { id: site.id });

/** Opens the database like the button in the window. Returns the address that the user's browser gets. */
async function openDatabase(): Promise<string> {
  const { length } = await listActs("openExternal");
  await requestDatabase();
  await expect.poll(() => listActs("openExternal")).toHaveLength(length + 1);
  return (await listActs("openExternal")).at(-1)![0] as string;
}

function listServers(): string[] {
  const { stdout } = spawnSync("ps", ["-eo", "args"], { encoding: "utf8" });
  return stdout.split("\n").filter((line) => line.startsWith(orvel.userDataPath) && line.includes(" -S "));
}

const findSessions = () => existsSync(join(orvel.userDataPath, "run", "shop", "adminer"));

async function runSql(sql: string): Promise<void> {
  await page.locator("#menu").getByRole("link", { name: "SQL command" }).click();
  // The editor shows the text in another element, so set the hidden field directly.
  await page.locator("textarea[name=query]").evaluate((area: HTMLTextAreaElement, text) => (area.value = text), sql);
  await page.getByRole("button", { name: "Execute" }).click();
}

test("the database opens signed in, is edited there, and comes and goes as a file", async () => {
  await page.goto(await openDatabase());
  expect(await page.title()).toBe("Database: local - shop – Adminer");
  await runSql("CREATE TABLE pets (id INT PRIMARY KEY, name TEXT CHARSET utf8mb4); INSERT INTO pets VALUES (1, 'cat')");
  await runSql("SELECT * FROM birds");
  expect(await page.locator(".error").textContent()).toContain("Table 'local.birds' doesn't exist");

  await page.locator("a[href$='select=pets']").first().click();
  await page.getByRole("link", { name: "edit", exact: true }).click();
  await page.locator("[name='fields[name]']").fill("🐈 it's");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  expect(await page.locator(".message").textContent()).toContain("Item has been updated.");

  const menu = page.locator("#menu");
  await menu.getByRole("link", { name: "Export" }).click();
  await page.getByLabel("save").check();
  const download = page.waitForEvent("download");
  await page.getByRole("button", { name: "Export" }).click();
  const dump = await readFile(await (await download).path(), "utf8");
  expect(dump).toContain("(1,\t'🐈 it\\'s')");

  const dumpPath = join(temporaryFolder, "dump.sql");
  await writeFile(dumpPath, dump.replaceAll("pets", "copies"));
  await menu.getByRole("link", { name: "Import" }).click();
  await page.locator("input[type=file]").setInputFiles(dumpPath);
  await page.getByRole("button", { name: "Execute" }).click();
  await page.locator("a[href$='select=copies']").first().click();
  expect(await page.locator("#table").textContent()).toContain("🐈 it's");
});

test("only the browser that was opened gets in, and only once by each address", async () => {
  const address = new URL(await openDatabase());
  const { origin, port, search } = address;
  const ask = async (url: string, headers: Record<string, string> = {}) =>
    (await request(url, { headers: { host: `localhost:${port}`, ...headers } })).statusCode;
  const foreign = { host: `shop.example:${port}` };
  expect([await ask(`${origin}/?username=root&db=local`), await ask(address.href, foreign)]).toEqual([403, 403]);

  const { headers } = await request(`http://127.0.0.1:${port}/${search}`);
  expect(headers["set-cookie"]).toMatch(/; path=\/\w{32}\/; HttpOnly; SameSite=Strict$/);
  const cookie = (headers["set-cookie"] as string).replace(/;.*/, "");
  const page = new URL(headers.location as string, origin);
  expect(page.search).toBe("?username=root&db=local");
  expect([await ask(page.href, { cookie }), await ask(page.href, { cookie, ...foreign })]).toEqual([200, 403]);
  // Since version 8.4, PHP shows its first page in place of one that is not there.
  const missing = expect.toBeOneOf([403, 404]) as number;
  expect([await ask(address.href), await ask(page.href), await ask(`${origin}/adminer.php`)]).toEqual([
    403,
    403,
    missing,
  ]);
  expect(listServers().join()).not.toContain("vkqz");
});

test("a query that takes long holds up no other page", async () => {
  await page.goto(await openDatabase());
  await runSql("SELECT SLEEP(600)");
  const otherPage = await browser.newPage();
  await otherPage.goto(await openDatabase());
  await otherPage.goto(`${otherPage.url()}&processlist=`);
  expect(await otherPage.locator("#content").textContent()).toContain("SLEEP(600)");
});

test("server and sessions go with the site or the application, and the next start lets the same browser in", async () => {
  const { pathname, search } = new URL(page.url());
  expect(findSessions()).toBe(true);
  await stopSite();
  expect([listServers(), findSessions()]).toEqual([[], false]);

  await requestDatabase();
  await expect
    .poll(() => listActs("errorBox"))
    .toEqual([["Uh-oh! Unable to open the database.", expect.stringContaining("Site is not running.")]]);
  expect([listServers(), findSessions()]).toEqual([[], false]);

  // Anybody could prepare a folder in the temporary one, with links to what is to be deleted.
  const foreignFolder = join(temporaryFolder, "orvel-adminer-shop-7");
  await mkdir(foreignFolder);
  await startSite();
  const { length } = await listActs("openExternal");
  await Promise.all([requestDatabase(), requestDatabase()]);
  await expect.poll(() => listActs("openExternal")).toHaveLength(length + 2);
  const [first, second] = (await listActs("openExternal")).slice(-2).map(([address]) => new URL(address as string));
  expect(second!.origin).toBe(first!.origin);
  // The new server may have the same port as the old one, and then gets the cookies of the old tab.
  expect((await page.goto(first!.origin + pathname + search))!.status()).toBe(403);
  await page.goto(first!.href);
  expect(await page.locator("#tables").textContent()).toContain("pets");

  orvel.process.kill("SIGTERM");
  await orvel.ended();
  expect([findSessions(), existsSync(foreignFolder)]).toEqual([false, true]);
});

import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import type { TarnwellPushPullSiteArgs } from "../app/shared/types/TarnwellTransfer.ts";
import { addWordPress } from "./standIns/hostedWordPress.ts";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { type AddedSite, addSite, findSite } from "./support/addSite.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { openAt } from "./support/openAt.ts";
import { queryDatabase } from "./support/runInShell.ts";
import { Orvel } from "./support/startOrvel.ts";
import { createSignedInHome, requestTransfer } from "./support/transferSite.ts";

let outside: Outside<"olderHosting">;
let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
let shop: AddedSite;
let fresh: AddedSite;

vi.setConfig({ testTimeout: 120_000 });

beforeAll(async () => {
  outside = await startStandIns("olderHosting");
  outside.olderHosting.readsUntilDone = 0;
  browser = await launchBrowser();
  orvel = await Orvel.start({ home: await createSignedInHome(outside), environment: outside.environment });
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  [shop, fresh] = await Promise.all([
    addSite(orvel, "shop"),
    addSite(orvel, "fresh", { skipWPInstall: true }),
    addWordPress([outside.olderHosting.getPlace("sites/15").publicPath]),
  ]);
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

const describeTransfer = (id: string): TarnwellPushPullSiteArgs => ({
  tarnwellSiteID: "12",
  environment: "production",
  localSite: { id } as SiteJSON,
  includeSql: true,
  fullSync: true,
});
const readTitle = (site: AddedSite, tablePrefix: string) =>
  queryDatabase(site, `SELECT post_title FROM ${tablePrefix}posts WHERE post_name = 'hello-world'`);

test("a site is pushed, changes on the platform, and is pulled again; a pull that fails changes nothing", async () => {
  const { publicPath, databasePath } = outside.olderHosting.getPlace("sites/12");
  const localMenu = join(shop.path, "app", "public", "menu.txt");
  await writeFile(localMenu, "Rye");
  outside.olderHosting.sites.get("sites/12")!.wordpress.db_prefix = "cw_";
  const pushed = await requestTransfer(mainWindow, "pushService:push-to-site", describeTransfer(shop.id));
  expect(pushed.banners).toMatchObject([{ id: "site-pushed" }]);
  expect(await readFile(join(publicPath, "menu.txt"), "utf8")).toBe("Rye");
  const database = await readFile(databasePath, "utf8");
  expect(database).toContain("'cw_user_roles'");
  expect(database.split("\n").filter((line) => /^[A-Z].*`wp_/.test(line))).toEqual([]);

  await writeFile(databasePath, database.replaceAll("Hello world!", "Hello candles!"));
  await writeFile(join(publicPath, "menu.txt"), "Spelt and rye");
  outside.olderHosting.misbehave("GET archives/:migration/archive", "cut", 1);
  const failed = await requestTransfer(mainWindow, "pullService:pull-to-site", describeTransfer(shop.id));
  expect(failed.banners).toMatchObject([
    { id: "pulling-error", message: expect.stringContaining("is as it was before") as string },
  ]);
  expect([await readFile(localMenu, "utf8"), readTitle(shop, "wp_")]).toEqual(["Rye", "Hello world!"]);

  const pulled = await requestTransfer(mainWindow, "pullService:pull-to-site", describeTransfer(shop.id));
  expect(pulled.banners).toMatchObject([{ id: "site-pulled" }]);
  expect(await readFile(localMenu, "utf8")).toBe("Spelt and rye");
  expect(readTitle(shop, "cw_")).toBe("Hello candles!");
  const page = await openAt(shop.httpPort, "http://shop.local/hello-world/");
  expect(page.text).toContain("<title>Hello candles!");
  expect((await readdir(shop.path)).toSorted()).toEqual(["app", "conf", "logs"]);
});

test("a site without WordPress gets all of it", async () => {
  const { banners } = await requestTransfer(mainWindow, "pullService:pull-to-site", {
    ...describeTransfer(fresh.id),
    tarnwellSiteID: "15",
  });
  expect(banners.at(-1)).toMatchObject({ id: "site-pulled" });
  const page = await openAt(fresh.httpPort, "http://fresh.local/hello-world/");
  expect(page.text).toContain("<title>Letter Press");
});

test("after a crash in the middle of a pull, the next start puts the site back", async () => {
  const { publicPath, databasePath } = outside.olderHosting.getPlace("sites/12");
  await writeFile(join(publicPath, "menu.txt"), "Only rolls");
  const database = await readFile(databasePath, "utf8");
  await writeFile(databasePath, database.replaceAll("Hello candles!", "Hello again!"));
  const { home } = orvel;
  requestTransfer(mainWindow, "pullService:pull-to-site", describeTransfer(shop.id)).catch(() => {});
  const menu = join(shop.path, "app", "public", "menu.txt");
  while ((await readFile(menu, "utf8")) !== "Only rolls") await delay(5);
  orvel.process.kill("SIGKILL");
  await orvel.ended();

  orvel = await Orvel.start({ home, environment: outside.environment });
  await askOrvel(orvel, "mutation ($id: ID!) { startSite(id: $id) { id } }", { id: shop.id });
  expect(await readFile(menu, "utf8")).toBe("Spelt and rye");
  const page = await openAt((await findSite(orvel, "shop")).httpPort, "http://shop.local/hello-world/");
  expect(page.text).toContain("<title>Hello candles!");
  expect((await readdir(shop.path)).toSorted()).toEqual(["app", "conf", "logs"]);
});

test("a site that is stopped is pushed too, and stays so", async () => {
  const { id } = shop;
  await askOrvel(orvel, "mutation ($id: ID!) { stopSite(id: $id) { id } }", { id });
  const page = await browser.newPage();
  await page.goto(await orvel.nextWindow());
  const { banners } = await requestTransfer(page, "pushService:push-to-site", describeTransfer(id));
  expect(banners).toMatchObject([{ id: "site-pushed" }]);
  expect((await findSite(orvel, "shop")).status).toBe("halted");
  const { databasePath } = outside.olderHosting.getPlace("sites/12");
  expect(await readFile(databasePath, "utf8")).toContain("Hello candles!");
});

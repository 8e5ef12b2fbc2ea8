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
  // As after a change of the router's mode.
  queryDatabase(
    shop,
    `UPDATE wp_options SET option_value = 'http://localhost:12345' WHERE option_name IN ('home', 'siteurl');
    UPDATE wp_options SET option_value = 'a:1:{i:0;s:28:"http://localhost:12345/bread";}' WHERE option_name = 'sidebars_widgets'`,
  );
  const pushed = await requestTransfer(mainWindow, "pushService:push-to-site", describeTransfer(shop.id));
  expect(pushed.banners).toMatchObject([{ id: "site-pushed" }]);
  expect(await readFile(join(publicPath, "menu.txt"), "utf8")).toBe("Rye");
  const database = await readFile(databasePath, "utf8");
  expect(database).toContain("'cw_user_roles'");
  // The platform only replaces the address that the site has now.
  expect(database).toContain("'home','http://shop.local'");
  expect(database).toContain(String.raw`s:23:\"http://shop.local/bread\"`);
  expect(database).not.toContain("localhost:12345");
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

test.each([
  ["in the middle of a pull", false],
  ["right after a pull", true],
])("after a crash %s, a site has all that it had before, or all that is new", async (_when, isDone) => {
  const menu = join(shop.path, "app", "public", "menu.txt");
  const { home } = orvel;
  const readSite = async () => {
    const sites = JSON.parse(await readFile(join(home, "Orvel", "sites.json"), "utf8")) as Record<string, SiteJSON>;
    return [await readFile(menu, "utf8"), readTitle(shop, "cw_"), sites[shop.id]!.hostConnections ?? null];
  };
  const before = await readSite();
  const { publicPath, databasePath } = outside.olderHosting.getPlace("sites/12");
  await writeFile(join(publicPath, "menu.txt"), "Only rolls");
  const database = await readFile(databasePath, "utf8");
  await writeFile(databasePath, database.replaceAll("Hello candles!", "Hello again!"));
  const connection = { hostId: "tarnwell", remoteSiteId: "12" } as const;
  const request = { ...describeTransfer(shop.id), connection };
  requestTransfer(mainWindow, "pullService:pull-to-site", request).catch(() => {});
  const notes = join(home, "Orvel", "unfinished-changes.json");
  const isUnfinished = async () => /"isDone":\s*false/.test(await readFile(notes, "utf8").catch(() => ""));
  while ((await readFile(menu, "utf8")) !== "Only rolls" || (isDone && (await isUnfinished()))) await delay(5);
  orvel.process.kill("SIGKILL");
  await orvel.ended();

  orvel = await Orvel.start({ home, environment: outside.environment });
  await askOrvel(orvel, "mutation ($id: ID!) { startSite(id: $id) { id } }", { id: shop.id });
  expect(await readSite()).toEqual(isDone ? ["Only rolls", "Hello again!", [connection]] : before);
  const page = await openAt((await findSite(orvel, "shop")).httpPort, "http://shop.local/hello-world/");
  expect(page.text).toContain(`<title>${isDone ? "Hello again!" : "Hello candles!"}`);
  expect((await readdir(shop.path)).toSorted()).toEqual(["app", "conf", "logs"]);
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
});

test("a site that is stopped starts for its push", async () => {
  const { id } = shop;
  await askOrvel(orvel, "mutation ($id: ID!) { stopSite(id: $id) { id } }", { id });
  const { banners } = await requestTransfer(mainWindow, "pushService:push-to-site", describeTransfer(id));
  expect(banners).toMatchObject([{ id: "site-pushed" }]);
  expect((await findSite(orvel, "shop")).status).toBe("running");
  const { databasePath } = outside.olderHosting.getPlace("sites/12");
  expect(await readFile(databasePath, "utf8")).toContain("Hello again!");
});

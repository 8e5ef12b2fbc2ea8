import { appendFile, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { type AddedSite, addSite } from "./support/addSite.ts";
import { launchBrowser } from "./support/browser.ts";
import { openAt } from "./support/openAt.ts";
import { queryDatabase } from "./support/runInShell.ts";
import { Orvel } from "./support/startOrvel.ts";
import { createSignedInHome, describeTransfer, transferSite } from "./support/transferSite.ts";

const installName = "harbourbakery";

let outside: Outside<"hosting" | "identity" | "transferExclusions">;
let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
let shop: AddedSite;

vi.setConfig({ testTimeout: 120_000 });

beforeAll(async () => {
  outside = await startStandIns("hosting", "identity", "transferExclusions");
  // It would take fifteen seconds.
  outside.hosting.misbehave("POST hosting/v1/installs/:id/backups", { status: 503 });
  browser = await launchBrowser();
  orvel = await Orvel.start({ home: await createSignedInHome(outside), environment: outside.environment });
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  shop = await addSite(orvel, "shop");
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

test("a site is pushed, changes on the platform, and is pulled again; a pull that fails changes nothing", async () => {
  const { gateway } = outside.hosting;
  const remotePath = gateway.getPublicPath(installName);
  const publicPath = join(shop.path, "app", "public");
  const request = describeTransfer(shop.id, installName);
  await writeFile(join(publicPath, "menu.txt"), "Rye");
  expect(await transferSite(mainWindow, "push", request)).toMatchObject({
    isDone: true,
    banners: [{ id: "site-pushed" }],
  });
  expect(await readFile(join(remotePath, "menu.txt"), "utf8")).toBe("Rye");
  expect(await readFile(join(remotePath, "wp-config.php"), "utf8")).toContain("'remote'");

  const database = await readFile(gateway.getDatabasePath(installName), "utf8");
  expect(database).toContain("'http://harbourbakery.veltrane.example'");
  // Row by row, the environment would be without its database fifty times as long.
  expect(database.match(/^INSERT INTO `wp_options`/gm)).toHaveLength(1);
  await writeFile(gateway.getDatabasePath(installName), database.replaceAll("Hello world!", "Hello bakers!"));
  await writeFile(join(remotePath, "menu.txt"), "Spelt and rye");
  const readSite = async () => [
    await readFile(join(publicPath, "menu.txt"), "utf8"),
    queryDatabase(shop, "SELECT post_title FROM wp_posts WHERE post_name = 'hello-world'"),
  ];
  // In the download of the database, when the files have been replaced already.
  await gateway.cutConnection(3, 1000);
  expect(await transferSite(mainWindow, "pull", request)).toMatchObject({
    isDone: false,
    banners: [{ id: "pulling-error", message: expect.stringContaining("is as it was before") as string }],
  });
  expect(await readSite()).toEqual(["Rye", "Hello world!"]);

  expect(await transferSite(mainWindow, "pull", request)).toMatchObject({
    isDone: true,
    banners: [{ id: "site-pulled" }],
  });
  expect(await readSite()).toEqual(["Spelt and rye", "Hello bakers!"]);
  expect((await openAt(shop.httpPort, "http://shop.local/hello-world/")).text).toContain("<title>Hello bakers!");
  expect((await readdir(join(remotePath, "_velprivate"))).join()).not.toContain("autoload");
  expect((await readdir(shop.path)).toSorted()).toEqual(["app", "conf", "logs"]);
});

const oldDatabase = "The database there is as it was before. Some files there may be new or deleted already.";

test.each([
  ["files are sent", 1, oldDatabase],
  ["the database is sent", 3, oldDatabase],
  ["the database is replaced", "import", "All that you have pushed is there."],
] as const)("after a crash while %s, the next start tells what the platform has", async (_step, moment, outcome) => {
  const { gateway } = outside.hosting;
  const privateFolder = join(gateway.getPublicPath(installName), "_velprivate");
  for (const name of await readdir(privateFolder)) await rm(join(privateFolder, name));
  await appendFile(gateway.getDatabasePath(installName), "-- Old\n");
  const { home } = orvel;
  const actCount = (await orvel.acts()).length;
  const { promise: hasEnded, resolve } = Promise.withResolvers<void>();
  await gateway.interrupt(moment, async () => {
    orvel.process.kill("SIGKILL");
    await orvel.ended();
    resolve();
  });
  transferSite(mainWindow, "push", describeTransfer(shop.id, installName)).catch(() => {});
  await hasEnded;

  orvel = await Orvel.start({ home, environment: outside.environment });
  await mainWindow.goto(await orvel.nextWindow());
  const listErrors = async () =>
    (await orvel.acts())
      .slice(actCount)
      .filter(({ act }) => act === "errorBox")
      .map(({ args }) => args[1]);
  await expect
    .poll(listErrors, { timeout: 30_000 })
    .toEqual([`The push of "shop" to harbourbakery was cut short. ${outcome}`]);
  const database = await readFile(gateway.getDatabasePath(installName), "utf8");
  expect([database.includes("Hello bakers!"), database.includes("-- Old")]).toEqual([true, outcome === oldDatabase]);
  expect((await readdir(privateFolder)).join()).not.toContain("autoload");
});

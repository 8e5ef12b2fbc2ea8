import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type AddedSite, addSite, findSite } from "./support/addSite.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { importSite } from "./support/importSite.ts";
import { Orvel } from "./support/startOrvel.ts";
import { askLikeWindow, connectStorage, startStorage } from "./support/storage.ts";

const patience = { timeout: 30_000 };

let storage: Awaited<ReturnType<typeof startStorage>>;
let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
let shop: AddedSite;
let account: { provider: "dropbox"; accountId: string };

beforeAll(async () => {
  [browser, storage] = await Promise.all([launchBrowser(), startStorage()]);
  orvel = await Orvel.start({ environment: storage.environment });
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  account = { provider: "dropbox", accountId: await connectStorage(orvel, mainWindow) };
  shop = await addSite(orvel, "shop");
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await storage[Symbol.asyncDispose]();
});

function wpEval(code: string, { path } = shop): string {
  const script = '. ./.envrc && cd public && wp eval "$0"';
  const env = { PATH: process.env.PATH, HOME: orvel.home };
  return execFileSync("bash", ["-c", script, code], { cwd: join(path, "app"), env, encoding: "utf8" }).trim();
}

async function startAgain(): Promise<void> {
  orvel = await Orvel.start({ home: orvel.home, environment: storage.environment });
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
}

const contentPath = (...names: string[]) => join(shop.path, "app", "public", "wp-content", ...names);

/** Gives the site another title, another theme and other uploads. */
function change(title: string): void {
  wpEval(`update_option("blogname", "${title}");`);
  writeFileSync(contentPath("themes", "style.css"), title);
  rmSync(contentPath("uploads"), { recursive: true, force: true });
  mkdirSync(contentPath("uploads"));
  writeFileSync(contentPath("uploads", `${title}.jpg`), title);
}

const readContent = () => [
  wpEval('echo get_option("blogname");'),
  readFileSync(contentPath("themes", "style.css"), "utf8"),
  ...readdirSync(contentPath("uploads")),
];

const listBackups = () => askLikeWindow(mainWindow, "backup:listBackups", { site: shop, ...account });
const restore = (snapshotId: string) =>
  askLikeWindow(mainWindow, "backup:restoreBackup", { site: shop, ...account, snapshotId });

test("a site gets back its database, themes and uploads", async () => {
  change("old");
  wpEval(`global $wpdb; $wpdb->query("CREATE PROCEDURE sale() SELECT 'it''s open; come in'");`);
  wpEval(`global $wpdb; $wpdb->query("CREATE EVENT closing ON SCHEDULE EVERY 1 DAY DO SET @open = 0");`);
  await askLikeWindow(mainWindow, "backup:createBackup", { site: shop, ...account, note: "Before the sale" });
  change("new");
  const [backup] = await listBackups();
  expect(backup).toMatchObject({ siteName: "shop", note: "Before the sale" });
  await restore(backup!.snapshotId);
  expect(readContent()).toEqual(["old", "old", "old.jpg"]);
  expect(wpEval('global $wpdb; echo $wpdb->get_var("CALL sale()");')).toBe("it's open; come in");
  expect(wpEval('global $wpdb; echo $wpdb->get_var("SHOW EVENTS");')).toBe("local");
  expect((await findSite(orvel, "shop")).status).toBe("running");
});

test("after a restore, people's own shells still find the site's servers", async () => {
  const path = join(shop.path, "app", ".envrc");
  const own = readFileSync(path, "utf8");
  // As in a backup of the site that this one was made from.
  writeFileSync(path, own.replaceAll(shop.id, "another"));
  await askLikeWindow(mainWindow, "backup:createBackup", { site: shop, ...account, note: "" });
  const [backup] = await listBackups();
  await restore(backup!.snapshotId);
  expect(readFileSync(path, "utf8")).toBe(own);
});

test("a backup that was downloaded becomes a site with the same database", async () => {
  change("new");
  // The site's last stop has left it.
  const olderDump = join(shop.path, "app", "sql", "local.sql");
  execFileSync("bash", ["-c", '. ./.envrc && mysqldump local > "$0"', olderDump], { cwd: join(shop.path, "app") });
  change("old");
  await askLikeWindow(mainWindow, "backup:createBackup", { site: shop, ...account, note: "" });
  const [backup] = await listBackups();
  await orvel.answerDialogs([{ act: "openPath", answer: null }]);
  await askLikeWindow(mainWindow, "backup:downloadZip", { site: shop, ...account, snapshotId: backup!.snapshotId });
  const downloads = (await orvel.acts()).findLast(({ act }) => act === "openPath")!.args[0] as string;
  const [archive] = readdirSync(downloads);
  const second = await importSite(orvel, mainWindow, join(downloads, archive!), "second");
  expect(wpEval('echo get_option("blogname");', second)).toBe("old");
});

test("a restore that the end of the application interrupts leaves the site as it was", async () => {
  change("new");
  const [backup] = await listBackups();
  restore(backup!.snapshotId).catch(() => {});
  // By then, the files are the restored ones, and the database is about to be.
  while (
    await readFile(contentPath("themes", "style.css"), "utf8").then(
      (text) => text !== "old",
      () => true,
    )
  )
    await delay(1);
  orvel.process.kill("SIGKILL");
  await orvel.ended();

  await startAgain();
  await askOrvel(orvel, `mutation { startSite(id: "${shop.id}") { id } }`);
  await expect.poll(async () => (await findSite(orvel, "shop")).status, patience).toBe("running");
  expect(readContent()).toEqual(["new", "new", "new.jpg"]);
  await restore(backup!.snapshotId);
  expect(readContent()).toEqual(["old", "old", "old.jpg"]);
});

test("the end of the application leaves no passwords beside the files that it backs up", async () => {
  const recordPath = join(shop.path, "orvel-site.json");
  askLikeWindow(mainWindow, "backup:createBackup", { site: shop, ...account, note: "" }).catch(() => {});
  await expect.poll(() => existsSync(recordPath), { ...patience, interval: 5 }).toBe(true);
  orvel.process.kill("SIGKILL");
  await orvel.ended();

  await startAgain();
  await expect.poll(() => existsSync(recordPath), patience).toBe(false);
});

import { readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { type AddedSite, addSite, findSite } from "./support/addSite.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { reachDatabase } from "./support/reachDatabase.ts";
import { Orvel } from "./support/startOrvel.ts";
import { askLikeWindow } from "./support/storage.ts";

let browser: Browser;
let outside: Outside<"dropbox" | "googleDrive">;
let orvel: Orvel;
let page: Page;
let shop: AddedSite;

const button = (name: string) => page.getByRole("button", { name, exact: true });
const listActs = async (name: string) =>
  (await orvel.acts()).filter(({ act }) => act === name).map(({ args }) => String(args[0]));

async function chooseForBackup(description: string, action: string): Promise<void> {
  const row = page.getByRole("row").filter({ hasText: description });
  await row.getByRole("button", { name: "Backup options" }).click();
  await page.getByRole("menuitem", { name: action }).click();
}

beforeAll(async () => {
  [browser, outside] = await Promise.all([launchBrowser(), startStandIns("dropbox", "googleDrive")]);
  for (const { signIn } of [outside.dropbox, outside.googleDrive]) signIn.decision = "allow";
  orvel = await Orvel.start({ environment: outside.environment });
  await answerConsent(orvel);
  await orvel.answerDialogs(["openExternal", "openPath"].map((act) => ({ act, answer: null })));
  shop = await addSite(orvel, "shop");
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(await orvel.nextWindow());
  await page.getByRole("link", { name: "shop" }).click();
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

test("a site goes back to what it was when it was backed up", { timeout: 120_000 }, async () => {
  const { [shop.id]: record } = (await orvel.readRecord("sites")) as Record<string, SiteJSON>;
  const { query } = await reachDatabase(orvel, record!);
  const siteFolder = shop.path.replace("~", orvel.home);
  const pagePath = join(siteFolder, "app", "public", "index.php");
  const readSite = async () => [
    await readFile(pagePath, "utf8"),
    await query("SELECT option_value FROM wp_options WHERE option_name = 'blogname'"),
  ];
  const before = await readSite();

  await page.getByRole("link", { name: "Backups" }).click();
  await button("Connect").first().click();
  await expect.poll(() => listActs("openExternal")).toHaveLength(1);
  await fetch((await listActs("openExternal"))[0]!);
  await page.getByText("You don't have any backups").waitFor();

  await button("Create backup").press("Enter");
  await page.keyboard.type("Before the sale");
  await button("Edit files to ignore").click();
  await expect.poll(() => listActs("openPath")).toEqual([join(siteFolder, ".orvelbackupaddonignore.txt")]);
  await button("Back up site").click();
  await page.getByText("Backup created for: shop").waitFor();
  await page.getByRole("row").filter({ hasText: "Before the sale" }).waitFor();

  await writeFile(pagePath, "broken");
  await query("UPDATE wp_options SET option_value = 'broken' WHERE option_name = 'blogname'");
  await chooseForBackup("Before the sale", "Restore");
  await button("Restore backup").click();
  await page.getByText("Backup restored: shop").waitFor();
  expect(await readSite()).toEqual(before);
});

test("a backup gets another description", async () => {
  await chooseForBackup("Before the sale", "Edit description");
  await page.keyboard.press("ControlOrMeta+A");
  await page.keyboard.type("x".repeat(300));
  await button("Update").click();
  await page.getByText("Description successfully updated").waitFor();
  expect(await page.getByRole("row").nth(1).textContent()).toMatch(/[^x]x{255}$/);
});

test("a backup is found among all, downloaded, and becomes a site beside the first", { timeout: 120_000 }, async () => {
  await page.getByRole("link", { name: "Connect" }).click();
  await page.getByLabel("Search backups").fill("XXX");
  await chooseForBackup("shop.local", "Download zip");
  await page.getByText("Snapshot downloaded to Downloads folder").waitFor();
  const [downloads] = (await listActs("openPath")).slice(-1);
  expect(await readdir(downloads!)).toEqual([expect.stringMatching(/^shop-backup-[0-9a-f]+\.zip$/)]);

  await chooseForBackup("shop.local", "Create site from backup");
  await page.getByLabel("Orvel site name").fill("Second shop");
  await button("Continue").click();
  for (const heading of ["Choose your environment", "Create site from backup"]) {
    await page.getByRole("heading", { name: heading }).waitFor();
    await button("Go back").click();
  }
  await page.getByLabel("Search backups").waitFor();

  await page.getByRole("link", { name: "Add Orvel site" }).click();
  await page.getByRole("radio", { name: "Create from backup" }).click();
  await button("Continue").click();
  await page.getByRole("radio", { name: /^shop, / }).focus();
  await page.keyboard.press("Space");
  await page.keyboard.press("Enter");
  await page.getByLabel("Orvel site name").fill("Second shop");
  await button("Continue").click();
  await button("Import site").click();
  await page.getByText("Site imported successfully!").waitFor();

  const { httpPort, path } = await findSite(orvel, "Second shop");
  const homePage = await fetch(`http://localhost:${httpPort}`);
  expect(await homePage.text()).toContain("<title>shop</title>");
  expect(await readdir(path.replace("~", orvel.home))).not.toContain("orvel-site.json");
  await page.getByRole("link", { name: "shop", exact: true }).click();
  await page.getByRole("link", { name: "Backups" }).click();
});

test("who has set a password of their own needs it to delete a backup elsewhere", { timeout: 120_000 }, async () => {
  const password = page.getByLabel("Password", { exact: true });
  const confirmation = page.getByLabel("Confirm password");
  await button("More options").click();
  await page.getByRole("menuitem", { name: "Set a custom backup password" }).click();
  for (const field of [password, confirmation]) await field.fill(" ");
  await page.keyboard.press("Enter");
  await page.getByText("Please enter a password").waitFor();
  await password.fill("bread");
  await confirmation.fill("butter");
  await page.keyboard.press("Enter");
  await page.getByText("Passwords do not match").waitFor();
  await confirmation.fill("bread");
  await page.keyboard.press("Enter");
  await page.getByText("Custom password updated").waitFor();
  // Another computer doesn't know it.
  await rm(join(orvel.userDataPath, "backup-restic-passwords.json"));

  for (const answer of ["Escape", "Enter"]) {
    await chooseForBackup("xxx", "Delete");
    await button("Delete backup").click();
    await page.getByRole("dialog", { name: "Enter custom backup password" }).waitFor();
    await page.keyboard.type("bread");
    await page.keyboard.press(answer);
  }
  await page.getByText("Backup successfully deleted").waitFor();
  await page.getByText("You don't have any backups").waitFor();
  expect(await page.getByText("Failed to delete backup").count()).toBe(0);
});

test("a sign-in that ends while all backups are listed hides none", async () => {
  await button("Create backup").click();
  await button("Back up site").click();
  await page.getByText("No description").waitFor();
  await page.getByRole("link", { name: "Connect" }).click();
  const row = page.getByRole("row").filter({ hasText: "shop.local" });
  await row.waitFor();

  const list = await row.elementHandle();
  const { length } = await listActs("openExternal");
  const signIn = askLikeWindow(page, "dropbox:authenticate");
  await expect.poll(() => listActs("openExternal")).toHaveLength(length + 1);
  await fetch((await listActs("openExternal"))[length]!);
  await signIn;
  await list!.waitForElementState("hidden");
  await row.waitFor();
});

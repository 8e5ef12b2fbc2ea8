import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { type AddedSite, addSite } from "./support/addSite.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { answerSignIn } from "./support/answerSignIn.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let outside: Outside<"hosting" | "identity" | "transferExclusions">;
let browser: Browser;
let orvel: Orvel;
let page: Page;
let shop: AddedSite;

beforeAll(async () => {
  outside = await startStandIns("hosting", "identity", "transferExclusions");
  // They would take fifteen seconds each.
  outside.hosting.misbehave("POST hosting/v1/installs/:id/backups", { status: 503 }, 10);
  outside.hosting.readsUntilActive = 0;
  browser = await launchBrowser();
  orvel = await Orvel.start({ environment: outside.environment });
  await answerConsent(orvel);
  // The test's own browser opens the page for the sign-in.
  await orvel.answerDialogs([{ act: "openExternal", answer: true }]);
  shop = await addSite(orvel, "shop");
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(await orvel.nextWindow());
  await page.locator(`[data-site-id="${shop.id}"]`).click();
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

const drawer = () => page.getByRole("dialog", { name: "Orvel Connect Drawer" });
const pushButton = () => page.getByRole("button", { name: "Push changes" });
const pullButton = () => page.getByRole("button", { name: "Pull from remote" });
const start = (name: string) => drawer().getByRole("button", { name, exact: true }).click();
const focused = () => page.evaluate(() => document.activeElement?.getAttribute("aria-label"));

async function choose(field: string | RegExp, option: string | RegExp): Promise<void> {
  await drawer().getByRole("combobox", { name: field }).click();
  await page.getByRole("option", { name: option }).click();
  await page.getByRole("option").first().waitFor({ state: "detached" });
}

const readHistory = async () =>
  ((await orvel.readRecord(`connect-events-${shop.id}`).catch(() => [])) as object[]).length;

test("whoever is not signed in can do so in the drawer, and then goes on there", async () => {
  await page.getByRole("link", { name: "Database" }).click();
  await pushButton().click();
  await drawer().getByRole("heading", { name: "Sign in to your account to push" }).waitFor();
  expect(await page.evaluate(() => location.hash)).toBe(`#/main/site-info/${shop.id}/database/push-connectdrawer`);
  await drawer().getByRole("button", { name: "Sign in to Veltrane." }).click();
  const findPage = async () => (await orvel.acts()).find(({ act }) => act === "openExternal")?.args[0];
  await expect.poll(findPage).toBeTruthy();
  await answerSignIn(browser, String(await findPage()), "Allow");
  await drawer().getByRole("button", { name: "Manage connected accounts" }).click();
  await page.getByRole("link", { name: "Close Preferences" }).click();
  await drawer().getByRole("combobox", { name: "Connected account" }).waitFor();
  await drawer().getByRole("button", { name: "Close Connect Drawer" }).click();
  expect(await page.evaluate(() => location.hash)).toBe(`#/main/site-info/${shop.id}/database`);
});

test("the keyboard reaches everything, and the focus returns to where it was", async () => {
  await pushButton().press("Enter");
  await expect.poll(focused).toBe("Close Connect Drawer");
  await page.keyboard.press("Shift+Tab");
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Push");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Tab");
  expect(await focused()).toBe("Push to an existing site");
  await page.keyboard.press("ArrowLeft");
  await drawer().getByLabel("New site name").waitFor();
  await page.keyboard.press("ArrowLeft");
  await choose(/Veltrane.site/, "Oven School");
  await page.keyboard.press("Escape");
  await expect.poll(focused).toBe("Push changes");

  // Only the close button takes the choices back.
  await pullButton().click();
  const remoteSite = drawer().getByRole("combobox", { name: /Veltrane.site/ });
  expect(await remoteSite.textContent()).toBe("Oven School");
  await start("Close Connect Drawer");
  await pushButton().click();
  expect(await remoteSite.textContent()).toBe("Select a site on Veltrane...");
  await start("Close Connect Drawer");
});

test("what is missing is said, and what gets lost", async () => {
  await pullButton().click();
  await drawer().getByRole("checkbox", { name: "Files" }).uncheck();
  expect(await drawer().getByRole("radio", { name: "All files" }).isDisabled()).toBe(true);
  await start("Pull");
  const alerts = () => drawer().getByRole("alert").allTextContents();
  expect(await alerts()).toEqual([
    expect.stringContaining("Please select something to include in the pull"),
    expect.stringContaining("Please select a site to pull"),
  ]);
  await choose("Connected account", "Old Mill");
  await choose(/Veltrane.site/, "Old Mill");
  expect(await alerts()).toHaveLength(1);
  await drawer().getByRole("checkbox", { name: "Database" }).check();
  expect(await alerts()).toEqual([]);
  await drawer().getByText("This replaces the database of shop on this computer.").waitFor();

  // Another account's sites are not those of this one.
  await choose("Connected account", "paperlantern");
  expect(
    await drawer()
      .getByRole("combobox", { name: /Veltrane.site/ })
      .textContent(),
  ).toContain("Select a site");
  await start("Close Connect Drawer");
});

test("a site is pushed and pulled again; only what has worked is in the history", async () => {
  const { gateway } = outside.hosting;
  const publicPath = join(shop.path, "app", "public");
  await writeFile(join(publicPath, "menu.txt"), "Rye");
  // The push waits until the site runs again.
  await page.getByRole("button", { name: "Stop site" }).click();
  await page.getByRole("button", { name: "Start site" }).waitFor();
  await pushButton().click();
  await choose("Connected account", "Harbour Bakery");
  await choose(/Veltrane.site/, "Harbour Bakery");
  await choose("Environment type", "Staging (harbourbakestg)");
  await drawer().getByRole("checkbox", { name: "Database" }).check();
  await drawer().getByText("This replaces the files and database of Harbour Bakery, Staging.").waitFor();
  await start("Push");
  await page.getByText("Push complete!").waitFor();
  expect(await readFile(join(gateway.getPublicPath("harbourbakestg"), "menu.txt"), "utf8")).toBe("Rye");
  await page
    .getByRole("main")
    .getByText(/Harbour Bakery \d+ sec/)
    .waitFor();
  // After a restart too, the next push takes the same.
  await page.reload();
  await pushButton().click();
  await drawer().getByText("This replaces the files and database of Harbour Bakery, Staging.").waitFor();
  await page.keyboard.press("Escape");

  await writeFile(join(gateway.getPublicPath("harbourbakestg"), "menu.txt"), "Spelt");
  await gateway.cutConnection(1);
  await pullButton().click();
  expect(await drawer().getByRole("combobox", { name: "Environment type" }).textContent()).toContain("Staging");
  await drawer().getByText("This replaces the files and database of shop on this computer.").waitFor();
  await start("Pull");
  await page.getByText("We ran into an issue when pulling from Veltrane").waitFor();
  expect(await readHistory()).toBe(1);
  await pullButton().click();
  // The page's own buttons lie below. There, the second half would open the drawer again.
  await drawer().getByRole("button", { name: "Pull", exact: true }).dblclick();
  await page.getByText("Pull complete!").waitFor();
  expect(await page.evaluate(() => location.hash)).not.toContain("drawer");
  expect(await readFile(join(publicPath, "menu.txt"), "utf8")).toBe("Spelt");
  await expect.poll(readHistory).toBe(2);
});

test("the next push goes to the same place, and takes the database to no other one by itself", async () => {
  // The database was ticked for a pull. That is no reason to push it back.
  await pullButton().click();
  await drawer().getByRole("checkbox", { name: "Database" }).uncheck();
  await drawer().getByRole("checkbox", { name: "Database" }).check();
  await page.keyboard.press("Escape");
  await pushButton().click();
  await drawer().getByText("This replaces the files of Harbour Bakery, Staging.").waitFor();
  // After a restart too, only the site itself remembers it.
  await page.reload();
  const remoteSite = drawer().getByRole("combobox", { name: /Veltrane.site/ });
  await drawer().getByText("This replaces the files of Harbour Bakery, Staging.").waitFor();
  await choose("Environment type", "Production (harbourbakery)");
  await drawer().getByText("This replaces the files of Harbour Bakery, Production.").waitFor();
  await drawer().getByRole("checkbox", { name: "Database" }).check();
  await choose(/Veltrane.site/, "Oven School");
  await drawer().getByText("This replaces the files of Oven School, Production.").waitFor();

  // The way round the drawer leads over the tab that is chosen already.
  await drawer().getByRole("tab", { name: "Push to an existing site" }).focus();
  expect(await remoteSite.textContent()).toBe("Oven School");
  await start("Close Connect Drawer");
});

test("a new site is created for a push", async () => {
  await pushButton().click();
  await drawer().getByRole("tab", { name: "Push to a new site" }).click();
  await drawer().getByLabel("New site name").fill("Rye Club");
  await drawer().getByText("Site name in use on Veltrane").waitFor();
  await drawer().getByLabel("New site name").fill("Jam & Rye");
  await drawer().getByLabel("Environment name").fill("1jam");
  await start("Create and push");
  await expect.poll(() => outside.hosting.listRequests("DELETE hosting/v1/sites/:id")).toHaveLength(1);
  await drawer().getByText("Environment name must start with a letter").waitFor();
  // The field has said it already.
  await expect.poll(() => page.getByText("The new site could not be created").count()).toBe(0);
  await drawer().getByLabel("Environment name").fill("jamrye");
  await start("Create and push");
  await page.getByText("Push complete!").waitFor({ timeout: 45_000 });
  expect(await readFile(join(outside.hosting.gateway.getPublicPath("jamrye"), "menu.txt"), "utf8")).toBe("Spelt");
  await expect.poll(readHistory).toBe(3);

  // From now on, it is the one that the site belongs to.
  await pushButton().click();
  await drawer().getByText("Jam & Rye, Production").waitFor();
  await start("Close Connect Drawer");
});

test("a push that waits for a site gives up when the site doesn't start", async () => {
  await page.getByRole("button", { name: "Stop site" }).click();
  await page.getByRole("button", { name: "Start site" }).waitFor();
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  // No folder for the logs can be made. If the whole site was gone, the page would tell of that too.
  await rm(join(shop.path, "logs"), { recursive: true });
  await writeFile(join(shop.path, "logs"), "");
  await pushButton().click();
  await drawer().getByText("Jam & Rye, Production").waitFor();
  await start("Push");
  await drawer().waitFor({ state: "detached" });
  // The main process is the one that waits.
  await page.reload();
  await page.getByText("did not start. Nothing has been transferred.").waitFor();
  expect(await readHistory()).toBe(3);
});

import { existsSync } from "node:fs";
import { copyFile, readdir, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { addSite, type AddedSite } from "./support/addSite.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let page: Page;
let site: AddedSite;

beforeAll(async () => {
  [browser, orvel] = await Promise.all([launchBrowser(), Orvel.start()]);
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  page = await browser.newPage({ viewport: { width: 1000, height: 650 } });
  await page.goto(address);
  site = await addSite(orvel, "Shop: old/new", { path: join(orvel.home, "Sites", "shop"), domain: "shop.local" });
  // The menu of a site that is not ready allows little.
  await page.getByText("1 site running").waitFor();
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

const button = (name: string) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByRole("textbox", { name, exact: true });
const card = (name: string) => page.getByRole("article").filter({ hasText: name });
const route = () => page.evaluate(() => location.hash.slice(1));
const goTo = (path: string) => page.evaluate((hash) => (location.hash = hash), path);
const listActs = async (act: string) => (await orvel.acts()).filter((each) => each.act === act).map(({ args }) => args);
const listArchives = async () => (await readdir(join(orvel.userDataPath, "blueprints"))).toSorted();

async function choose(item: string): Promise<void> {
  await page.getByRole("complementary").getByRole("link", { name: site.name }).click({ button: "right" });
  await page.getByRole("menuitem", { name: item, exact: true }).click();
}

test("a site is exported from its menu, and the notification shows the file", async () => {
  const archive = join(orvel.home, "shop.zip");
  await orvel.answerDialogs([
    { act: "saveDialog", answer: { canceled: false, filePath: archive } },
    { act: "notification", match: "Successfully Exported", answer: true },
    { act: "showItemInFolder", answer: null },
  ]);
  await choose("Export");
  await expect.poll(() => field("File exclusion filter").inputValue()).toBe("*.zip, *.tar.gz, *.bz2, *.tgz");
  await button("Export site").click();
  await expect.poll(() => listActs("showItemInFolder"), { timeout: 40_000 }).toEqual([[archive]]);
  expect(existsSync(archive)).toBe(true);
  expect(await route()).toBe(`/main/site-info/${site.id}`);
  // The site's name has characters that no file can have.
  const [[options]] = (await listActs("saveDialog")) as [[{ defaultPath: string }]];
  expect(options.defaultPath).toBe(join(orvel.home, "Desktop", "Shop- old-new"));
});

test("what is typed for one export is gone for the next, and nothing happens without a file", async () => {
  await orvel.answerDialogs([{ act: "saveDialog", answer: { canceled: true } }]);
  await choose("Export");
  await field("File exclusion filter").fill("*.log");
  const before = (await listActs("saveDialog")).length;
  await button("Export site").click();
  await expect.poll(async () => (await listActs("saveDialog")).length).toBe(before + 1);
  expect(await route()).toBe(`/main/export-site/${site.id}`);
  await button("Cancel").click();
  await choose("Export");
  await expect.poll(() => field("File exclusion filter").inputValue()).toContain("*.tgz");
});

test("a site is saved as a Blueprint, which is listed, renamed and deleted", async () => {
  await choose("Save as Blueprint");
  const dialog = page.getByRole("dialog", { name: "Save Blueprint" });
  expect(await field("Name your new Blueprint").inputValue()).toBe(site.name);
  const ids = dialog.getByRole("textbox").evaluateAll((fields) => fields.map(({ id }) => id));
  expect(await ids).toEqual(["blueprintName", "fileExclusionFilter"]);
  await page.keyboard.type("Starter");
  await page.keyboard.press("Enter");
  await dialog.waitFor({ state: "detached" });
  await button("Go to Blueprints").click({ timeout: 40_000 });
  await card("Starter").getByRole("button", { name: "Show details" }).click();
  await page.getByRole("dialog", { name: "Starter blueprint details" }).getByText("Enabled theme").waitFor();
  await page.keyboard.press("Escape");

  // Somebody puts another one into the folder.
  const folder = join(orvel.userDataPath, "blueprints");
  await copyFile(join(folder, "Starter.zip"), join(folder, "angel.zip"));
  await copyFile(join(folder, "Starter.zip"), join(folder, "Zebra.zip"));
  await goTo("/main");
  await goTo("/main/blueprints");
  await card("Zebra").waitFor();
  expect(await page.getByRole("article").locator("p:first-child").allTextContents()).toEqual([
    "angel",
    "Starter",
    "Zebra",
  ]);
  expect(await card("Zebra").getByRole("button", { name: "Show details" }).isDisabled()).toBe(true);

  await button("Actions for Zebra").press("Enter");
  await page.keyboard.press("Enter");
  await page.getByRole("dialog", { name: "Rename Zebra" }).waitFor();
  await page.keyboard.type(" Horse ");
  await page.keyboard.press("Enter");
  await page.getByText("Blueprint renamed!").waitFor();
  await card("Horse").waitFor();

  await button("Actions for angel").click();
  await page.getByRole("menuitem", { name: "Delete" }).click();
  await button("Yes, Delete Blueprint").click();
  await page.getByText("Blueprint deleted!").waitFor();
  await card("angel").waitFor({ state: "detached" });
  expect(await listArchives()).toEqual(["Horse.zip", "Starter.zip"]);

  await goTo("/main/site-info/" + site.id);
  await goTo("/main/blueprints");
  await card("Horse").waitFor();
  expect(await page.getByText("Blueprint deleted!").count()).toBe(0);
});

test("the user learns when the Blueprints can't be read", async () => {
  const folder = join(orvel.userDataPath, "blueprints");
  await rename(folder, `${folder}-away`);
  await copyFile(join(orvel.home, "hosts"), folder);
  await goTo("/main");
  await goTo("/main/blueprints");
  const message = page.getByText("Couldn't get Blueprints. See the Orvel log for more details.");
  await expect.poll(() => message.count()).toBe(1);
  await rename(folder, `${folder}-file`);
  await rename(`${folder}-away`, folder);
});

/** Runs in the page. Keeps requests for imports, until an event sends the first one on with other members. */
function holdImports(): void {
  const { desktopShell } = window;
  const send = desktopShell.send.bind(desktopShell);
  const held: object[] = [];
  desktopShell.send = (channel, ...args) => {
    if (channel !== "importSite") return send(channel, ...args);
    held.push(args[0] as object);
    document.body.dataset.imports = JSON.stringify(held);
  };
  document.body.addEventListener("release", (event) => {
    desktopShell.send = send;
    send("importSite", { ...held[0], ...(event as CustomEvent<object>).detail });
  });
}

test("a new site is made from a Blueprint by keyboard, and only once", async () => {
  await goTo("/main/create-site/from-blueprint");
  const options = page.getByRole("radio");
  await expect.poll(() => options.first().evaluate((option) => option === document.activeElement)).toBe(true);
  expect(await button("Continue").isDisabled()).toBe(true);
  await card("Starter").getByRole("button", { name: "Show details" }).click();
  await page.getByRole("dialog", { name: "Starter blueprint details" }).waitFor();
  await page.keyboard.press("Escape");
  expect(await page.getByRole("radio", { checked: true }).count()).toBe(0);
  await page.getByText("The code of a Blueprint runs with your rights").waitFor();

  await options.first().press("ArrowDown");
  await page.keyboard.press("Enter");
  await field("Orvel site name").waitFor();
  await page.keyboard.type("Second Shop");
  await page.evaluate(holdImports);
  const create = button("Create site from Blueprint");
  const isBusy = () => create.getAttribute("aria-disabled");
  await create.click();
  await expect.poll(isBusy).toBe("true");
  await create.click({ force: true });
  const readImports = async () =>
    JSON.parse((await page.locator("body").getAttribute("data-imports")) ?? "[]") as object[];
  await expect.poll(readImports).toHaveLength(1);
  expect((await readImports())[0]).toMatchObject({
    importData: { type: "orvel-blueprint", oldSite: { name: site.name } },
    zip: join(orvel.userDataPath, "blueprints", "Starter.zip"),
    siteName: "Second Shop",
    siteDomain: "second-shop.local",
    sitePath: "~/Orvel Sites/second-shop",
    blueprint: "Starter",
  });

  // Another site may have taken the folder since it was checked.
  const release = (detail: object) => document.body.dispatchEvent(new CustomEvent("release", { detail }));
  await page.evaluate(release, { sitePath: site.path });
  await expect.poll(isBusy).toBe(null);
  expect(await readImports()).toHaveLength(1);
  await create.click();
  await page.getByRole("heading", { name: "Second Shop" }).waitFor();
  await button("Stop site").waitFor({ timeout: 40_000 });
});

test("a Blueprint that says nothing about its site is refused with a reason", async () => {
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  await writeFile(join(orvel.userDataPath, "blueprints", "A damaged one.zip"), "PK");
  await goTo("/main/create-site/from-blueprint");
  await page.getByRole("radio").first().press("Space");
  await button("Continue").click();
  await field("Orvel site name").fill("Third Shop");
  await button("Create site from Blueprint").click();
  await expect
    .poll(async () => (await listActs("errorBox")).at(-1))
    .toEqual(["Uh-oh! Unable to create site from Blueprint", expect.stringMatching(/^Error: \w/)]);
  expect(await button("Create site from Blueprint").isEnabled()).toBe(true);
});

import { existsSync } from "node:fs";
import type { Browser, Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { createSite } from "./support/createSite.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let page: Page;
const sites: Record<string, SiteJSON> = {};

beforeAll(async () => {
  [browser, orvel] = await Promise.all([launchBrowser(), Orvel.start()]);
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  for (const id of ["bakery", "dental", "harbour", "lantern"]) sites[id] = await createSite(orvel, id, {});
  await askOrvel(orvel, `mutation { createSiteGroup(name: "Archive", siteIds: ["lantern"]) { id } }`);
  await askOrvel(orvel, `mutation { createSiteGroup(name: "Clients") { id } }`);
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(address);
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

const row = (name: string) => page.getByRole("complementary").getByRole("link", { name });
const header = (name: string) =>
  page.getByRole("complementary").getByText(name, { exact: true }).filter({ visible: true });
const choose = (name: string) => page.getByRole("menuitem", { name, exact: true }).click();
const button = (name: string) => page.getByRole("button", { name, exact: true });

interface Answer {
  siteGroups: { name: string; siteIds: string[]; index: number }[];
  sites: { id: string; name: string; status: string }[];
}
const ask = () => askOrvel<Answer>(orvel, "{ siteGroups { name siteIds index } sites { id name status } }");

/** Returns the groups as the sidebar lists them, such as "Clients: bakery, dental". */
async function listGroups(): Promise<string[]> {
  const { siteGroups } = await ask();
  const groups = siteGroups.toSorted((one, other) => other.index - one.index);
  return groups.map(({ name, siteIds }) => `${name}: ${siteIds.toSorted().join(", ")}`);
}

async function drag(source: Locator, target: Locator): Promise<void> {
  await source.hover();
  await page.mouse.down();
  // The list changes when the drag starts, so the target has its final place only afterwards.
  await page.mouse.move(400, 400, { steps: 3 });
  await expect.poll(() => source.evaluate((element) => getComputedStyle(element).animationName)).toBe("none");
  await target.hover();
  await target.hover({ position: { x: 3, y: 3 } });
  expect(await page.locator("#root.drag").count()).toBe(0);
  await page.mouse.up();
}

test("selected sites are dragged to another group together, and groups to another place", async () => {
  await row("bakery").click();
  await row("dental").click({ modifiers: ["Control"] });
  await drag(row("dental"), header("Clients"));
  await expect.poll(listGroups).toEqual(["Clients: bakery, dental", "Archive: lantern", "Sites: harbour"]);
  await drag(row("harbour"), header("Archive"));
  await expect.poll(listGroups).toEqual(["Clients: bakery, dental", "Archive: harbour, lantern", "Sites: "]);
  await drag(header("Sites"), header("Clients"));
  await expect.poll(listGroups).toEqual(["Sites: ", "Clients: bakery, dental", "Archive: harbour, lantern"]);
});

test("the keyboard moves a site to a group through its menu", async () => {
  await row("harbour").click();
  await row("harbour").press("Shift+F10");
  await page.keyboard.type("m");
  for (const key of ["Enter", "ArrowDown", "Enter"]) await page.keyboard.press(key);
  await expect.poll(listGroups).toEqual(["Sites: ", "Clients: bakery, dental, harbour", "Archive: lantern"]);
});

test("a click beside an open menu only closes it, and the next one counts however soon it comes", async () => {
  await row("bakery").click();
  await row("bakery").click({ button: "right" });
  await page.getByRole("menu").waitFor();
  // The menu's ground lies above the page.
  await page.getByRole("link", { name: "Database" }).dblclick({ force: true });
  await expect.poll(() => page.url()).toMatch(/\/database$/);

  await row("bakery").click({ button: "right" });
  await page.getByRole("menu").waitFor();
  await orvel.answerDialogs([{ act: "openPath", answer: null }]);
  await button("Site folder").dblclick({ force: true });
  await expect.poll(async () => (await orvel.acts()).map(({ act }) => act)).toContain("openPath");
});

test("a deleted group comes back with its sites", async () => {
  const before = await listGroups();
  await header("Clients").click({ button: "right" });
  await choose("Delete group");
  await button("Undo").waitFor();
  expect(await listGroups()).toEqual(["Sites: bakery, dental, harbour", "Archive: lantern"]);
  await button("Undo").click();
  await expect.poll(listGroups).toEqual(before);
});

test("several sites start at once, and none of them can have the domain of another", async () => {
  await row("bakery").click();
  await row("dental").click({ modifiers: ["Control"] });
  await row("dental").click({ button: "right" });
  await choose("Start 2 sites");
  const listRunning = async () => (await ask()).sites.filter(({ status }) => status === "running").map(({ id }) => id);
  await expect.poll(listRunning).toEqual(["bakery", "dental"]);
  // The menu of a site that is still starting allows little.
  await page.getByText("2 sites running").waitFor();

  await row("bakery").click();
  await row("bakery").click({ button: "right" });
  await choose("Change domain");
  const dialog = page.getByRole("dialog", { name: "Change site domain" });
  const submit = dialog.getByRole("button", { name: "Change domain" });
  for (const [domain, problem] of [
    ["Dental.local", "Dental.local is already taken by another site. Please choose a different domain."],
    ["my shop.local", "Please enter a valid domain."],
  ] as const) {
    await dialog.getByRole("textbox").fill(domain);
    await dialog.getByText(problem).waitFor();
    expect(await submit.isDisabled()).toBe(true);
  }
  await dialog.getByRole("textbox").fill("bread.local");
  await submit.click();
  await expect
    .poll(async () => (await orvel.readRecord("sites")) as object)
    .toHaveProperty("bakery.domain", "bread.local");
});

test("a site gets another name, and is deleted without its files", async () => {
  await row("lantern").click({ button: "right" });
  await choose("Rename");
  // The last dialog may still fade out.
  await page.getByRole("textbox", { name: "Rename site" }).fill(" Lantern Books ");
  await button("Rename site").click();
  await row("Lantern Books").click({ button: "right" });
  await choose("Delete");
  await page.getByRole("checkbox", { name: "Move site files to trash" }).click();
  await button("Delete site").click();
  await expect.poll(async () => (await ask()).sites.map(({ id }) => id)).not.toContain("lantern");
  expect(existsSync(sites.lantern!.path)).toBe(true);
});

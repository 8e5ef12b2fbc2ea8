import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { serveTestPage } from "../../shell/page/drawn/testing/openTestPage.ts";

let gallery: Awaited<ReturnType<typeof serveTestPage>>;
let page: Page;

beforeAll(async () => {
  gallery = await serveTestPage(new URL("../gallery/index.html", import.meta.url));
  page = await gallery.browser.newPage();
  await page.clock.install();
});
afterAll(() => gallery.close());

/** Opens the examples of one group. */
async function open(group: string): Promise<void> {
  await page.goto(`${gallery.address}?theme=light&group=${group}`);
  await page.locator("article").first().waitFor();
}

/** Stops the page's clock, so that a slow machine can't make a control's timeouts run out. */
const stopClock = async () => page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000);

const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
const focused = () => page.evaluate(() => document.activeElement?.ariaLabel || document.activeElement?.textContent);

test("a button at work keeps its place and the focus, and can't be pressed again", async () => {
  await open("buttons");
  const button = page.locator("#textbutton-at-work").getByRole("button");
  const width = async () => (await button.boundingBox())?.width ?? 0;
  const widthBefore = await width();
  await button.focus();
  await press("Enter", "Enter");
  expect(await button.textContent()).toBe("Stopping 1");
  expect(await width()).toBeGreaterThanOrEqual(widthBefore);
  expect(await focused()).toBe("Stopping 1");
});

test("a copy button says for a second that it has copied", async () => {
  await open("buttons");
  await page.evaluate(() => {
    window.desktopShell.copyText = (text) => (document.title = text);
  });
  await stopClock();
  const example = page.locator("#copybutton");
  await example.getByRole("button", { name: "Copy" }).click();
  expect(await page.title()).toBe("northwind-bakery.local");
  await page.clock.runFor(900);
  await example.getByRole("button", { name: "Copied" }).waitFor();
  await page.clock.runFor(100);
  await example.getByRole("button", { name: "Copy", exact: true }).waitFor();
  await page.clock.resume();
});

test("the keyboard moves the choice of a radio block past what is disabled, and still learns why it is", async () => {
  await open("inputs");
  const radios = page.locator("#radioblock-vertical").getByRole("radio");
  const chosen = () => radios.and(page.locator("[aria-checked=true]")).getAttribute("data-key");
  await radios.first().focus();

  await press("ArrowDown");
  expect(await chosen()).toBe("create-site/from-blueprint");
  await press("ArrowDown");
  expect(await chosen()).toBe("create-site/new-site");

  // The first Tab only reaches the link in the second option.
  await press("Tab", "Tab");
  await page.getByRole("tooltip").waitFor();
  await press("Tab");
  expect(await focused()).toBe("Manage providers");
});

test("a folder is typed or chosen, and a cancelled choice changes nothing", async () => {
  await open("inputs");
  await page.evaluate(() => {
    const answers = [[], ["/home/mara/Sites"]];
    window.desktopShell.showOpenDialog = async (options) => {
      document.title = JSON.stringify(options);
      return { canceled: answers.length === 2, filePaths: answers.shift() ?? [] };
    };
  });
  const path = page.getByRole("textbox", { name: "Orvel site path" });
  const browse = page.locator("#browseinput").getByRole("button", { name: "Browse" });
  await path.fill("~/Sites");
  await browse.click();
  expect(JSON.parse(await page.title())).toEqual({
    defaultPath: "~/Sites",
    properties: ["openDirectory", "createDirectory"],
  });
  expect(await path.inputValue()).toBe("~/Sites");
  await browse.click();
  expect(await path.inputValue()).toBe("/home/mara/Sites");
});

test("a mixed check box ticks all at a click", async () => {
  await open("inputs");
  const box = page.getByRole("checkbox", { name: "wp-content" });
  expect(await box.evaluate((input: HTMLInputElement) => input.indeterminate)).toBe(true);
  await box.click();
  expect(await box.evaluate((input: HTMLInputElement) => [input.indeterminate, input.checked])).toEqual([false, true]);
});

test("a picture that is ticked stays so until its owner changes it", async () => {
  await open("inputs");
  const picture = page.locator("#iconcheckbox-ticked").getByRole("checkbox");
  await picture.click();
  expect(await picture.getAttribute("aria-checked")).toBe("true");
});

test("advanced fields are out of reach until they are asked for", async () => {
  await open("inputs");
  const example = page.locator("#advancedtoggle");
  const field = example.getByRole("textbox");
  await example.getByText("Advanced options").focus();
  expect(await field.isVisible()).toBe(false);
  await press("Enter");
  await field.waitFor();
  await press("Tab");
  expect(await field.evaluate((input) => input === document.activeElement)).toBe(true);
});

test("a select is used by keyboard alone, in the order of its options", async () => {
  await open("menus");
  const select = page.locator("#tarnselect").getByRole("combobox", { name: "PHP version" });
  await select.focus();
  await press("ArrowDown");
  expect(await page.getByRole("option").allTextContents()).toEqual(["8.3.23", "8.2.29", "8.1.33", "8.0.30", "7.4.33"]);

  await press("ArrowDown", "Escape");
  expect(await select.textContent()).toBe("8.2.29");

  await press("Enter", "Home", "Enter");
  expect(await select.textContent()).toBe("8.3.23");

  // Typing several characters tells options apart that begin alike.
  await stopClock();
  await press("8", ".", "0", "Enter");
  await page.clock.resume();
  expect(await select.textContent()).toBe("8.0.30");
  expect(await focused()).toBe("8.0.30");
});

test("a select loads its options, and knows them by their values where they have some", async () => {
  await open("menus");
  const select = page.locator("#tarnselect-quiet").getByRole("combobox");
  await select.click();
  await page.getByRole("option", { name: "Apache" }).click();
  expect(await select.textContent()).toBe("Apache");
});

test("a combo box passes over what can't be chosen, but not over the links there", async () => {
  await open("menus");
  const comboBox = page.locator("#combobox").getByRole("combobox");
  await comboBox.click();
  await page.getByRole("option", { name: "Old intranet" }).click({ force: true });
  expect(await comboBox.getAttribute("aria-expanded")).toBe("true");

  await press("End");
  const marked = await comboBox.getAttribute("aria-activedescendant");
  expect(await page.locator(`[id="${marked}"]`).textContent()).toBe("Harbour Dental");

  await press("Tab");
  expect(await focused()).toBe("More info");
  await press("Tab");
  expect(await focused()).toBe("Enable staging");
  await press("Tab");
  expect(await comboBox.getAttribute("aria-expanded")).toBe("false");
  expect(await comboBox.textContent()).toBe("Northwind Bakery");
});

test("a menu opens submenus, runs what is chosen and gives the focus back", async () => {
  await open("menus");
  const example = page.locator("#contextmenu");
  await example.getByRole("button", { name: "Site actions" }).focus();
  // The first item is disabled, so the focus skips it.
  await press("Enter");
  expect(await focused()).toBe("Site folder");
  await press("ArrowDown", "ArrowRight", "ArrowLeft", "ArrowRight", "ArrowUp", "Enter");
  expect(await example.textContent()).toContain("New group");
  expect(await focused()).toBe("Site actions");

  await example.getByRole("button").click();
  await page.getByRole("menuitem", { name: "Open site" }).click({ force: true });
  await page.getByRole("menuitem", { name: "Delete" }).click();
  expect(await example.textContent()).toContain("Deleted");
});

test("a menu without items does not open", async () => {
  await open("menus");
  await page.locator("#contextmenu-no-items").getByRole("button").click();
  expect(await page.getByRole("menu").count()).toBe(0);
});

import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { serveTestPage } from "../../shell/page/drawn/testing/openTestPage.ts";

let served: Awaited<ReturnType<typeof serveTestPage>>;
let page: Page;

beforeAll(async () => {
  served = await serveTestPage(new URL("testing/page.html", import.meta.url));
  page = await served.browser.newPage();
});
afterAll(() => served.close());
beforeEach(() => page.goto(served.address));

const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);
const press = async (key: string) => {
  await page.keyboard.press(key);
  return await focused();
};

test("Tab stays within an open drawer, also on what can be used only later, and Escape leaves it", async () => {
  await page.getByRole("button", { name: "Open" }).click();
  await expect.poll(focused).toBe("Name");
  expect(await press("Shift+Tab")).toBe("Cancel");
  expect(await press("Tab")).toBe("Name");
  await page.keyboard.type("Shop");
  expect(await press("Shift+Tab")).toBe("Save");
  expect(await press("Tab")).toBe("Name");
  expect(await press("Escape")).toBe("Open");
});

test("arrow keys, Home and End move among tabs", async () => {
  await page.getByRole("button", { name: "Accounts" }).focus();
  const keys = ["ArrowRight", "ArrowLeft", "Home", "ArrowRight", "End", "a"];
  const reached = [];
  for (const key of keys) reached.push(await press(key));
  expect(reached).toEqual(["Sites", "Accounts", "Sites", "Installs", "Accounts", "Accounts"]);
});

test("an answer that arrives late never shows for the next site", async () => {
  const click = (name: string) => page.getByRole("button", { name }).click();
  const output = page.getByRole("status");
  await click("Show shop");
  await click("Show blog");
  await click("Answer shop");
  expect(await output.textContent()).toBe("Loading");
  // Whoever has held this since another site was shown asks for the one that is shown now.
  await click("Ask again");
  await click("Answer blog");
  await expect.poll(() => output.textContent()).toBe("Version of blog");
  await click("Show shop");
  expect(await output.textContent()).toBe("Loading");
});

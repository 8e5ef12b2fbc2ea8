/*
 * Tests the navigation and list examples of the gallery in a real browser, where focus, scrolling
 * and layout work as they do for a user. One server and one page serve all the tests. Each test
 * therefore starts by opening its group, which loads the page anew and drops what an earlier test
 * has changed there.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { serveTestPage } from "../../shell/page/drawn/testing/openTestPage.ts";

let gallery: Awaited<ReturnType<typeof serveTestPage>>;
let page: Page;

beforeAll(async () => {
  gallery = await serveTestPage(new URL("../gallery/index.html", import.meta.url));
  page = await gallery.browser.newPage();
});
afterAll(() => gallery.close());

/** Opens the examples of one group in their initial state. */
const open = (group: string) => page.goto(`${gallery.address}?theme=light&group=${group}`);

/**
 * Names the focused element by its `aria-label`, or by its text if the label is missing or empty.
 */
const focused = () => page.evaluate(() => document.activeElement?.ariaLabel || document.activeElement?.textContent);

test("tabs and their buttons follow each other, and the first tab is current on its own path alone", async () => {
  await open("navigation");
  const example = page.locator("#tabnav");
  // A function, because the current tab has to be read again after the navigation below.
  const current = () => example.locator("[aria-current=page]").allTextContents();
  expect(await current()).toEqual(["Overview"]);

  await example.getByRole("link", { name: "Overview" }).focus();
  const order = [];
  // Five stops from "Overview": the three other tabs, then the two buttons at the right end.
  for (let stop = 0; stop < 5; stop++) {
    await page.keyboard.press("Tab");
    order.push(await focused());
  }
  expect(order).toEqual(["Database", "Backups", "Tools", "WP Admin", "Open site"]);

  await example.getByRole("link", { name: "Backups" }).press("Enter");
  expect(await current()).toEqual(["Backups"]);
});

test("the navigation of tools shows the first one on the bare route, and any other whatever its name", async () => {
  await open("navigation");
  const example = page.locator("#tertiarynav");
  await example.getByText("Mail that the site has sent").waitFor();
  await example.getByRole("link", { name: "50% off? #1" }).click();
  // `allTextContents` doesn't wait for anything, so the pane has to be there before the links are
  // read.
  await example.getByText("A tool of an add-on").waitFor();
  expect(await example.locator("[aria-current=page]").allTextContents()).toEqual(["50% off? #1"]);
});

// The last value says whether a click on the group's name folds it, and all expectations follow
// from it.
test.each([
  ["anywhere in its header", "#accordionitem", true],
  ["on its caret alone", "#accordionitem-caret-alone", false],
])("a group folds at a click %s, and then nothing in it can be reached", async (_, id, foldsAtName) => {
  await open("lists");
  const example = page.locator(id);
  const site = example.getByRole("button", { name: "Northwind Bakery" });
  await example.getByText("Clients").click();
  await site.waitFor({ state: foldsAtName ? "hidden" : "visible" });

  const caret = example.getByRole("button", { name: "Clients" });
  // If the name folds the group, the click has left it "false" and Enter unfolds it. If not, it is
  // still "true" and Enter folds it.
  expect(await caret.getAttribute("aria-expanded")).toBe(String(!foldsAtName));
  await caret.press("Enter");
  await site.waitFor({ state: foldsAtName ? "visible" : "hidden" });
});

test("10,000 rows scroll without a pause, and the focus stays in its row", async () => {
  await open("lists");
  const table = page.getByRole("table", { name: "Backups" });
  const chosen = table.getByRole("radio", { checked: true });
  await chosen.focus();

  // Runs inside the page, so that calls between the test and the browser don't count as pauses.
  const { longestPauseMs, drawnRows } = await table.evaluate(async (scroller) => {
    let longestPauseMs = 0;
    let drawnRows = 0;
    let last = performance.now();
    for (let frame = 1; frame <= 40; frame++) {
      // Moves a fortieth of the height per frame. The last step asks for the full height, which
      // the browser limits to the end of the list.
      scroller.scrollTop = (scroller.scrollHeight / 40) * frame;
      // The callback receives the frame's time, on the same clock as `performance.now()`.
      const now = await new Promise<number>(requestAnimationFrame);
      longestPauseMs = Math.max(longestPauseMs, now - last);
      drawnRows = Math.max(drawnRows, scroller.querySelectorAll("[role=row]").length);
      last = now;
    }
    return { longestPauseMs, drawnRows };
  });
  expect(longestPauseMs).toBeLessThan(1000);
  expect(drawnRows).toBeLessThan(30);
  await table.getByText("Site 10000").waitFor();

  // The focused row must stay in the document although the list is now at its end. Removing it
  // would move the focus to the body.
  expect(await focused()).toBe("Site 2");
  await page.keyboard.press("Tab");
  expect(await focused()).toBe("Actions for Site 2");
});

test("a click anywhere in a row counts for the row, and a change is written before it is reported", async () => {
  await open("lists");
  await page.getByText("site-3.local").click();
  expect(await page.getByRole("radio", { checked: true }).getAttribute("aria-label")).toBe("Site 3");

  await page.getByRole("checkbox", { name: "wp-config.php" }).click();
  // The table's name carries the reported change, so waiting for it proves that the report has
  // arrived.
  await page.getByRole("table", { name: "Files, wp-config.php: true changed" }).waitFor();
});

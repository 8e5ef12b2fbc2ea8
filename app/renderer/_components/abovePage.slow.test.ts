/*
 * Checks in a real browser how tooltips, popups, modals and toasts react to the pointer, the
 * keyboard and the passing of time. The tests share one gallery server and one page, so each
 * begins with `open`, which loads the gallery again and clears what the test before it left on the
 * page. Steps wait for an element to appear or to be detached, while a plain `expect` checks what
 * must hold at that moment.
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
 * The keys go to whatever has the focus, one after the other.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/**
 * Names the focused element by its label or else by its text. With `||`, an empty label falls
 * through to the text too.
 */
const focused = () => page.evaluate(() => document.activeElement?.ariaLabel || document.activeElement?.textContent);

test("a disabled control has its tooltip for the pointer and for the keyboard", async () => {
  await open("feedback");
  const button = page.locator("#tooltip-disabled-control").getByRole("button");
  const tooltip = page.getByRole("tooltip", { name: "Connect to the internet" });
  await button.hover();
  await tooltip.waitFor();
  // The pointer still rests on the button here, so only Escape can be what closes the tooltip.
  await press("Escape");
  await tooltip.waitFor({ state: "detached" });

  // The focus starts on the example before, so that it gets to the disabled control by a real Tab.
  // This also shows that the control can be reached at all.
  await page.locator("#tooltip").getByRole("button").focus();
  await press("Tab");
  await tooltip.waitFor();
  // Equal ids prove that the control refers to this very tooltip, which its being visible doesn't.
  expect(await button.getAttribute("aria-describedby")).toBe(await tooltip.getAttribute("id"));
});

test("a link in a tooltip can be reached, by pointer and by keyboard", async () => {
  await open("feedback");
  const example = page.locator("#tooltip-icon-with-a-link");
  const link = example.getByRole("link", { name: "Learn more" });
  await example.locator("svg").first().hover();
  await link.waitFor();
  await link.hover();
  // The pointer has left the icon for the link. The pause gives a delayed closing the time to
  // happen, because a check right away could pass just before it.
  await page.waitForTimeout(300);
  expect(await link.isVisible()).toBe(true);
  await page.mouse.move(0, 0);
  await link.waitFor({ state: "detached" });

  await example.getByRole("img", { name: "More information" }).focus();
  await press("Tab");
  expect(await focused()).toBe("Learn more");
  await press("Tab");
  await link.waitFor({ state: "detached" });
});

test("a popup stays open for clicks in it, and Escape gives the focus back", async () => {
  await open("feedback");
  const trigger = page.locator("#popup").getByRole("button", { name: "Live Link" });
  const popup = page.getByRole("dialog", { name: "Live Link" });
  await trigger.click();
  await popup.getByText("Live Links are viewable").click();
  await popup.getByRole("button", { name: "Edit details" }).click();
  expect(await popup.isVisible()).toBe(true);
  await press("Escape");
  await popup.waitFor({ state: "detached" });
  // The trigger and the popup share this name. The popup is already detached, so it can only be
  // the trigger that has the focus.
  expect(await focused()).toBe("Live Link");

  await trigger.click();
  await popup.waitFor();
  // The heading stands for any place outside the popup.
  await page.getByRole("heading", { name: "Controls" }).click();
  await popup.waitFor({ state: "detached" });
});

test("a modal takes the focus, keeps it and gives it back", async () => {
  await open("modals");
  // The modal is opened from a known focus, so that the last check can tell whether the focus came
  // back to it.
  await page.getByRole("button", { name: "Delete" }).focus();
  await press("Enter");
  expect(await focused()).toBe("Delete site");
  const round = [];
  // The focus begins on "Delete site". Tab has to lead to the close button and the input of the
  // modal, not to the controls behind it. Elements without a label are recorded by `nodeName`,
  // hence "INPUT" and "BUTTON".
  for (let stop = 0; stop < 3; stop++) {
    await press("Tab");
    round.push(await page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.nodeName));
  }
  expect(round).toEqual(["Close", "INPUT", "BUTTON"]);
  await press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(await focused()).toBe("Delete");
});

test("a click beside a modal closes it, but not the end of a selection that began in it", async () => {
  await open("modals");
  await page.getByRole("button", { name: "Rename" }).click();
  const field = page.getByRole("textbox", { name: "Domain" });
  expect(await field.evaluate((input) => input === document.activeElement)).toBe(true);
  // The button goes down in the field and up beside the modal, as when a user selects text and
  // overshoots. The browser then sends the click to an element around both places, which must not
  // count as a click beside the modal.
  await field.hover();
  await page.mouse.down();
  await page.mouse.move(10, 10);
  await page.mouse.up();
  expect(await page.getByRole("dialog").count()).toBe(1);

  // A whole click at the same point does close it, so the point is indeed beside the modal.
  await page.mouse.click(10, 10);
  await page.getByRole("dialog").waitFor({ state: "detached" });
});

test("a modal that waits can only be replaced", async () => {
  await open("modals");
  await page.getByRole("button", { name: "Wait" }).click();
  const waiting = page.getByRole("dialog", { name: "Please wait..." });
  await press("Escape", "Escape");
  await page.mouse.click(10, 10);
  expect(await waiting.isVisible()).toBe(true);
  // Nothing in the test asks for this second modal. The example opens it by itself, and it takes
  // the place of the waiting one.
  await page.getByRole("dialog", { name: "That took a moment" }).waitFor();
  await waiting.waitFor({ state: "detached" });
});

test("one toast for an id, which stays under the pointer", async () => {
  // The clock is installed before the gallery loads, so that `runFor` moves the timers of the page
  // and the test needn't wait in real time.
  await page.clock.install();
  await open("feedback");
  const toast = page.getByRole("status").filter({ hasText: "Group deleted!" });
  const deleteGroup = page.getByRole("button", { name: "Delete group" });
  await deleteGroup.click();
  await deleteGroup.click();
  expect(await toast.count()).toBe(1);

  await toast.hover();
  // This is twice the 5000 ms that are enough below. A countdown that went on under the pointer
  // would have removed the toast by now.
  await page.clock.runFor(10_000);
  expect(await toast.isVisible()).toBe(true);
  await page.mouse.move(0, 0);
  await page.clock.runFor(5000);
  await toast.waitFor({ state: "detached" });
});

test("an error that comes while the user is elsewhere waits for them", async () => {
  await page.clock.install();
  await open("feedback");
  // Simulates a window that loses or gets the focus. Both the method and the event are needed, so
  // that code that asks and code that listens get the same answer.
  const setFocus = (hasFocus: boolean) =>
    page.evaluate((isFocused) => {
      document.hasFocus = () => isFocused;
      window.dispatchEvent(new Event(isFocused ? "focus" : "blur"));
    }, hasFocus);
  await page.getByRole("button", { name: "Back up site" }).click();
  // A pointer over the toast would hold it as well, and the test couldn't tell which of the two
  // reasons kept it.
  await page.mouse.move(0, 0);
  const toast = page.getByRole("status").filter({ hasText: "Unable to complete backup." });
  await toast.waitFor();
  await setFocus(false);
  await page.clock.runFor(60_000);
  expect(await toast.isVisible()).toBe(true);
  await setFocus(true);
  await page.clock.runFor(5000);
  await toast.waitFor({ state: "detached" });
});

test("a toast stays within reach above a modal", async () => {
  await open("");
  await page.getByRole("button", { name: "Delete group" }).click();
  await page.locator("#tarnmodal").getByRole("button", { name: "Rename" }).click();
  // Playwright clicks only where the element itself would receive the click. If the modal's
  // overlay covered the toast, this step would time out.
  await page.getByRole("button", { name: "Undo" }).click();
  await page.getByText("Group deleted!").waitFor({ state: "detached" });
  // The click on the toast must not count as a click beside the modal, which would close it.
  expect(await page.getByRole("dialog").count()).toBe(1);
});

import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { serveTestPage } from "../../shell/page/drawn/testing/openTestPage.ts";
import type {} from "./testing/page.tsx";

let served: Awaited<ReturnType<typeof serveTestPage>>;
let page: Page;

beforeAll(async () => {
  served = await serveTestPage(new URL("testing/page.html", import.meta.url));
  page = await served.browser.newPage();
});
afterAll(() => served.close());
beforeEach(() => page.goto(served.address));

type Modals = Window["modals"];

/** Opens a modal. Its answer is added to `answers`. */
async function ask<Name extends keyof Modals>(name: Name, options: Parameters<Modals[Name]>[0]): Promise<void> {
  await page.evaluate(
    ([modal, given]) => {
      const show = window.modals[modal] as (options: unknown) => Promise<unknown>;
      void show(given).then((answer) => window.answers.push(answer === undefined ? "nothing" : answer));
    },
    [name, options] as const,
  );
  await page.getByRole("dialog").last().waitFor();
}
const answers = () => page.evaluate(() => window.answers);
const click = (name: string) => page.getByRole("button", { name }).click();
const isGone = () => expect.poll(() => page.getByRole("dialog").count()).toBe(0);

test("a question is answered only by its main button, by a click or Enter, with the state of its check box", async () => {
  const question = { title: "Delete?", checkboxLabel: "Move site files to trash", buttonText: "Delete site" };
  await ask("confirm", question);
  await page.keyboard.press("Enter");
  await isGone();
  await ask("confirm", question);
  await page.locator("#ConfirmCheckbox_Input").click();
  await page.keyboard.press("Enter");
  await isGone();
  await ask("confirm", { title: "Go on?" });
  await click("Okay");
  await isGone();
  await ask("confirm", question);
  await click("Close");
  await isGone();
  await ask("confirm", { ...question, cancelButtonText: "Keep it" });
  expect(await page.getByRole("button", { name: "Close" }).count()).toBe(0);
  await page.getByRole("button", { name: "Keep it" }).focus();
  await page.keyboard.press("Enter");
  await isGone();
  expect(await answers()).toEqual([true, false, "nothing"]);
});

test("a prompt takes what matches, without the blanks around it", async () => {
  const options = { title: "New name", buttonText: "Rename", errorText: "Letters only", placeholder: "Name" };
  await page.evaluate((given) => {
    void window.modals.prompt({ ...given, regex: /^[a-z ]*$/g }).then((answer) => window.answers.push(answer));
  }, options);
  const input = page.getByRole("textbox", { name: "New name" });
  const button = page.getByRole("button", { name: "Rename" });
  expect([await button.isDisabled(), await page.getByRole("alert").count()]).toEqual([true, 0]);
  await page.keyboard.type("a1");
  await page.getByText("Letters only").waitFor();
  expect(await button.isDisabled()).toBe(true);
  await input.fill(" shop ");
  await input.press("Enter");
  await isGone();

  await ask("prompt", options);
  await input.fill("  ");
  await button.click();
  await isGone();
  await ask("prompt", options);
  await click("Cancel");
  await isGone();
  expect(await answers()).toEqual(["shop"]);
});

test("a choice needs something chosen", async () => {
  const tarnSelectProps = { options: { a: "Apples", b: "Bread" } };
  await ask("selectPrompt", { title: "What?", buttonText: "Take", tarnSelectProps });
  expect(await page.getByRole("button", { name: "Take" }).isDisabled()).toBe(true);
  await page.getByRole("combobox").click();
  await page.getByRole("option", { name: "Bread" }).click();
  await click("Take");
  await isGone();
  expect(await answers()).toEqual(["b"]);
});

test("a modal around any content tells how it ended, also when another takes its place", async () => {
  await ask("invokeModal", {});
  await click("Buy");
  await isGone();
  await ask("invokeModal", {});
  await click("Leave");
  await isGone();
  await ask("invokeModal", {});
  await page.keyboard.press("Escape");
  await isGone();
  await ask("invokeModal", { title: "First" });
  await ask("invokeModal", { title: "Second", shouldCloseOnEsc: false });
  await page.keyboard.press("Escape");
  await page.getByRole("dialog", { name: "Second" }).getByText("Buy").click();
  await isGone();
  const left = { submitted: false };
  const bought = { submitted: true, data: "bread" };
  expect(await answers()).toEqual([bought, left, left, left, bought]);
});

test("a modal that can't be drawn leaves the page and the next modal as they are", async () => {
  await page.evaluate(() => void window.modals.confirm({ title: { text: "Delete?" } as unknown as string }));
  await isGone();
  await ask("confirm", { title: "Go on?" });
  await click("Okay");
  await isGone();
  expect(await answers()).toEqual(["nothing"]);
});

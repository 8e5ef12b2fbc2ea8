import { rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { createSite } from "./support/createSite.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let page: Page;

const button = (name: string) => page.getByRole("button", { name, exact: true });
const siteLink = (name: string) => page.getByRole("complementary").getByRole("link", { name });
const send = (channel: string, ...args: unknown[]) =>
  page.evaluate(([name, values]) => window.desktopShell.send(name, ...values), [channel, args] as const);

beforeAll(async () => {
  [browser, orvel] = await Promise.all([launchBrowser(), Orvel.start()]);
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  for (const id of ["shop", "blog"]) await createSite(orvel, id, {});
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(address);
  await siteLink("shop").click();
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

test("nobody is warned of a missing hosts entry that is just being written", async () => {
  await button("Start site").click();
  await button("Stop site").waitFor();
  // The site had none until it started.
  await expect.poll(() => page.getByText("Missing hosts entry").count()).toBe(0);
  await page.evaluate(() => {
    const { dataset } = document.body;
    dataset.warned = "false";
    new MutationObserver(() => {
      if (document.body.textContent.includes("Missing hosts entry")) dataset.warned = "true";
    }).observe(document.body, { subtree: true, childList: true });
  });
  await send("changeSiteDomain", { id: "shop" }, { old: "shop.local", new: "store.local" });
  await page.getByText("store.local.crt").waitFor();
  await button("Stop site").waitFor();
  // An update of the file begins this much later.
  await page.waitForTimeout(1500);
  expect(await page.evaluate(() => document.body.dataset.warned)).toBe("false");
});

test("news and errors come before warnings, and name their site while several are selected", async () => {
  await orvel.setPrompts("refused");
  await writeFile(join(orvel.home, "hosts"), "127.0.0.1 localhost\n");
  await page.evaluate(() => window.desktopShell.emit("checkHostsEntry"));
  const main = page.getByRole("main");
  await main.getByRole("status").filter({ hasText: "Missing hosts entry" }).waitFor();
  const emit = (channel: string, banner: object) =>
    page.evaluate(([name, value]) => window.desktopShell.emit(name, value), [channel, banner] as const);
  const conflict = { variant: "error", title: "Port conflict", buttonText: "Fix it", buttonOnClickIPCEvent: "fix" };
  await emit("showSiteBanner", { siteID: "router", id: "conflict", ...conflict });
  await emit("showSiteBanner", { siteID: "shop", id: "site-pushed", title: "Push complete!" });
  await main.getByRole("status").filter({ hasText: "Push complete!" }).waitFor();
  // Whoever clicks through the messages must not press a button of theirs.
  const next = main.getByRole("button", { name: "Next message" });
  const place = await next.boundingBox();
  await next.click();
  await main.getByRole("alert").getByRole("button", { name: "Fix it" }).waitFor();
  expect(await next.boundingBox()).toEqual(place);
  await main.getByRole("button", { name: "Previous message" }).click();
  const lasting = { siteID: "shop", id: "lasting", title: "Site is locked", variant: "neutral", dismissible: false };
  await emit("showSiteBanner", lasting);
  await main.getByRole("button", { name: "Previous message" }).click();
  await main.getByRole("status").filter({ hasText: "Site is locked" }).waitFor();
  expect(await next.boundingBox()).toEqual(place);
  await emit("clearSiteBanner", lasting);
  // The next message comes to the same place, and must not go with the second click.
  await main.getByRole("button", { name: "Dismiss message" }).dblclick();
  await main.getByRole("alert").filter({ hasText: "Port conflict" }).waitFor();

  // Whoever is there with the keyboard keeps the message and the button.
  await next.press("Enter");
  await emit("showSiteBanner", { siteID: "shop", id: "site-pulled", title: "Pull complete!" });
  await main.getByRole("status").filter({ hasText: "Missing hosts entry" }).getByText("3 of 3").waitFor();
  await page.keyboard.press("Enter");
  await main.getByRole("status").filter({ hasText: "Pull complete!" }).waitFor();
  await main.getByRole("button", { name: "Dismiss message" }).dblclick();
  await main.getByRole("alert").filter({ hasText: "Port conflict" }).waitFor();
  // Whoever has clicked in vain, and goes on, means this one.
  await page.waitForTimeout(500);
  await page.mouse.down({ clickCount: 3 });
  await page.mouse.up({ clickCount: 3 });
  await main.getByRole("status").filter({ hasText: "Missing hosts entry" }).waitFor();

  await button("Stop site").click();
  await button("Start site").waitFor();
  await rm(join(orvel.home, "Sites", "shop"), { recursive: true });
  await page.getByRole("link", { name: "Support" }).click();
  await page.goBack();
  const error = main.getByRole("alert");
  await error.filter({ hasText: "This site’s folder is missing." }).waitFor();
  await expect.poll(() => error.textContent()).toContain("1 of 2");

  await siteLink("blog").click({ modifiers: ["ControlOrMeta"] });
  await page.getByText("2 sites selected").waitFor();
  await main.getByRole("status").filter({ hasText: "shop: Warning! Missing hosts entry" }).waitFor();
});

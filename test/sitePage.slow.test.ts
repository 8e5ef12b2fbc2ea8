import { rm } from "node:fs/promises";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { answerConsent } from "./support/answerConsent.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { createSite } from "./support/createSite.ts";
import { Orvel } from "./support/startOrvel.ts";

const wpConfig = `<?php
  // define( 'DB_NAME', 'old' );
  define('DB_NAME','shop'); // was 'blog'
  define( 'DB_PASSWORD', "it's" );`;

let browser: Browser;
let orvel: Orvel;
let page: Page;

beforeAll(async () => {
  [browser, orvel] = await Promise.all([launchBrowser(), Orvel.start()]);
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await orvel.answerDialogs([
    { act: "errorBox", answer: null },
    { act: "openExternal", answer: null },
  ]);
  await createSite(orvel, "shop", { "index.php": "Fresh", "wp-config.php": wpConfig });
  await createSite(orvel, "blog", {});
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(address);
  await show("shop");
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

const emit = (channel: string, ...args: unknown[]) =>
  page.evaluate(([name, values]) => window.desktopShell.emit(name, ...values), [channel, args] as const);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const openTab = (name: string) => page.getByRole("navigation", { name: "Site" }).getByRole("link", { name }).click();
const readRow = (label: string) =>
  page.getByRole("main").locator("dl > div").filter({ hasText: label }).locator("dd").textContent();
const opened = async () =>
  (await orvel.acts()).filter(({ act }) => act === "openExternal").map(({ args }) => args[0] as string);

async function show(siteId: string): Promise<void> {
  await emit("selectSite", siteId, true, true);
  await page.getByRole("heading", { name: siteId }).waitFor();
}

test("a halted site opens in the browser once it runs, which the whole page follows", async () => {
  expect(await page.getByText("Last started:").count()).toBe(0);
  await openTab("Tools");
  expect(await button("Open Mailpit").isDisabled()).toBe(true);
  await button("Open site in browser").click();
  await expect.poll(opened).toEqual([expect.stringMatching(/^http:/)]);
  await page.getByText("Last started: Today").waitFor();
  await button("Open Mailpit").dblclick();
  await expect.poll(async () => (await opened()).length).toBe(2);
  expect(await (await fetch((await opened())[1]!)).text()).toContain("<html");

  await askOrvel(orvel, `mutation { stopSite(id: "shop") { id } }`);
  await button("Start site").waitFor();
  expect(await button("Open Mailpit").isDisabled()).toBe(true);
  expect(await opened()).toHaveLength(2);
});

test("the database tab tells how to connect, for the site that is shown, and opens the database", async () => {
  await show("shop");
  await openTab("Database");
  await expect.poll(() => readRow("Database name")).toBe("shop");
  expect(await readRow("Password")).toBe("it's");
  expect(await readRow("Socket")).toContain("/run/shop/");
  expect(await readRow("Username")).toBe("Unable to find DB_USER in app/public/wp-config.phpDefault: root");
  expect(await button("Open AdminNeo").isDisabled()).toBe(true);

  await button("Start site").click();
  await button("Stop site").waitFor();
  const { length } = await opened();
  await button("Open AdminNeo").click();
  const address = async () => (await opened())[length];
  await expect.poll(address).toContain("db=local");

  await page.evaluate(() => (location.hash = "/main/site-info/blog/database"));
  await expect.poll(() => readRow("Database name")).toContain("Unable to find DB_NAME");
});

test("several selected sites are counted, and the page of one comes back with its name as it is now", async () => {
  await show("shop");
  await emit("selectSite", "blog");
  await page.getByText("2 sites selected").waitFor();
  expect(await page.getByRole("heading", { name: "shop" }).count()).toBe(0);
  await askOrvel(orvel, `mutation { renameSite(id: "shop", name: "Bakery") { id } }`);
  await emit("unselectSite", "blog");
  await page.getByRole("heading", { name: "Bakery" }).waitFor();
});

test("the page of a site without its folder opens and says so, until the folder is back", async () => {
  const { path } = await createSite(orvel, "blog", {});
  await rm(path, { recursive: true });
  await show("blog");
  const banner = page.getByRole("alert").filter({ hasText: `It should be at ${path}.` });
  await banner.waitFor();
  await button("Site folder").click();
  const findMessages = async () =>
    (await orvel.acts()).filter(({ act }) => act === "errorBox").flatMap(({ args }) => args);
  await expect.poll(findMessages).toContainEqual(`${path}\n\nThere is nothing at this place any more.`);
  await openTab("Database");
  await expect.poll(() => readRow("Host")).toContain("Default: localhost");
  await createSite(orvel, "blog", {});
  await button("Start site").click();
  await button("Stop site").waitFor();
  await expect.poll(() => banner.count()).toBe(0);
});

test("add-ons add tabs, tools and menu items, and one that fails leaves the rest of the page as it is", async () => {
  await page.evaluate(() => {
    const { content, filters } = registeredHooks!;
    const register = (hooks: typeof content, name: string, callback: (...args: never[]) => unknown) =>
      hooks.set(name, [{ callback: callback as () => unknown, priority: 10 }]);
    register(content, "SiteInfo_Top_TopRight", (site: { name: string }, status: string) => `${site.name} is ${status}`);
    register(content, "SiteInfo_TabNav_Items", () => {
      throw new Error("No bread is left.");
    });
    register(filters, "siteInfoToolsItem", (tools: object[]) => [
      ...tools,
      { path: "/notes", menuItem: "Notes", render: () => "Buy flour" },
    ]);
  });
  await emit("selectSite", "shop", true, true);
  await page.getByText("Bakery is running").waitFor();
  await openTab("Tools");
  await page.getByRole("navigation", { name: "Tools" }).getByRole("link", { name: "Notes" }).click();
  await page.getByText("Buy flour").waitFor();
  expect(await page.getByRole("alert").count()).toBe(0);
});

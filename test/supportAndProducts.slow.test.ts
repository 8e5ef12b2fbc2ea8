import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let outside: Outside<"supportFeeds">;
let orvel: Orvel;
let page: Page;

const route = (path: string) => page.evaluate((hash) => (location.hash = hash), path);
const openSupport = async () => {
  await route("/main");
  await route("/main/support");
  await page.getByRole("heading", { name: "Get help" }).waitFor();
};
const opened = async () => (await orvel.acts()).filter(({ act }) => act === "openExternal").map(({ args }) => args[0]);

beforeAll(async () => {
  [browser, outside] = await Promise.all([launchBrowser(), startStandIns("supportFeeds")]);
  orvel = await Orvel.start({ environment: outside.environment });
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await orvel.answerDialogs([{ act: "openExternal", answer: null }]);
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(address);
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

test("the support page shows what the web site and the forum have, and nothing from there acts in the window", async () => {
  const banner = {
    enableBanner: "true",
    headline: "Slow",
    description: "We know.",
    moreDetailsURL: "javascript:alert(1)",
  };
  outside.supportFeeds.banner = banner;
  const docs = Array.from({ length: 10 }, (_, index) => ({
    title: `Doc ${index}`,
    url: `https://docs.example/${index}`,
  }));
  outside.supportFeeds.helpDocs = [{ title: "Trap", url: "javascript:alert(1)" }, ...docs];
  const topic = { slug: "bread", last_posted_at: null, excerpt: "Rye &amp; <b>wheat</b>", posters: [{ user_id: 7 }] };
  const topics = Array.from({ length: 5 }, (_, id) => ({ ...topic, id, title: `Topic ${id}` }));
  outside.supportFeeds.topTopics = { users: [{ id: 7, username: "baker" }], topic_list: { topics } };

  await openSupport();
  const outage = page.getByRole("status").filter({ hasText: "We know." });
  await outage.waitFor();
  expect(await page.getByRole("button", { name: "More details" }).count()).toBe(0);
  await outage.getByRole("button", { name: "Dismiss message" }).click();
  expect(await outage.count()).toBe(0);

  await page.getByText("Trap").waitFor();
  expect(await page.getByRole("link", { name: /^(Trap|Doc)/ }).allTextContents()).toEqual(
    docs.slice(0, 5).map(({ title }) => title),
  );
  const posts = page.getByRole("article");
  await expect.poll(() => posts.count()).toBe(3);
  expect(await posts.first().innerText()).toMatch(/baker\s+Topic 0\s+Rye & <b>wheat<\/b>/);
  await posts.first().getByRole("link").click();
  await page.getByRole("textbox", { name: "Forum Topics" }).fill("a b&c");
  await page.keyboard.press("Enter");
  const { community } = outside.endpoints;
  await expect.poll(opened).toEqual([`${community}/t/bread/0`, `${community}/search?q=a%20b&c`]);
});

test("each feed fails alone", async () => {
  const posts = page.getByRole("article");
  outside.supportFeeds.banner = { enableBanner: true, headline: "Slow" };
  outside.supportFeeds.helpDocs = { message: "Gone" };
  await openSupport();
  await page.getByText("We're having trouble loading the articles.").waitFor();
  await expect.poll(() => posts.count()).toBe(3);
  expect(await page.getByRole("button", { name: "Dismiss message" }).count()).toBe(0);

  outside.supportFeeds.banner = { enableBanner: "true", headline: { text: "Slow" } };
  outside.supportFeeds.helpDocs = [{ title: "Doc", url: "https://docs.example" }];
  outside.supportFeeds.topTopics = { users: [], topic_list: { topics: [{ id: 1, posters: [] }] } };
  await openSupport();
  await page.getByRole("link", { name: "Doc", exact: true }).waitFor();
  await posts.getByRole("link", { name: "Click here to head to the forums" }).waitFor();
  expect(await posts.count()).toBe(1);
});

test("the products open beside the navigation, and close at Escape, at their button and at any click elsewhere", async () => {
  const drawer = page.getByRole("dialog", { name: "More from Veltrane" });
  const button = page.getByRole("button", { name: "Toggle ‘More from Veltrane’ drawer" });
  const isFocused = (label: string) => page.evaluate((text) => document.activeElement?.ariaLabel === text, label);
  await page.evaluate(() => {
    const events: string[] = [];
    Object.assign(window, { events });
    window.desktopShell.on("analyticsV2:deliver", (_event, name: string) => events.push(name));
  });
  const open = async () => {
    await button.click();
    await expect.poll(() => isFocused("Close ‘More from Veltrane’ drawer")).toBe(true);
  };
  const isClosed = () => expect.poll(() => drawer.count()).toBe(0);

  await open();
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.press("Enter");
  await expect.poll(async () => (await opened()).at(-1)).toContain("/query-notes/");
  await page.keyboard.press("Escape");
  await isClosed();
  expect(await button.evaluate((element) => element === document.activeElement)).toBe(true);
  await open();
  await button.click();
  await isClosed();
  await open();
  await page.mouse.click(900, 400);
  await isClosed();
  const events = await page.evaluate(() => (window as unknown as { events: string[] }).events);
  const names = events
    .filter((name) => name.startsWith("v2_waffle"))
    .map((name) => name.replace("v2_waffle_menu_", ""));
  expect(names).toEqual(["open", "close", "open", "close", "open", "close"]);
});

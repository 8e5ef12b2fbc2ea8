import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let page: Page;

/** 500 sites in 20 groups. The sites of the group at the top are called A, B, C and so on. */
async function fillHome(): Promise<string> {
  const home = await mkdtemp(join(tmpdir(), "orvel-"));
  const sites = Array.from({ length: 500 }, (_, index) => {
    const id = `site${index}`;
    const name = index < 25 ? String.fromCharCode(65 + index) : `Site ${index}`;
    return { id, name, path: `~/${id}`, domain: `${id}.local`, services: {} };
  });
  const groups = Array.from({ length: 20 }, (_, index) => {
    const members = sites.slice(25 * index, 25 * (index + 1)).map(({ id }) => id);
    return { id: index === 19 ? "default" : `group${index}`, name: `Group ${index}`, siteIds: members, open: true };
  });
  const records = {
    sites: Object.fromEntries(sites.map((site) => [site.id, site])),
    "site-groups": {
      siteMap: Object.fromEntries(groups.flatMap(({ id, siteIds }) => siteIds.map((siteId) => [siteId, id]))),
      groups: Object.fromEntries(groups.map((group, position) => [group.id, { ...group, index: 19 - position }])),
      sortSitesByLastStarted: false,
    },
    "error-reporting": { enabled: false },
    "data-collection": { enabled: false },
  };
  await mkdir(join(home, "Orvel"));
  for (const [name, data] of Object.entries(records)) {
    await writeFile(join(home, "Orvel", `${name}.json`), JSON.stringify(data));
  }
  return home;
}

async function start(home: string): Promise<void> {
  orvel = await Orvel.start({ home });
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(await orvel.nextWindow());
  await row("A").waitFor();
}

const row = (name: string) => page.locator(`[data-site-name="${name}"]`);
const group = (name: string) => page.getByRole("button", { name, expanded: true }).locator("..");
const choose = (name: string) => page.getByRole("menuitem", { name, exact: true }).click();
const rowCount = () => page.locator("[data-site-id]").count();
const setStatus = (siteId: string, status: string) =>
  page.evaluate(([id, value]) => window.desktopShell.send("updateSiteStatus", id, value), [siteId, status]);
const getSelection = () =>
  page
    .locator("[data-site-id][aria-current]")
    .evaluateAll((rows) => rows.map((site) => site.dataset.siteName).join(""));

beforeAll(async () => {
  browser = await launchBrowser();
  await start(await fillHome());
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

test("sites are selected one by one and in ranges, with the mouse and with the keyboard", async () => {
  await row("B").click();
  await row("D").click({ modifiers: ["Shift"] });
  expect(await getSelection()).toBe("BCD");
  await row("F").click({ modifiers: ["Control"] });
  await row("C").click({ modifiers: ["Control"] });
  expect(await getSelection()).toBe("BDF");
  // The page of this one is open.
  await row("B").click({ modifiers: ["Control"] });
  expect(await getSelection()).toBe("DF");
  await row("H").click();
  expect([await getSelection(), new URL(page.url()).hash]).toEqual(["H", "#/main/site-info/site7"]);

  for (const key of [
    "Shift+ArrowDown",
    "Shift+ArrowDown",
    "Shift+ArrowUp",
    "ArrowDown",
    "ArrowDown",
    "Control+Enter",
  ]) {
    await page.keyboard.press(key);
  }
  expect(await getSelection()).toBe("HIK");
  await page.keyboard.press("Enter");
  expect([await getSelection(), new URL(page.url()).hash]).toEqual(["K", "#/main/site-info/site10"]);
  await page.keyboard.press("End");
  expect(await row("Site 499").evaluate((link) => link === document.activeElement)).toBe(true);
  await page.keyboard.press("Home");
});

test("a group is made from sites, renamed, deleted and brought back, and is still there after a restart", async () => {
  await row("B").click();
  await row("C").click({ modifiers: ["Shift"] });
  await row("C").click({ button: "right" });
  await choose("Move to group");
  await choose("Create new group");
  await page.keyboard.type(" Spring ");
  await page.keyboard.press("Enter");
  await page.keyboard.press("Enter");
  await group("Spring").click({ button: "right" });
  await choose("Rename group");
  await page.keyboard.type("Autumn");
  await page.keyboard.press("Enter");
  await group("Autumn").click({ button: "right" });
  await choose("Delete group");
  await expect.poll(() => group("Autumn").count()).toBe(0);
  await page.getByRole("button", { name: "Undo" }).click();
  await group("Autumn").waitFor();

  await page.close();
  orvel.process.kill("SIGTERM");
  await orvel.ended();
  await start(orvel.home);
  const lines = await page.locator("#SiteList").innerText();
  expect(lines.split(/\s*\n\s*/).slice(0, 5)).toEqual(["Autumn", "B", "C", "Group 0", "A"]);
});

test("among hundreds of sites, only those in view are drawn, and a new status changes one row", async () => {
  expect(await rowCount()).toBeLessThan(100);
  const changedRows = page.evaluate(async () => {
    const rows = new Set<Element | null>();
    const { promise, resolve } = Promise.withResolvers<void>();
    new MutationObserver((changes) => {
      for (const { target } of changes) rows.add((target as Element).closest("[role=listitem]"));
      if (document.querySelector("#SiteList")!.textContent.includes("exporting")) resolve();
    }).observe(document.querySelector("#SiteList")!, { attributes: true, childList: true, subtree: true });
    window.desktopShell.send("updateSiteStatus", "site4", "exporting");
    await promise;
    return [...rows].map((element) => element?.querySelector<HTMLElement>("[data-site-id]")?.dataset.siteName);
  });
  expect(await changedRows).toEqual(["E"]);

  await page.locator("#SiteList").evaluate((list) => list.scrollTo({ top: 6000 }));
  await row("Site 200").waitFor();
  await page.getByRole("link", { name: "Support" }).click();
  await page.locator("#SiteList").waitFor({ state: "detached" });
  await page.goBack();
  await row("Site 200").waitFor();
  expect(await rowCount()).toBeLessThan(100);
});

test("a list of all sites never brings back an old status", async () => {
  const rename = (name: string) => askOrvel(orvel, `mutation { renameSite(id: "site0", name: "${name}") { id } }`);
  await page.locator("#SiteList").evaluate((list) => list.scrollTo({ top: 0 }));
  await setStatus("site5", "starting");
  await rename("A1");
  await rename("A2");
  await setStatus("site5", "running");
  await row("A2").waitFor();
  await expect.poll(() => page.getByRole("button", { name: "Stop F", exact: true }).count()).toBe(1);
});

test("the second half of a double click doesn't stop a site that has just started", async () => {
  await setStatus("site3", "running");
  const lamp = page.getByRole("button", { name: "Stop D", exact: true });
  const stopsBy = (detail: number) =>
    lamp.evaluate((element, clicks) => {
      const { desktopShell } = window;
      const send = desktopShell.send.bind(desktopShell);
      const channels: string[] = [];
      desktopShell.send = (channel) => void channels.push(channel);
      element.dispatchEvent(new MouseEvent("click", { bubbles: true, detail: clicks }));
      desktopShell.send = send;
      return channels.includes("stopSite");
    }, detail);
  expect([await stopsBy(2), await stopsBy(1)]).toEqual([false, true]);
});

test("a collapsed sidebar expands for the name of a new group, and takes the focus there", async () => {
  await page.getByRole("checkbox", { name: "Collapse the sidebar" }).click();
  await page.locator("[data-collapsed=true]").waitFor();
  await page.evaluate(() => window.dispatchEvent(new CustomEvent("createSiteGroup", { detail: { siteIds: [] } })));
  const name = page.getByRole("textbox", { name: "Name of the new group" });
  await name.waitFor();
  expect(await name.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.keyboard.press("Escape");
});

test("after a failure, all sites can still be stopped", async () => {
  const stopAll = page.getByRole("button", { name: "Stop all" });
  await page.evaluate(() => {
    const { desktopShell } = window;
    const send = desktopShell.send.bind(desktopShell);
    desktopShell.send = (channel, ...args) => {
      if (channel !== "stopAllSites") return send(channel, ...args);
      document.body.dataset.errorChannel = (args[0] as { errorReplyChannel: string }).errorReplyChannel;
    };
  });
  await stopAll.click();
  expect(await stopAll.isDisabled()).toBe(true);
  await page.evaluate(() => {
    window.desktopShell.emit(document.body.dataset.errorChannel!, { message: "A server hangs." });
  });
  await expect.poll(() => stopAll.isEnabled()).toBe(true);
});

test("the list needs only the first files of the window, and later does what it was told before", async () => {
  const { promise: rest, resolve: loadRest } = Promise.withResolvers<void>();
  await page.route(/assets\/(?!app|window|rolldown)[^/]*\.js$/, async (route) => {
    await rest;
    await route.continue();
  });
  await page.reload();
  await group("Group 0").click();
  await row("B").click();
  expect(await getSelection()).toBe("B");
  loadRest();
  await page.getByRole("button", { name: "Group 0", expanded: false }).waitFor();
  await page.getByRole("heading", { name: "B", exact: true }).waitFor();
});

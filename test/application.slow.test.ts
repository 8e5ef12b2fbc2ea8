import { mkdir, readFile, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { replaceFile } from "../app/node/files/replaceFile.ts";
import type { BlockingPageShell } from "../app/shell/shell.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

async function openPage(orvel: Orvel) {
  const page = await browser.newPage();
  await page.goto(await orvel.nextWindow());
  return page;
}

const shown = (page: Page) =>
  page.getByRole("heading", { name: /created any sites yet/, includeHidden: true }).waitFor();

async function pretendRunningSite(orvel: Orvel, page: Page): Promise<void> {
  const site = { id: "a1b2c3d4", name: "Northwind Bakery", path: "~/northwind", domain: "northwind.local" };
  replaceFile(join(orvel.userDataPath, "sites.json"), JSON.stringify({ [site.id]: site }));
  await page.evaluate((id) => {
    window.desktopShell.send("updateSiteStatus", id, "running");
    // This is answered after the event has arrived.
    (window.desktopShell as BlockingPageShell).sendSync("appStateService:getState");
  }, site.id);
}

async function changeTheme(page: Page): Promise<void> {
  await page.evaluate(async () => {
    await window.desktopShell
      .remoteAsync<{ set(name: string, data: object): void }>("UserData")
      .set("settings-theme-appearance", { themeName: "theme--dark" });
    await window.desktopShell.remoteAsync<{ onSettingsThemeChange(): void }>("ThemeCop").onSettingsThemeChange();
  });
}

test("the first start shows where to begin, and the next one keeps the machine's identity", async () => {
  await using first = await Orvel.start();
  const page = await openPage(first);
  await page.getByRole("link", { name: "Create a new site", includeHidden: true }).waitFor();
  const { id } = (await first.readRecord("machine-info")) as { id: string };
  expect(id).toMatch(/^[0-9a-f-]{36}$/);
  // The folder was there before, open to everyone.
  expect((await stat(first.userDataPath)).mode & 0o777).toBe(0o700);

  await page.close();
  expect(await first.ended()).toBe(0);
  await using second = await Orvel.start({ home: first.home });
  await openPage(second);
  expect(await second.readRecord("machine-info")).toMatchObject({ id, version: "10.2.0" });
});

test("windows follow the theme, at their start and when it changes", async () => {
  await using orvel = await Orvel.start();
  const page = await openPage(orvel);
  const background = () => page.evaluate(() => getComputedStyle(document.body).backgroundColor);
  expect(await background()).toBe("rgb(255, 255, 255)");

  await changeTheme(page);
  await expect.poll(background).toBe("rgb(38, 39, 39)");
  await page.reload();
  expect(await background()).toBe("rgb(38, 39, 39)");
});

test("the About window follows the theme, and ends with the main window", async () => {
  await using orvel = await Orvel.start();
  const page = await browser.newPage();
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await page.goto(address);
  await page.getByRole("menuitem", { name: "Orvel", exact: true }).click();
  await page.getByRole("menuitem", { name: "About Orvel" }).click();
  const about = await openPage(orvel);
  await changeTheme(page);
  await expect.poll(() => about.evaluate(() => document.documentElement.className)).toContain("Theme__Dark");
  await page.close();
  expect(await orvel.ended()).toBe(0);
});

test("a second start ends at once and brings the first one to the front", async () => {
  await using first = await Orvel.start();
  const page = await openPage(first);
  await shown(page);

  await using second = await Orvel.start({ home: first.home });
  expect(await second.ended()).toBe(0);
  await expect.poll(() => first.output).toContain("second-instance");
  expect(second.output).toBe("");
});

test("a damaged record is kept aside and reported, and the application opens", async () => {
  await using probe = await Orvel.start();
  await probe.nextWindow();
  probe.process.kill("SIGKILL");
  await probe.ended();
  await mkdir(probe.userDataPath, { recursive: true });
  await writeFile(join(probe.userDataPath, "sites.json"), '{"a1b2c3d4":{"name":"Northwind Ba');
  await probe.answerDialogs([{ act: "errorBox", answer: null }]);

  await using orvel = await Orvel.start({ home: probe.home });
  const page = await openPage(orvel);
  await shown(page);
  await expect
    .poll(() => orvel.acts())
    .toContainEqual({
      act: "errorBox",
      args: ["The list of your sites could not be read", expect.stringContaining("correct sites.json.damaged-1")],
    });
  expect(await readFile(join(orvel.userDataPath, "sites.json.damaged-1"), "utf8")).toContain("Northwind Ba");
});

test("a record that is damaged while the application runs keeps no window from opening, and is reported once", async () => {
  await using orvel = await Orvel.start();
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  const page = await openPage(orvel);
  await shown(page);
  await writeFile(join(orvel.userDataPath, "dismissed-banners.json"), "");
  for (let load = 0; load < 2; load++) {
    await page.reload();
    await shown(page);
  }
  expect((await orvel.acts()).filter(({ act }) => act === "errorBox")).toEqual([
    {
      act: "errorBox",
      args: ["Some settings could not be read", expect.stringContaining("dismissed-banners.json.damaged-1")],
    },
  ]);

  // That of the sites stays in its place, for people to correct.
  await pretendRunningSite(orvel, page);
  await page.reload();
  await expect.poll(() => orvel.readRecord("site-statuses")).toEqual({ a1b2c3d4: "running" });
  await writeFile(join(orvel.userDataPath, "sites.json"), "{");
  await page.reload();
  await page.getByText("could not load sites").waitFor();
  await page.getByText("Stop all").waitFor();
});

test("a start that fails says why", async () => {
  await using home = await Orvel.start();
  await home.nextWindow();
  home.process.kill("SIGKILL");
  await home.ended();
  await home.answerDialogs([{ act: "messageBox", answer: { response: 0 } }]);

  await using orvel = await Orvel.start({ home: home.home, environment: { ORVEL_ENDPOINTS: "nowhere.json" } });
  expect(await orvel.ended()).toBe(1);
  const message = expect.stringContaining("nowhere.json") as string;
  expect(await orvel.acts()).toContainEqual({
    act: "messageBox",
    args: [expect.objectContaining({ title: "Orvel could not start", message })],
  });
  // Whoever looks for the cause gets to the sources, not to what is built from them.
  expect(orvel.output).toMatch(/app\/node\/loadEndpoints\.ts:\d+/);
});

test.each(["SIGTERM", "SIGHUP"] as const)("%s ends the application in peace, without a question", async (signal) => {
  await using orvel = await Orvel.start();
  const page = await openPage(orvel);
  await pretendRunningSite(orvel, page);
  // Who signals a whole process group reaches the application several times at once, also through its parents.
  const endMs = performance.now() + 50;
  while (performance.now() < endMs) orvel.process.kill(signal);
  expect(await orvel.ended()).toBe(0);
  expect(await orvel.acts()).toEqual([]);
});

test("closing the window asks when sites are running, and a declined quit leaves the window open", async () => {
  await using orvel = await Orvel.start();
  const page = await openPage(orvel);
  await pretendRunningSite(orvel, page);
  await orvel.answerDialogs([
    {
      act: "messageBox",
      match: "All of your sites will be shutdown.",
      answer: { response: 1, checkboxChecked: false },
    },
  ]);
  await page.close();
  const reopened = await openPage(orvel);
  await reopened.getByText("Northwind Bakery").first().waitFor({ state: "attached" });
  expect(orvel.process.exitCode).toBeNull();

  await orvel.answerDialogs([{ act: "messageBox", answer: { response: 0, checkboxChecked: false } }]);
  await reopened.close();
  expect(await orvel.ended()).toBe(0);
});

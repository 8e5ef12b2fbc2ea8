import { mkdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

declare global {
  /** What the component of an add-on's pane got, and how often the add-on had to store something. */
  var paneTest: { setApplyButtonDisabled?: (isDisabled: boolean) => void; applied: number };
}

let browser: Browser;
let orvel: Orvel;
let page: Page;

const route = () => page.evaluate(() => location.hash.slice(1));
const apply = () => page.getByRole("button", { name: "Apply" });
const openPane = (name: string) => page.getByRole("link", { name }).click();
const choose = async (label: string, option: string) => {
  await page.getByRole("combobox", { name: label }).click();
  await page.getByRole("option", { name: option, exact: true }).click();
};
const openPreferences = async (from = "/main") => {
  await page.evaluate((path) => (location.hash = path), from);
  await page.getByRole("navigation", { name: "Orvel Task Sidebar" }).waitFor();
  await page.keyboard.press("Control+,");
  await page.getByRole("heading", { name: "Preferences" }).waitFor();
};

beforeAll(async () => {
  [browser, orvel] = await Promise.all([launchBrowser(), Orvel.start()]);
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(address);
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

test("what is applied takes effect at once, what isn't is forgotten, and the way back leads to where one was", async () => {
  await openPreferences("/main/support?from=menu");
  await choose("Theme", "Dark");
  await openPane("Advanced");
  await openPane("Appearance");
  await expect.poll(() => page.getByRole("combobox", { name: "Theme" }).textContent()).toBe("Light");
  await choose("Theme", "Dark");
  await apply().click();
  await expect.poll(() => page.evaluate(() => document.documentElement.className)).toBe("Theme__Dark");
  expect(await orvel.readRecord("settings-theme-appearance")).toEqual({ themeName: "theme--dark" });

  await openPane("Advanced");
  await choose("Router mode", "localhost");
  await choose("Router mode", "Site domains");
  expect(await apply().isDisabled()).toBe(true);
  await choose("Router mode", "localhost");
  await page.getByRole("switch", { name: "Show Develop menu" }).click();
  await apply().click();
  await expect.poll(() => orvel.readRecord("router")).toEqual({ mode: "localhost" });
  expect(await page.evaluate(() => localhostRouting)).toBe(true);
  await page.getByRole("menuitem", { name: "Develop" }).waitFor();
  expect(await apply().isDisabled()).toBe(true);

  // The menu is there in the preferences too.
  await page.keyboard.press("Control+,");
  await expect.poll(route).toContain("returnPath=%2Fsettings");
  await page.getByRole("link", { name: "Close Preferences" }).click();
  expect(await route()).toBe("/main/support?from=menu");
});

test("new sites start with the new defaults, but not with an address that is none", async () => {
  await openPreferences();
  await openPane("New site defaults");
  await page.getByRole("textbox", { name: "Domain suffix" }).fill(" test ");
  await page.getByRole("textbox", { name: "Admin e-mail" }).fill("ann@home");
  await apply().click();
  await expect
    .poll(() => orvel.acts())
    .toContainEqual({ act: "errorBox", args: ["Error", "Whoops! Invalid WordPress admin email."] });
  expect(await orvel.readRecord("settings-new-site-defaults")).not.toHaveProperty("tld");
  await page.getByRole("textbox", { name: "Admin e-mail" }).fill("ann@home.test");
  await apply().click();
  await expect
    .poll(() => orvel.readRecord("settings-new-site-defaults").catch(() => undefined))
    .toMatchObject({ tld: "test", adminEmail: "ann@home.test", siteLanguage: "en_US" });

  await page.evaluate(() => (location.hash = "/main/create-site/new-site/wordpress"));
  await expect.poll(() => page.getByRole("textbox", { name: "WordPress e-mail" }).inputValue()).toBe("ann@home.test");
  await page.evaluate(() => (location.hash = "/main/create-site/new-site"));
  await page.getByRole("textbox").first().fill("Bread");
  await page.getByText("Advanced options").click();
  await expect.poll(() => page.getByRole("textbox", { name: "domain" }).inputValue()).toBe("bread.test");
});

test("a command line that can't be installed says why and can be tried again", async () => {
  const inTheWay = join(orvel.userDataPath, "bin");
  await writeFile(inTheWay, "");
  await openPreferences();
  await openPane("Advanced");
  const installed = page.getByRole("switch", { name: "Install Orvel CLI" });
  await installed.click();
  await apply().click();
  await page.getByRole("alert").getByText("EEXIST").waitFor();
  expect([await installed.isChecked(), await apply().isDisabled()]).toEqual([false, true]);
  await rm(inTheWay);
  await installed.click();
  await apply().click();
  await expect.poll(() => page.getByRole("alert").count()).toBe(0);
  await expect.poll(() => apply().isDisabled()).toBe(true);
  await openPane("Exporting");
  await openPane("Advanced");
  await expect.poll(() => installed.isChecked()).toBe(true);
});

test("a browser that an earlier version stored by name is found again", async () => {
  const applications = join(orvel.home, ".local", "share", "applications");
  await mkdir(applications, { recursive: true });
  const entry = "[Desktop Entry]\nName=Firefox\nExec=/opt/fox/firefox-next %u\nMimeType=x-scheme-handler/http;\n";
  await writeFile(join(applications, "firefox-next.desktop"), entry);
  const record = { defaultTerminal: "cmd", defaultBrowser: "Firefox" };
  await writeFile(join(orvel.userDataPath, "settings-default-apps.json"), JSON.stringify(record));
  await openPreferences();
  await expect.poll(() => page.getByRole("combobox", { name: "Browser" }).textContent()).toBe("Firefox");
  expect(await orvel.readRecord("settings-default-apps")).toEqual({ ...record, defaultBrowser: "firefox-next" });
  expect(await apply().isDisabled()).toBe(true);
});

test("add-ons add panes, and one that fails to do so leaves the preferences as they are", async () => {
  await page.evaluate(() => {
    globalThis.paneTest = { applied: 0 };
    const Flour = ({ setApplyButtonDisabled, kind }: { setApplyButtonDisabled: () => void; kind: string }) => {
      paneTest.setApplyButtonDisabled = setApplyButtonDisabled;
      return kind;
    };
    const pane = {
      path: "bakery",
      displayName: "Bakery",
      sections: [{ subHeader: "FLOUR-options", rows: { name: "Flour", component: Flour } }],
      sectionsProps: { kind: "Rye" },
      onApply: () => paneTest.applied++,
    };
    const callback = (items: unknown) => [...(items as unknown[]), pane];
    registeredHooks!.filters.set("preferencesMenuItems", [{ callback, priority: 10 }]);
  });
  await openPreferences();
  await openPane("Bakery");
  await page.getByRole("heading", { name: "Flour Options" }).waitFor();
  await page.getByText("Rye").waitFor();
  expect(await apply().isDisabled()).toBe(true);
  await page.evaluate(() => paneTest.setApplyButtonDisabled!(false));
  await apply().click();
  expect([await apply().isDisabled(), await page.evaluate(() => paneTest.applied)]).toEqual([true, 1]);

  await page.evaluate(() => {
    const callback = () => {
      throw new Error("No bread is left.");
    };
    registeredHooks!.filters.set("preferencesMenuItems", [{ callback, priority: 10 }]);
  });
  await openPane("Exporting");
  await page.getByRole("textbox", { name: "File exclusion filter" }).waitFor();
  expect(await page.getByRole("link", { name: "Bakery" }).count()).toBe(0);
  await expect.poll(() => orvel.output).toMatch(/\[renderer\].*No bread is left/);
  await page.getByRole("link", { name: "Close Preferences" }).click();
  expect(await route()).toBe("/main");
});

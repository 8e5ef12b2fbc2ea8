import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { create } from "tar";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { AppState } from "../app/shared/types/AppState.ts";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let outside: Outside<"addonsCatalogue">;
let home: string;
let orvel: Orvel;
let page: Page;
async function writeAddon(folder: string, manifest: { name: string; [member: string]: unknown }): Promise<void> {
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, "main.js"), "module.exports = class {};");
  await writeFile(join(folder, "package.json"), JSON.stringify({ version: "1.0.0", main: "main.js", ...manifest }));
}

/** Offers the add-on's package for download. */
async function release(manifest: { name: string; [member: string]: unknown }): Promise<void> {
  const folder = join(home, "releases", manifest.name);
  await writeAddon(join(folder, "package"), manifest);
  await create({ cwd: folder, gzip: true, file: `${folder}.tgz` }, ["package"]);
  outside.addonsCatalogue.offerPackage(manifest.name, `${folder}.tgz`);
}

const link = (name: string) => page.getByRole("link", { name, exact: true });
const button = (name: string) => page.getByRole("button", { name, exact: true });
const goTo = (path: string) => page.evaluate((hash) => (location.hash = hash), `/main/marketplace${path}`);
const relaunchBanner = () => page.getByText("Orvel needs to relaunch for your Add-on changes to take effect.");

beforeAll(async () => {
  [browser, outside] = await Promise.all([launchBrowser(), startStandIns("addonsCatalogue")]);
  const { addonsCatalogue } = outside;
  addonsCatalogue.addAddon("Theme Colors", "1.2.0");
  addonsCatalogue.addAddon("Log Lens", "3.0.0");
  addonsCatalogue.addAddon("Time Machine", "1.0.0", {
    releases: [{ version: "1.0.0", orvelRequirement: ">=99.0.0" }],
  });
  addonsCatalogue.addAddon("Draft", "1.0.0", { releases: [] });
  addonsCatalogue.addAddon("Backups", "1.0.0", { npmPackageName: "@gettarnwell/orvel-addon-backups" });
  home = await mkdtemp(join(tmpdir(), "orvel-"));
  const addons = join(home, "Orvel", "addons");
  await writeAddon(join(addons, "theme-colors"), {
    name: "theme-colors",
    productName: "Theme Colors",
    slug: "theme-colors",
  });
  await writeAddon(join(addons, "own"), { name: "own", productName: "My own", slug: "my own", license: "MIT" });
  const records = { "error-reporting": { enabled: false }, "data-collection": { enabled: false } };
  for (const [name, record] of Object.entries({ ...records, "enabled-addons": { "theme-colors": true } })) {
    await writeFile(join(home, "Orvel", `${name}.json`), JSON.stringify(record));
  }
  await release({ name: "theme-colors", productName: "Theme Colors", slug: "theme-colors", version: "1.2.0" });
  await release({ name: "log-lens", productName: "Log Lens", slug: "log-lens", version: "3.0.0" });
  orvel = await Orvel.start({ home, environment: outside.environment });
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(await orvel.nextWindow());
  await link("Add-ons").click();
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

test("an add-on of the library has a page, from which it is installed", async () => {
  await link("Log Lens").click();
  await page.getByRole("heading", { name: "Log Lens" }).waitFor();
  await page.getByText("Made with care.").waitFor();
  await page.getByText("The code of an Add-on runs with your rights").waitFor();
  expect(await link("Visit Website").getAttribute("href")).toBe("https://lantern.example");
  expect(await page.locator("a[href^=javascript]").count()).toBe(0);
  await link("Release notes").click();
  await page.getByText("First.").waitFor();

  const install = (await button("Install Add-on").elementHandle())!;
  await install.click();
  await button("Enable & relaunch").waitFor();
  // In the same element, the second half of a double click would relaunch the application.
  expect(await install.evaluate(({ isConnected }) => isConnected)).toBe(false);
  expect(await relaunchBanner().count()).toBe(0);
});

test("installed add-ons are switched on and off, and updated", async () => {
  await goTo("/listings/installed");
  await page.getByRole("heading", { name: "Update Available (1)" }).waitFor();
  // The services that sites run on are add-ons too, but users don't manage them here.
  const switches = page.getByRole("switch");
  expect(await switches.evaluateAll((all) => all.map((each) => each.getAttribute("aria-label")))).toEqual([
    "My own",
    "Theme Colors",
    "Log Lens",
  ]);

  await page.getByRole("switch", { name: "Log Lens" }).click();
  await relaunchBanner().waitFor();
  await page.getByRole("switch", { name: "Log Lens" }).click();
  await expect.poll(() => relaunchBanner().count()).toBe(0);
  expect(await orvel.readRecord("enabled-addons")).toEqual({ "theme-colors": true });

  await button("Update Theme Colors").click();
  await page.getByText("v1.2.0").waitFor();
  await page.getByRole("heading", { name: "Installed Add-ons (3)" }).waitFor();
  await relaunchBanner().waitFor();
});

test("the install button tells why an add-on can't be installed", async () => {
  await goTo("/addon/time-machine");
  await page.getByText("Time Machine requires Orvel >=99.0.0").waitFor();
  expect(await button("Install Add-on").isDisabled()).toBe(true);
  await button("Update to the Latest Version").waitFor();
  await goTo("/addon/draft");
  expect(await button("Not available").isDisabled()).toBe(true);
  await goTo("/addon/backups");
  await page.getByText("Required", { exact: true }).waitFor();
  expect(await button("Install Add-on").isDisabled()).toBe(true);
  await button("Install Add-on").hover();
  await button("Log in to your Orvel account").waitFor();

  const emit = (channel: string, value: unknown) =>
    page.evaluate(([name, argument]) => window.desktopShell.emit(name, argument), [channel, value] as const);
  await emit("appStateService:updated", { addonStatuses: { Backups: "installing" } } satisfies Partial<AppState>);
  await page.getByRole("progressbar", { name: "Installing..." }).waitFor();
  await emit("addonInstaller.Backups.update", 0.4);
  await expect.poll(() => page.getByRole("progressbar").getAttribute("aria-valuenow")).toBe("40");
});

test("an add-on that the catalogue doesn't know shows what its package says", async () => {
  await goTo("/addon/my%20own");
  await page.getByRole("heading", { name: "My own" }).waitFor();
  await page.getByText("MIT").waitFor();
  const lastQuery = outside.addonsCatalogue.listRequests("POST addonsCatalogue/").at(-1)!;
  expect(JSON.parse(lastQuery.body)).toHaveProperty("variables.slug", "my%20own");
});

test("without the catalogue, the installed add-ons still work", async () => {
  outside.addonsCatalogue.misbehave("POST addonsCatalogue/", "cut");
  await goTo("/listings");
  await page.getByText("Oops! We had some trouble loading the Add-ons page.").waitFor();
  await page.getByText("Please check your internet connection.").waitFor();
  await link("Installed").click();
  await page.getByRole("heading", { name: "Installed Add-ons (3)" }).waitFor();
  expect(await page.getByRole("switch").count()).toBe(3);
  await link("Library").click();
  outside.addonsCatalogue.behave();
  await button("Try again").click();
  await link("Log Lens").waitFor();
});

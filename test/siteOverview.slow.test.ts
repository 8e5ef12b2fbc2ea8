import { mkdir, rename, writeFile } from "node:fs/promises";
import { createServer, type Server } from "node:net";
import { join } from "node:path";
import type { Browser, Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { type AddedSite, addSite, findSite } from "./support/addSite.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { findFreePorts } from "./support/findFreePorts.ts";
import { reachDatabase } from "./support/reachDatabase.ts";
import { Orvel } from "./support/startOrvel.ts";

/** Makes WordPress believe that there is an update, which can't be downloaded. */
const updateOffer = `<?php add_filter('pre_http_request', function ($answer, $arguments, $url) {
  if (!str_contains($url, 'core/version-check')) return $answer;
  $update = ['response' => 'upgrade', 'current' => '99.1', 'version' => '99.1', 'locale' => 'en_US',
    'packages' => ['full' => 'http://127.0.0.1:9/x.zip'], 'php_version' => '5.6', 'mysql_version' => '5.0'];
  return ['headers' => [], 'body' => json_encode(['offers' => [$update]]), 'response' => ['code' => 200]];
}, 10, 3);`;

let outside: Outside<"servicePackages">;
let browser: Browser;
let orvel: Orvel;
let page: Page;
let shop: AddedSite;
/** Has the port that the router wants. */
let blocker: Server;

const row = (label: string) => page.locator("dl > div").filter({ has: page.locator("dt", { hasText: label }) });
const button = (name: string) => page.getByRole("button", { name, exact: true });
const banner = (text: string) => page.getByRole("status").or(page.getByRole("alert")).filter({ hasText: text });
const readSite = async () => ((await orvel.readRecord("sites")) as Record<string, SiteJSON>)[shop.id]!;
const updateSite = (changes: string) =>
  askOrvel(orvel, `mutation { updateSite(id: "${shop.id}", sitePartial: ${changes}) { id } }`);
const isRunning = () => button("Stop site").waitFor();

/** Only one banner is shown at a time, and the router's comes first. */
async function goToBanner(text: string): Promise<Locator> {
  const next = page.getByRole("button", { name: "Next message" });
  await expect
    .poll(
      async () => {
        if ((await banner(text).count()) === 0) await next.click({ timeout: 1000 }).catch(() => {});
        return await banner(text).count();
      },
      { timeout: 30_000, interval: 200 },
    )
    .toBe(1);
  return banner(text);
}

async function openPage(path = `site-info/${shop.id}`): Promise<void> {
  await page.evaluate((hash) => (location.hash = hash), `/main/${path}`);
}

beforeAll(async () => {
  const ports = await findFreePorts(2);
  blocker = createServer().listen(ports[0], "127.0.0.1");
  [outside, browser] = await Promise.all([startStandIns("servicePackages"), launchBrowser()]);
  await outside.servicePackages.offerPhp({ "8.9.1+1": "whole" });
  orvel = await Orvel.start({ environment: { ...outside.environment, ORVEL_ROUTER_PORTS: ports.join() } });
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(address);
  shop = await addSite(orvel, "shop");
  await openPage();
  await isRunning();
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
  blocker.close();
});

test("the keyboard alone changes the domain", async () => {
  await addSite(orvel, "bakery", { domain: "bakery.dev", skipWPInstall: true });
  await openPage();
  await button("Change").focus();
  await page.keyboard.press("Enter");
  await page.getByRole("dialog", { name: "Change site domain" }).waitFor();
  await page.keyboard.type("bakery.dev");
  await page.getByText("bakery.dev is already taken").waitFor();
  await page.keyboard.press("ControlOrMeta+A");
  await page.keyboard.type("store.local");
  await page.keyboard.press("Enter");
  await row("SSL").getByText("store.local.crt").waitFor();
  await row("Site domain").getByText("store.local", { exact: true }).waitFor();
  await isRunning();
  expect((await readSite()).domain).toBe("store.local");
});

test("another PHP is downloaded, and the site runs on it", async () => {
  const versions = page.getByRole("combobox", { name: "PHP version" });
  await versions.click();
  await page.getByRole("option", { name: "8.9.1" }).click();
  await button("Apply").click();
  await page
    .getByRole("dialog")
    .getByText(/downloading PHP 8.9.1 and \d+ MB/)
    .waitFor();
  await button("Apply changes").click();
  await expect.poll(async () => (await readSite()).services.php!.version, { timeout: 30_000 }).toBe("8.9.1");
  await isRunning();
  await expect.poll(() => versions.textContent()).toBe("8.9.1");
  expect(await button("Apply").count()).toBe(0);

  await row("PHP version").getByRole("button", { name: "Details" }).click();
  const findOpened = async () => (await orvel.acts()).find(({ act }) => act === "openExternal")?.args[0];
  await expect.poll(findOpened).toMatch(/\/orvel-phpinfo\.php$/);
  const { httpPort } = await findSite(orvel, "shop");
  const answer = await fetch(`http://localhost:${httpPort}/orvel-phpinfo.php`);
  expect(await answer.text()).toContain("phpinfo()");
});

test("one-click admin chooses the first administrator, and stays off when it is switched off meanwhile", async () => {
  const toggle = page.getByRole("switch", { name: "One-click admin" });
  const readChoice = async () => {
    const { oneClickAdminID, oneClickAdminDisplayName } = await readSite();
    return [oneClickAdminID, oneClickAdminDisplayName];
  };
  await toggle.click();
  await expect.poll(readChoice, { timeout: 30_000 }).toEqual([1, "ann"]);
  await expect.poll(() => page.getByRole("combobox", { name: "Administrator" }).textContent()).toBe("ann");
  await toggle.click();
  await expect.poll(readChoice).toEqual([null, null]);

  await toggle.click();
  await toggle.click();
  // The list of administrators arrives in this time.
  await page.waitForTimeout(3000);
  expect([await readChoice(), await toggle.isChecked()]).toEqual([[null, null], false]);

  // Whoever has not installed WordPress learns why it stays off.
  const program = join(shop.path, "app", "public", "wp-includes", "version.php");
  await rename(program, `${program}.away`);
  await toggle.click();
  await page.getByText("No administrator of shop was found").waitFor();
  await expect.poll(() => toggle.isChecked()).toBe(false);
  await rename(`${program}.away`, program);
});

test("one-click admin keeps the choice when people go on while the site starts", async () => {
  await button("Stop site").click();
  await button("Start site").waitFor();
  await page.getByRole("switch", { name: "One-click admin" }).click();
  await openPage("support");
  await expect.poll(async () => (await readSite()).oneClickAdminID, { timeout: 30_000 }).toBe(1);
  await openPage();
  await isRunning();
});

test("what others change shows at once", async () => {
  await updateSite('{ oneClickAdminID: 1, oneClickAdminDisplayName: "ann", xdebugEnabled: true }');
  await row("One-click admin").getByText("ann").waitFor();
  await expect.poll(() => page.getByRole("switch", { name: "Xdebug" }).isChecked()).toBe(true);
  await updateSite("{ oneClickAdminID: null, oneClickAdminDisplayName: null, xdebugEnabled: false }");
  await expect.poll(() => page.getByRole("switch", { checked: true }).count()).toBe(0);
});

test("an update of WordPress that changes nothing is no success", async () => {
  const plugins = join(shop.path, "app", "public", "wp-content", "mu-plugins");
  await mkdir(plugins, { recursive: true });
  await writeFile(join(plugins, "offer.php"), updateOffer);
  await openPage("support");
  await openPage();
  await button("Update to 99.1").click();
  await writeFile(join(plugins, "offer.php"), updateOffer.replaceAll("99.1", "1.0"));
  await button("Update to WordPress 99.1").click();
  await goToBanner("We ran into an issue when trying to update WordPress.");
  await expect.poll(() => row("WordPress version").getByRole("button").count(), { timeout: 30_000 }).toBe(0);

  await writeFile(join(plugins, "offer.php"), updateOffer);
  await page.evaluate(() => window.desktopShell.emit("refreshSiteVersions"));
  await button("Update to 99.1").click();
  await button("Update to WordPress 99.1").click();
  // WP-CLI needs a moment, in which the message of the last try is gone.
  await expect.poll(() => banner("We ran into an issue").count(), { interval: 20 }).toBe(0);
});

test("a banner that the user has closed for good stays away from its site", async () => {
  const { id } = await findSite(orvel, "bakery");
  await openPage(`site-info/${id}`);
  // It comes to the front when it is known.
  await banner("There is a port conflict").waitFor();
  const warning = await goToBanner('This site has ".dev" as its TLD');
  await warning.getByRole("button", { name: "Dismiss message" }).click();
  await expect.poll(() => orvel.readRecord("dismissed-banners").catch(() => undefined)).toEqual([`${id}-has-dev-tld`]);
  await openPage();
  await openPage(`site-info/${id}`);
  await banner("There is a port conflict").waitFor();
  expect(await page.getByRole("button", { name: "Next message" }).count()).toBe(0);
  await openPage();
});

test("WordPress that is elsewhere is brought back to the site's host", async () => {
  const { query } = await reachDatabase(orvel, await readSite());
  await query("UPDATE wp_options SET option_value = 'http://old.local' WHERE option_name IN ('home', 'siteurl')");
  await openPage("support");
  await openPage();
  const mismatch = await goToBanner("This site's WordPress URL settings do not match");
  await mismatch.getByRole("button", { name: "Fix it" }).click();
  await expect.poll(() => mismatch.count()).toBe(0);
  const readHome = () => query("SELECT option_value FROM wp_options WHERE option_name = 'home'");
  await expect.poll(readHome, { timeout: 30_000 }).toBe("http://store.local");
});

test("the router's trouble shows on pages that open later, and the site moves to localhost", async () => {
  await openPage("support");
  await openPage();
  await banner("There is a port conflict").getByRole("button", { name: "Use localhost" }).click();
  const { httpPort } = await findSite(orvel, "shop");
  await row("Site host").getByText(`localhost:${httpPort}`).waitFor();
  const { query } = await reachDatabase(orvel, await readSite());
  const readHome = () => query("SELECT option_value FROM wp_options WHERE option_name = 'home'");
  await expect.poll(readHome, { timeout: 30_000 }).toBe(`http://localhost:${httpPort}`);
  // On a busy machine, the checks behind the banners take longer than the second that is usual here.
  await expect.poll(() => page.getByRole("alert").allTextContents()).toEqual([]);
});

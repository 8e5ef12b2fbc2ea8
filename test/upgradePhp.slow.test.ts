import { readdir } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { findSite, jobEnded } from "./support/addSite.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { createSite } from "./support/createSite.ts";
import { Orvel } from "./support/startOrvel.ts";

/** Shows which program has made the page, and the process id of its server. */
const page = "<?php echo PHP_BINARY, ' ', posix_getppid();";

let outside: Outside<"servicePackages">;
let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
/** The version of PHP that ships. */
let shipped: string;

const listPackages = async () => {
  const names = await readdir(join(orvel.userDataPath, "vuzereror-services"));
  return names.filter((name) => name.startsWith("php-")).toSorted();
};

beforeAll(async () => {
  [outside, browser] = await Promise.all([startStandIns("servicePackages"), launchBrowser()]);
  orvel = await Orvel.start({ environment: outside.environment });
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  mainWindow = await browser.newPage();
  await mainWindow.goto(address);
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  for (const id of ["shop", "draft"]) await createSite(orvel, id, { "index.php": page });
  await askOrvel(orvel, 'mutation { startSite(id: "shop") { id } }');
  [, shipped = ""] = /-([\d.]+)/.exec((await listPackages())[0]!)!;
  await outside.servicePackages.offerPhp({
    [`${shipped}+99999999999999`]: "whole",
    "8.9.0+1": "broken",
    "8.9.1+1": "whole",
    "8.9.2+1": "whole",
    "8.9.3+1": "missing",
    "8.9.4+1": "endless",
  });
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

/** Requests an upgrade like the window. Resolves when the job is done. */
async function upgrade(oldBinVersion: string, newBinVersion: string, service = "php"): Promise<void> {
  const mutation = `mutation ($service: String!, $oldBinVersion: String!, $newBinVersion: String!) {
    upgradeVuzererorService(service: $service, oldBinVersion: $oldBinVersion, newBinVersion: $newBinVersion) { id }
  }`;
  const variables = { service, oldBinVersion, newBinVersion };
  const answer = await askOrvel<{ upgradeVuzererorService: { id: string } }>(orvel, mutation, variables);
  await jobEnded(orvel, answer.upgradeVuzererorService.id);
}

/** Returns the state of both sites, and what the running ones answer. */
async function describeSites(): Promise<string[]> {
  const describe = async (name: string) => {
    const { status, httpPort, services } = await findSite(orvel, name);
    const version = services.find((service) => service.name === "php")!.version;
    if (status !== "running") return `${status} ${version}`;
    const answer = await fetch(`http://localhost:${httpPort}/`).then((response) => response.text());
    return `${status} ${version} ${answer}`;
  };
  return await Promise.all([describe("shop"), describe("draft")]);
}

test("sites run on untouched when the new version does not come, or the user does not wait for it", async () => {
  const before = [await describeSites(), await listPackages()];
  await expect(upgrade(shipped, "8.9.3")).rejects.toThrow("status 404");
  expect([await describeSites(), await listPackages()]).toEqual(before);

  const outcome = upgrade(shipped, "8.9.4").catch((error: Error) => error.message);
  await mainWindow.evaluate(() => (location.hash = "/main/site-info/shop"));
  await mainWindow.getByRole("button", { name: "Cancel" }).click();
  expect(await outcome).toBe("download canceled");
  expect([await describeSites(), await listPackages()]).toEqual(before);
});

test("a new version or build that does not run goes again, and the sites keep what they have", async () => {
  const describeAll = async () => {
    // Remove the process ids, because the servers were restarted.
    const sites = (await describeSites()).map((text) => text.replace(/ \d+$/, ""));
    return [sites, await listPackages()];
  };
  const before = await describeAll();
  await expect(upgrade(shipped, "8.9.0")).rejects.toThrow("No site runs on PHP 8.9.0+1.");
  expect(await describeAll()).toEqual(before);

  const { routes } = outside.servicePackages;
  const whole = routes["GET staticFiles/linux.tar"]!;
  routes["GET staticFiles/linux.tar"] = routes["GET staticFiles/broken.tar"]!;
  await expect(upgrade(shipped, shipped)).rejects.toThrow(`No site runs on PHP ${shipped}+99999999999999.`);
  routes["GET staticFiles/linux.tar"] = whole;
  expect(await describeAll()).toEqual(before);
});

test("both sites move to newer builds and versions, and what nobody needs any more goes", async () => {
  const build = `${shipped}+99999999999999`;
  const moves = [
    { from: shipped, to: shipped, packageName: `php-${build}`, left: [`php-${build}`] },
    // This build stays, because new sites still get the version that ships.
    { from: shipped, to: "8.9.1", packageName: "php-8.9.1+1", left: [`php-${build}`, "php-8.9.1+1"] },
    { from: "8.9.1", to: "8.9.2", packageName: "php-8.9.2+1", left: [`php-${build}`, "php-8.9.2+1"] },
  ];
  for (const { from, to, packageName, left } of moves) {
    await upgrade(from, to);
    const [shop, draft] = await describeSites();
    expect(shop).toContain(`running ${to} ${join(orvel.userDataPath, "vuzereror-services", packageName)}/`);
    expect(draft).toBe(`halted ${to}`);
    expect(await listPackages()).toEqual(left);
  }
});

import { readFile, utimes, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { type AddedSite, addSite, findSite } from "./support/addSite.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { openAt } from "./support/openAt.ts";
import { Orvel } from "./support/startOrvel.ts";
import { createSignedInHome } from "./support/transferSite.ts";

let outside: Outside<"hosting" | "identity" | "olderHosting" | "transferExclusions">;
let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
/** Only the last test needs them. */
let shops: Promise<AddedSite>[];

vi.setConfig({ testTimeout: 120_000 });

beforeAll(async () => {
  outside = await startStandIns("hosting", "identity", "olderHosting", "transferExclusions");
  outside.hosting.misbehave("GET hosting/v1/installs", { status: 403 });
  outside.olderHosting.misbehave("GET olderHosting/api/v2/sites", { status: 503 });
  const home = await createSignedInHome(outside);
  browser = await launchBrowser();
  orvel = await Orvel.start({ home, environment: outside.environment });
  await answerConsent(orvel);
  mainWindow = await browser.newPage({ viewport: { width: 1200, height: 1400 } });
  await mainWindow.goto(await orvel.nextWindow());
  shops = ["shop", "stall"].map((name) => addSite(orvel, name));
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

const openRemoteSites = async () => {
  await mainWindow.getByRole("link", { name: "Connect", exact: true }).click();
  await mainWindow.getByRole("link", { name: "Hosting platforms" }).click();
};
/** Without the sidebar. */
const page = () => mainWindow.getByRole("main");
const remoteSite = (name: string) => mainWindow.getByRole("article", { name });
const button = (name: string) => mainWindow.getByRole("button", { name });
const choose = async (field: string, option: string) => {
  await mainWindow.getByRole("combobox", { name: field }).click();
  await mainWindow.getByRole("option", { name: option }).click();
};
const listNames = () => mainWindow.getByRole("article").evaluateAll((all) => all.map((each) => each.ariaLabel));

test("nobody is told that they have no sites when no platform has answered", async () => {
  await openRemoteSites();
  await mainWindow.getByText(/trouble loading sites from \w+ and \w+\./).waitFor();
  await button("Dismiss message").click();
  await mainWindow.getByText("Your hosting account can’t be reached right now.").waitFor();
  expect(await mainWindow.getByRole("main").textContent()).not.toContain("have any hosted sites!");
  outside.hosting.behave();
  await mainWindow.getByRole("link", { name: "Cloud storage" }).click();
});

test("sites of both platforms are listed and searched, and a platform that fails doesn't hide the other", async () => {
  await openRemoteSites();
  await remoteSite("Harbour Bakery").waitFor();
  await mainWindow.getByText("We had trouble loading sites from Tarnwell.").waitFor();
  const listRequests = () => outside.olderHosting.listRequests("GET olderHosting/api/v2/sites");
  const { length } = listRequests();
  await button("Retry").click();
  await expect.poll(() => listRequests().length).toBeGreaterThan(length);
  await button("Retry").waitFor();
  outside.olderHosting.behave();
  // The platform has just begun to make this one.
  const unfinished = { id: 20, name: "Soap Lab", status: "new", wordpress: null, server: null, avatars: null };
  const sites = outside.olderHosting.sites as Map<string, object>;
  sites.set("sites/20", { ...sites.get("sites/15"), ...unfinished });
  // The page asks anew when it opens, and then nothing is wrong any more.
  await mainWindow.getByRole("link", { name: "Cloud storage" }).click();
  await openRemoteSites();
  await remoteSite("Candle Works").waitFor();
  await remoteSite("Soap Lab").getByText("Spinning Up...").waitFor();
  expect(await button("Retry").count()).toBe(0);

  const search = mainWindow.getByRole("searchbox", { name: "Connect" });
  await search.fill("harbour bakry");
  await expect.poll(listNames).toEqual(["Harbour Bakery"]);
  await search.fill("lighthouse");
  await mainWindow.getByText("No results found for “lighthouse”").waitFor();
  await button("Clear search terms").click();
  const all = await listNames();
  expect(all.length).toBeGreaterThan(10);
  await search.fill("lighthouse");
  await button("Clear search terms").click();
  // Nothing of the search may follow later.
  await mainWindow.waitForTimeout(600);
  expect(await listNames()).toEqual(all);
});

test("a remote site is pulled into a new one, also when the first try can't start", async () => {
  await writeFile(join(outside.hosting.gateway.getPublicPath("harbourbakery"), "index.php"), "Fresh <?= 'bread' ?>");
  await openRemoteSites();
  await remoteSite("Harbour Bakery").getByRole("button", { name: "Pull to Orvel" }).click();
  const pull = button("Connect & pull site");
  expect(await pull.isDisabled()).toBe(true);
  await mainWindow.keyboard.press("Escape");
  await remoteSite("Harbour Bakery").getByRole("button", { name: "Pull to Orvel" }).click();
  await choose("Select environment", "Production");
  outside.hosting.misbehave("GET hosting/v1/installs/:id", { status: 404 });
  await pull.click();

  await mainWindow.getByText("We ran into an issue when pulling from Veltrane.").waitFor();
  // Who opens the window later finds it too.
  await mainWindow.reload();
  const failures = outside.hosting.listRequests("GET hosting/v1/installs/:id").length;
  await button("Try again").click();
  await expect.poll(() => outside.hosting.listRequests("GET hosting/v1/installs/:id")).toHaveLength(failures + 1);
  outside.hosting.behave();
  // Nobody may remember the failure, for example after a restart.
  await page().getByRole("button", { name: "Dismiss message" }).click();
  await mainWindow.getByText("This site is still empty.").waitFor();
  await page().getByRole("button", { name: "Pull", exact: true }).click();
  await mainWindow.getByText("Pull complete!").waitFor({ timeout: 60_000 });
  const { httpPort, path } = await findSite(orvel, "Harbour Bakery");
  expect(path).toBe("~/Orvel Sites/harbour-bakery");
  expect((await openAt(httpPort, "http://harbour-bakery.local/")).text).toBe("Fresh bread");
  // Nobody has asked to replace the live database.
  await button("Push changes").click();
  await mainWindow.getByText("This replaces the files of Harbour Bakery, Production.").waitFor();
  await mainWindow.keyboard.press("Escape");

  await openRemoteSites();
  await remoteSite("Harbour Bakery").getByText("Connected to Harbour Bakery").waitFor();
  await button("Connection of Harbour Bakery").click();
  await mainWindow.getByRole("menuitem", { name: "Disconnect" }).click();
  await remoteSite("Harbour Bakery").getByRole("button", { name: "Pull to Orvel" }).waitFor();
});

test.each(["Rye Club", "Letter Press"])(
  "%s takes the place of an existing site, of which people are told before",
  async (name) => {
    const { hosting, olderHosting } = outside;
    const isOlder = name === "Letter Press";
    const remotePath = isOlder
      ? olderHosting.getPlace("sites/15").publicPath
      : hosting.gateway.getPublicPath("ryeclub");
    const site = await shops[isOlder ? 1 : 0]!;
    await writeFile(join(remotePath, "menu.txt"), "Rye");
    // What was changed here later is replaced too, or both sites would be mixed.
    await utimes(join(remotePath, "menu.txt"), 1, 1);
    await writeFile(join(site.path, "app", "public", "menu.txt"), "Rolls");
    await openRemoteSites();
    await remoteSite(name).getByRole("button", { name: "Pull to Orvel" }).click();
    await mainWindow.getByRole("link", { name: "Pull to existing" }).click();
    await choose("Where should we put this site?", site.name);
    await mainWindow.getByText(`This replaces the files and database of ${site.name} on this computer.`).waitFor();
    await choose("Select environment", "Production");
    await button("Connect & Pull Site").click();
    // From here on, the main process does without the window.
    await mainWindow.reload();
    await expect
      .poll(() => orvel.readRecord(`connect-events-${site.id}`).catch(() => []), { timeout: 60_000 })
      .toHaveLength(1);
    expect(await readFile(join(site.path, "app", "public", "menu.txt"), "utf8")).toBe("Rye");
    const connection = isOlder
      ? { hostId: "tarnwell", remoteSiteId: "15" }
      : { hostId: "vel", remoteSiteId: "site-ryeclub" };
    expect(await orvel.readRecord("sites")).toMatchObject({ [site.id]: { hostConnections: [connection] } });
  },
);

import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { findFreePorts } from "./support/findFreePorts.ts";
import { openAt } from "./support/openAt.ts";
import { Orvel } from "./support/startOrvel.ts";

const steps = "/main/create-site/new-site";

let outside: Outside<"servicePackages">;
let browser: Browser;
let orvel: Orvel;
let page: Page;
let routerPort: number;

// Creating a site takes long enough for the usual limit to be tight on a busy machine.

beforeAll(async () => {
  outside = await startStandIns("servicePackages");
  await outside.servicePackages.offerPhp({ "8.3.99+1": "whole", "8.5.99+1": "endless" });
  const routerPorts = await findFreePorts(2);
  routerPort = routerPorts[0]!;
  orvel = await Orvel.start({ environment: { ...outside.environment, ORVEL_ROUTER_PORTS: routerPorts.join() } });
  browser = await launchBrowser();
  page = await browser.newPage({ viewport: { width: 1000, height: 650 } });
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await page.goto(address);
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

const route = () => page.evaluate(() => location.hash.slice(1));
const goTo = (path: string) => page.evaluate((hash) => (location.hash = hash), path);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByRole("textbox", { name, exact: true });
const dialog = (name: string) => page.getByRole("dialog", { name });
const listErrors = async () => (await orvel.acts()).filter(({ act }) => act === "errorBox").map(({ args }) => args);
const listSites = async () => Object.values((await orvel.readRecord("sites")) as Record<string, SiteJSON>);

async function openDetails(name: string): Promise<void> {
  await goTo("/main");
  await goTo(steps);
  await field("Site Name").fill(name);
  await page.getByText("Advanced options").click();
}

async function pick(select: string, option: string | RegExp): Promise<void> {
  await page.getByRole("combobox", { name: select }).click();
  await page.getByRole("option", { name: option, exact: true }).click();
}

/** Runs in the page. Of the next two requests for a list of downloads, the first is answered last. */
function holdFirstAnswer(): void {
  const { desktopShell } = window;
  const send = desktopShell.send.bind(desktopShell);
  const held: [string, ...unknown[]][] = [];
  let answers = 0;
  desktopShell.send = (...message) => {
    if (message[0] !== "vuzererorServices:getRequiredDownloads") return send(...message);
    const { successReplyChannel } = message[1] as { successReplyChannel: string };
    desktopShell.on(successReplyChannel, () => {
      document.body.dataset.answers = String(++answers);
      if (answers === 1) send(...held[0]!);
    });
    held.push(message);
    if (held.length > 1) send(...message);
  };
}

test("a newcomer gets to a running site by keyboard alone", async () => {
  await page.getByRole("link", { name: "Create a new site" }).press("Enter");
  await page.getByRole("heading", { name: "Create a site" }).waitFor();
  await page.keyboard.press("Enter");
  await field("Site Name").waitFor();
  await page.keyboard.type("My  Bakery!");
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "Choose your environment" }).waitFor();
  await page.keyboard.press("Enter");
  await field("WordPress username").waitFor();
  await page.keyboard.type("ann");
  await page.keyboard.press("Tab");
  await page.keyboard.type("bread");
  await page.keyboard.press("Enter");
  await button("Stop site").waitFor({ timeout: 40_000 });

  const [site] = await listSites();
  expect(site).toMatchObject({
    name: "My  Bakery!",
    domain: "my-bakery.local",
    path: "~/Orvel Sites/my-bakery",
    environment: "tarnwell",
  });
  expect(await route()).toBe(`/main/site-info/${site!.id}`);
  expect((await openAt(routerPort, "http://my-bakery.local/")).text).toContain("<title>My  Bakery!");
  expect(orvel.output).not.toContain("bread");
});

test("whoever comes past a way that is closed can choose the one above it", async () => {
  await goTo("/main/create-site");
  const find = async (name: string) => {
    const { x, y, width, height } = (await page.getByText(name, { exact: true }).boundingBox())!;
    return [x + width / 2, y + height / 2] as const;
  };
  const [closed, open] = [await find("Create from backup"), await find("Create from a Blueprint")];
  await page.mouse.move(...closed);
  await page.mouse.move(...open, { steps: 5 });
  await page.mouse.click(...open);
  expect(await page.getByRole("radio", { checked: true }).getAttribute("data-key")).toBe("create-site/from-blueprint");
});

test("what a site can't have is refused with a reason, and all that was typed stays", async () => {
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  const before = (await listErrors()).length;
  await openDetails("Shop");
  const refused = [
    ["Orvel site domain", "MY-bakery.Local", "Invalid Domain", "already taken"],
    ["Orvel site domain", `${"a".repeat(64)}.local`, "Invalid Domain", "not a valid local domain"],
    ["Site Name", "my  BAKERY!", "Invalid Name", "already taken"],
    ["Orvel site path", "~/", "Invalid Path", "home folder"],
    ["Orvel site path", "~/Orvel Sites/my-bakery/app/shop", "Invalid Path", "inside another site"],
  ] as const;
  for (const [index, [name, value, title, reason]] of refused.entries()) {
    const old = await field(name).inputValue();
    await field(name).fill(value);
    await button("Continue").click();
    await expect
      .poll(async () => (await listErrors())[before + index])
      .toEqual([title, expect.stringContaining(reason)]);
    expect([await field(name).inputValue(), await route()]).toEqual([value, steps]);
    await field(name).fill(old);
  }
  await field("Orvel site path").fill("~/Orvel Sites/shop");
  await button("Continue").click();
  await expect.poll(route).toBe(`${steps}/environment`);
});

test("each step leads back to the one before, with everything as it was", async () => {
  await openDetails("Shop");
  await button("Continue").click();
  await expect.poll(route).toBe(`${steps}/environment`);
  await button("Continue").click();
  await field("WordPress username").fill("ann");
  const back: string[] = [];
  for (let step = 0; step < 3; step++) {
    await button("Go back").click();
    back.push(await route());
  }
  expect(back).toEqual([`${steps}/environment`, steps, "/main/create-site"]);
  await button("Continue").click();
  expect(await field("Site Name").inputValue()).toBe("Shop");
  await button("Continue").click();
  await expect.poll(route).toBe(`${steps}/environment`);
  await button("Continue").click();
  expect(await field("WordPress username").inputValue()).toBe("ann");
});

test("a site that the main process refuses can be corrected", async () => {
  await openDetails("Shop");
  await button("Continue").click();
  await expect.poll(route).toBe(`${steps}/environment`);
  await button("Continue").click();
  await field("WordPress username").fill("Иван");
  await field("WordPress password").fill("bread");
  await button("Add Site").click();
  await expect
    .poll(async () => (await listErrors()).at(-1))
    .toEqual(["Uh-oh! Unable to add site.", expect.stringContaining("Иван")]);
  await expect.poll(() => button("Add Site").isEnabled()).toBe(true);
  expect([await listSites(), await route()]).toEqual([[expect.anything()], `${steps}/wordpress`]);
});

test("Escape closes what opened last, and the sheet only when nothing else is open", async () => {
  await orvel.answerDialogs([]);
  await goTo("/main");
  await goTo(`${steps}/wordpress`);
  await field("WordPress username").fill("ann");
  await field("WordPress password").fill("bread");
  await page.getByText("Advanced options").click();
  await page.getByRole("combobox", { name: "Multisite" }).click();
  await page.keyboard.press("Escape");
  await field("WordPress e-mail").fill("nobody");
  await button("Add Site").click();
  await page.getByRole("alertdialog", { name: "Error" }).waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("alertdialog").waitFor({ state: "detached" });
  expect(await field("WordPress e-mail").inputValue()).toBe("nobody");

  await mkdir(join(orvel.home, "notes"));
  await writeFile(join(orvel.home, "notes", "todo.txt"), "");
  await openDetails("Notes");
  await field("Orvel site path").fill("~/notes");
  await button("Continue").click();
  const question = dialog("This path has existing files that may be overwritten.");
  await question.waitFor();
  await page.keyboard.press("Escape");
  await question.waitFor({ state: "detached" });
  expect([await route(), await field("Orvel site path").inputValue()]).toEqual([steps, "~/notes"]);

  // An answer after the sheet has closed leads nowhere.
  await button("Continue").click();
  await question.waitFor();
  await goTo("/main");
  await dialog("Create a site").waitFor({ state: "detached" });
  await button("Use path and overwrite files").click();
  await question.waitFor({ state: "detached" });
  expect(await route()).toBe("/main");

  // Neither does the end of a deletion that was still going on.
  await openDetails("Notes");
  const [bakery] = await listSites();
  await page.evaluate((siteId) => window.desktopShell.emit("unselectSite", siteId), bakery!.id);
  expect(await field("Site Name").inputValue()).toBe("Notes");
  await field("Site Name").press("Escape");
  await dialog("Create a site").waitFor({ state: "detached" });
  await goTo(steps);
  expect(await field("Site Name").inputValue()).toBe("");
});

test("add-ons add flows, options and steps", async () => {
  await page.evaluate(() => {
    const add = (hook: string, callback: unknown) =>
      registeredHooks!.filters.set(hook, [{ callback: callback as () => unknown, priority: 10 }]);
    add("CreateSite:RadioOptions", (options: object) => ({ ...options, "create-site/magic": { label: "By magic" } }));
    add("CreateSite:Steps", function (this: { selectedCreateSiteFlow: string }, list: object[]) {
      const path = "/main/create-site/magic";
      const component = () => `Abracadabra, ${this.selectedCreateSiteFlow}`;
      return [...list, { key: "magic", path, name: "Say it", component }];
    });
  });
  await goTo("/main/create-site");
  await page.getByRole("radio", { name: "By magic" }).press(" ");
  await page.keyboard.press("Enter");
  await page.getByText("Abracadabra, create-site/magic").waitFor();
  expect(await page.getByRole("listitem").filter({ hasText: "Say it" }).getAttribute("aria-current")).toBe("step");
  await page.evaluate(() => registeredHooks!.filters.clear());
});

test("only the newest choice says what is downloaded, and the download can be cancelled", async () => {
  await openDetails("Late");
  await button("Continue").click();
  await page.getByRole("radio", { name: "Custom" }).click();
  await pick("Web server", /^nginx/i);
  await pick("Database", /^MariaDB/);
  await page.evaluate(holdFirstAnswer);
  await pick("PHP version", "8.3.99");
  // The version that ships.
  await pick("PHP version", /^\d+\.\d+\.(?!99)/);
  await page.waitForFunction(() => document.body.dataset.answers === "2");
  expect(await page.getByText("Heads up!").count()).toBe(0);

  await pick("PHP version", "8.5.99");
  await page.getByText("Heads up! We'll need to download").waitFor();
  await button("Continue").click();
  await field("WordPress username").fill("ann");
  await field("WordPress password").fill("bread");
  await button("Add Site").click();
  await page.getByRole("main").getByRole("button", { name: "Cancel" }).click();
  await expect.poll(async () => (await listSites()).map(({ name }) => name)).toEqual(["My  Bakery!"]);
  await expect.poll(route).toBe("/main");
});

test("the page of a site whose PHP was downloaded for it has nothing left to apply", async () => {
  await openDetails("Late");
  await button("Continue").click();
  await page.getByRole("radio", { name: "Custom" }).click();
  await pick("Web server", /^nginx/i);
  await pick("Database", /^MariaDB/);
  await pick("PHP version", "8.3.99");
  await button("Continue").click();
  await field("WordPress username").fill("ann");
  await field("WordPress password").fill("bread");
  await button("Add Site").click();
  await button("Stop site").waitFor({ timeout: 40_000 });
  await page.getByRole("switch", { name: "Xdebug" }).waitFor();
  await expect.poll(() => button("Apply").count()).toBe(0);
});

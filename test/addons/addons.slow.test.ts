import { cp, mkdir, mkdtemp, readdir, readFile, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { create } from "tar";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { AppState } from "../../app/shared/types/AppState.ts";
import type { BlockingPageShell } from "../../app/shell/shell.ts";
import { type Outside, startStandIns } from "../standIns/startStandIns.ts";
import { answerConsent } from "../support/answerConsent.ts";
import { launchBrowser } from "../support/browser.ts";
import { Orvel } from "../support/startOrvel.ts";

let browser: Browser;
let outside: Outside<"addonsCatalogue">;
let home: string;
let orvel: Orvel;
let page: Page;
let openedWindows = 0;

const notebook = join(import.meta.dirname, "notebook");

/** Opens the application's next window, also when it has relaunched itself. */
async function openNextWindow(): Promise<Page> {
  const findAddress = () => [...orvel.output.matchAll(/{"window":"app","address":"([^"]+)"}/g)][openedWindows]![1]!;
  const address = await vi.waitFor(findAddress, { timeout: 30_000 });
  openedWindows++;
  const opened = await browser.newPage();
  await opened.goto(address);
  await opened.getByRole("navigation", { name: "Orvel Task Sidebar" }).waitFor();
  return opened;
}

const getState = () =>
  page.evaluate(() => (window.desktopShell as BlockingPageShell).sendSync("appStateService:getState") as AppState);
const send = (channel: string, ...args: unknown[]) =>
  page.evaluate(([name, values]) => window.desktopShell.send(name, ...values), [channel, args] as const);
const invoke = (channel: string, ...args: unknown[]) =>
  page.evaluate(([name, values]) => window.desktopShell.invoke(name, ...values), [channel, args] as const);

/** Packs the add-on like its author would, in this version. */
async function pack(version: string): Promise<string> {
  const folder = join(home, `notebook-${version}`);
  await cp(notebook, join(folder, "package"), { recursive: true });
  const manifestPath = join(folder, "package", "package.json");
  const manifest = JSON.parse(await readFile(manifestPath, "utf8")) as object;
  await writeFile(manifestPath, JSON.stringify({ ...manifest, version }));
  const archive = join(home, `notebook-${version}.tgz`);
  await create({ cwd: folder, gzip: true, file: archive }, ["package"]);
  return archive;
}

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "orvel-"));
  await mkdir(join(home, "Orvel"));
  [browser, outside] = await Promise.all([launchBrowser(), startStandIns("addonsCatalogue")]);
  const records = {
    "addon-api-settings": { addonsGraphqlURL: outside.endpoints.addonsCatalogue },
    "data-collection": { enabled: false },
    "error-reporting": { enabled: false },
    sites: { shop: { id: "shop", name: "Shop", path: "~/shop", domain: "shop.local" } },
  };
  for (const [name, data] of Object.entries(records)) {
    await writeFile(join(home, "Orvel", `${name}.json`), JSON.stringify(data));
  }
  orvel = await Orvel.start({ home });
  page = await openNextWindow();
});
afterAll(async () => {
  await browser?.close();
  await outside?.[Symbol.asyncDispose]();
  await endRelaunched();
  await orvel?.[Symbol.asyncDispose]();
});

/** A relaunched application is no child of this process. */
async function endRelaunched(): Promise<void> {
  for (const pid of await readdir("/proc")) {
    const environment = await readFile(join("/proc", pid, "environ"), "utf8").catch(() => "");
    if (Number(pid) !== process.pid && environment.includes(`XDG_CONFIG_HOME=${home}\0`)) process.kill(Number(pid));
  }
}

test("an add-on is installed from disk, switched on, used, updated and removed", { timeout: 90_000 }, async () => {
  await send("addonInstallerService:installFromDisk", await pack("1.0.0"));
  await expect
    .poll(async () => (await getState()).addons)
    .toContainEqual(expect.objectContaining({ name: "@maker/notebook", version: "1.0.0" }));
  expect((await getState()).enabledAddons).toEqual({});
  await invoke("addonInstallerService:enable", { name: "@maker/notebook" });
  await invoke("addonInstallerService:relaunch");

  const downloadUrl = outside.addonsCatalogue.offerPackage("notebook", await pack("1.1.0"));
  const release = { version: "1.1.0", orvelRequirement: ">=5.0.0", downloadUrl };
  outside.addonsCatalogue.addons = [{ slug: "notebook", npmPackageName: "@maker/notebook", releases: [release] }];
  page = await openNextWindow();
  await page.getByRole("link", { name: "Add-ons" }).getByText("1").waitFor();
  await page.evaluate(() => (location.hash = "/main/site-info/shop/notebook"));
  await page.getByRole("heading", { name: "Notebook" }).waitFor();
  await page.evaluate(() => (location.hash = "/main/note"));
  await page.getByRole("heading", { name: "This page doesn’t exist" }).waitFor();
  await page.evaluate(() => (location.hash = "/main/notebook"));
  await page.getByRole("heading", { name: "Notebook" }).waitFor();
  await page.getByLabel("Note").fill("Renew the certificate");
  await page.getByRole("button", { name: "Add" }).click();
  await page.getByRole("button", { name: "Keep it" }).click();
  await page.getByRole("listitem").getByText("Renew the certificate").waitFor();
  await page.getByText("Exported: Renew the certificate").waitFor();
  expect(await page.locator(".notebook").evaluate((element) => getComputedStyle(element).padding)).toBe("32px");
  expect(await orvel.readRecord("@maker/notebook")).toEqual(["Renew the certificate"]);

  await send("addonInstallerService:update", "@maker/notebook", release);
  await expect.poll(async () => (await getState()).updatedAddons).toEqual(["@maker/notebook"]);
  await invoke("addonInstallerService:relaunch");

  page = await openNextWindow();
  await page.evaluate(() => (location.hash = "/settings/notebook"));
  const picture = page.getByAltText("Notebook 1.1.0");
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(24);
  await page.getByText("1 notes").waitFor();

  await send("addonInstallerService:uninstall", { name: "@maker/notebook" });
  page = await openNextWindow();
  expect((await getState()).addons.filter(({ name }) => name === "@maker/notebook")).toEqual([]);
  expect(await readdir(join(home, "Orvel", "addons"))).toEqual([]);
});

/** Writes the files that the guide for authors shows. */
async function followGuide(folder: string): Promise<void> {
  const guide = await readFile(join(import.meta.dirname, "..", "..", "docs", "addons.md"), "utf8");
  const examples = [...guide.matchAll(/^```(?:json|js|css)\n(.*?)^```/gms)].map(([, code]) => code!);
  await mkdir(folder);
  for (const [index, name] of ["package.json", "main.js", "window.js", "notes.css"].entries()) {
    await writeFile(join(folder, name), examples[index]!);
  }
}

test("authors link their working folders, and the example of their guide works", async () => {
  const authorsHome = await mkdtemp(join(tmpdir(), "orvel-"));
  const settings = join(authorsHome, "Orvel");
  await mkdir(join(settings, "addons"), { recursive: true });
  await followGuide(join(authorsHome, "notes"));
  await symlink(join(authorsHome, "notes"), join(settings, "addons", "notes"));
  await symlink(notebook, join(settings, "addons", "notebook"));
  await writeFile(join(settings, "enabled-addons.json"), '{"@maker/notebook":true,"orvel-notes":true}');
  await cp(join(home, "Orvel", "sites.json"), join(settings, "sites.json"));
  await using application = await Orvel.start({ home: authorsHome });
  await answerConsent(application);
  const window = await browser.newPage();
  await window.goto(await application.nextWindow());
  await window.getByRole("navigation", { name: "Orvel Task Sidebar" }).waitFor();

  await window.evaluate(() => (location.hash = "/settings/notebook"));
  const picture = window.getByAltText("Notebook 1.0.0");
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(24);

  await window.evaluate(() => (location.hash = "/main/site-info/shop"));
  const link = window.getByRole("link", { name: "Notes about Shop" });
  await link.waitFor();
  const [ownRow, addonRow] = await window.locator("dt", { hasText: /^(Site domain|Notes)$/ }).evaluateAll((labels) =>
    labels.map((label) => {
      const { left, width, height } = label.getBoundingClientRect();
      return {
        left,
        width,
        height,
        rowHeight: label.parentElement!.offsetHeight,
        color: getComputedStyle(label).color,
      };
    }),
  );
  expect(addonRow).toEqual(ownRow);
  await link.click();
  await window.getByRole("heading", { name: "Notes" }).waitFor();
  const readPadding = () => window.locator(".notes").evaluate((element) => getComputedStyle(element).padding);
  await expect.poll(readPadding).toBe("32px");
});

/** Installs an add-on with this code in its only file, and switches it on. */
async function install(home: string, name: string, entry: "main" | "renderer", code: string): Promise<void> {
  const folder = join(home, "Orvel", "addons", name);
  await mkdir(folder, { recursive: true });
  const manifest = { name, productName: name, version: "1.0.0", [entry]: "index.js" };
  await writeFile(join(folder, "package.json"), JSON.stringify(manifest));
  await writeFile(join(folder, "index.js"), code);
  const path = join(home, "Orvel", "enabled-addons.json");
  const enabled = JSON.parse(await readFile(path, "utf8").catch(() => "{}")) as object;
  await writeFile(path, JSON.stringify({ ...enabled, [name]: true }));
}

/** The code of an add-on that shows what this function draws at the top of the list of sites. */
const draws = (component: string) => `
  const { createElement, use } = require("react");
  const Content = ${component};
  module.exports = ({ hooks }) => hooks.addContent("stylesheets", () => createElement(Content));`;

test(
  "add-ons that fail or hang harm no other, and one that blocks everything is switched off",
  { timeout: 90_000 },
  async () => {
    const faultyHome = await mkdtemp(join(tmpdir(), "orvel-"));
    await mkdir(join(faultyHome, "Orvel"));
    for (const record of ["error-reporting", "data-collection"]) {
      await writeFile(join(faultyHome, "Orvel", `${record}.json`), '{"enabled":false}');
    }
    await install(faultyHome, "a-throws", "renderer", "throw new Error();");
    await install(faultyHome, "b-invalid", "renderer", "const = 1;");
    await install(
      faultyHome,
      "c-hook",
      "renderer",
      `module.exports = ({ hooks }) => hooks.addContent("stylesheets", () => nothing);`,
    );
    await install(faultyHome, "d-draws", "renderer", draws("() => { throw new Error(); }"));
    await install(faultyHome, "e-waits", "renderer", draws("() => use(new Promise(() => {}))"));
    await install(faultyHome, "f-loops", "renderer", draws("() => { for (;;); }"));
    await install(faultyHome, "g-works", "renderer", draws(`() => createElement("p", null, "Still here")`));
    await install(faultyHome, "h-blocks", "main", "for (;;);");

    const blocked = await Orvel.start({ home: faultyHome });
    await blocked.printed("h-blocks");
    // On a signal, it would end in its own way, which it can't any more.
    blocked.process.kill("SIGKILL");
    await blocked.ended();

    await using faulty = await Orvel.start({ home: faultyHome });
    await faulty.answerDialogs([{ act: "errorBox", answer: null }]);
    const address = await faulty.nextWindow();
    const context = await browser.newContext();
    const hanging = await context.newPage();
    await hanging.goto(address, { waitUntil: "commit" });
    await expect.poll(() => faulty.readRecord("enabled-addons"), { timeout: 30_000 }).not.toHaveProperty("f-loops");

    // In the application's own browser, the window loads again by itself.
    const again = await context.newPage();
    await again.goto(address.replace(/\?.*/, ""));
    await again.getByText("Still here").waitFor();
    await again.getByRole("link", { name: "Add-ons" }).waitFor();
    const titles = async () => (await faulty.acts()).map(({ args }) => args[0]);
    const switchedOff = ["h-blocks", "a-throws", "b-invalid", "f-loops"].map(
      (name) => `The add-on ${name} was switched off`,
    );
    await expect.poll(titles).toEqual(switchedOff);
  },
);

import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { IpcEvents } from "../app/shared/ipc/messages.ts";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { type AddedSite, addSite, findSite } from "./support/addSite.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { findFreePorts } from "./support/findFreePorts.ts";
import { openAt } from "./support/openAt.ts";
import { Orvel } from "./support/startOrvel.ts";

const packagesPath = join(import.meta.dirname, "..", "extraResources", "vuzereror-services");
const wpCredentials = { adminUsername: "ann", adminPassword: "bread", adminEmail: "ann@example.test" };
const password = ` it's "$HOME" \`id\` Schlüssel `;

let outside: Outside<"servicePackages">;
let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
let routerPort: number;
let shop: AddedSite;

beforeAll(async () => {
  outside = await startStandIns("servicePackages");
  const routerPorts = await findFreePorts(2);
  routerPort = routerPorts[0]!;
  orvel = await Orvel.start({ environment: { ...outside.environment, ORVEL_ROUTER_PORTS: routerPorts.join() } });
  browser = await launchBrowser();
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  shop = await addSite(orvel, "shop", { wpAdminPassword: password });
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

/** Reads a page's title through the router, like a visitor. */
async function readTitle(url: string): Promise<string | undefined> {
  const { text } = await openAt(routerPort, url);
  return /<title>(.*)<\/title>/.exec(text)?.[1];
}

/** Sends a message like the main window. */
function send<Channel extends "addSite" | "deleteSite" | "deleteSites" | "SiteProvisionerService:swapServiceMain">(
  channel: Channel,
  ...args: IpcEvents[Channel]
): Promise<void> {
  return mainWindow.evaluate(([name, values]) => window.desktopShell.send(name, ...values), [channel, args] as const);
}

const listErrors = async () => (await orvel.acts()).filter(({ act }) => act === "errorBox").map(({ args }) => args);

/** Whether the site runs with this version of a service. */
async function runsOn(serviceName: string, version: string): Promise<boolean> {
  const { status, services } = await findSite(orvel, "shop");
  return status === "running" && services.some((each) => each.name === serviceName && each.version === version);
}

/** Returns the package of a service. Only one version ships. */
async function findShipped(name: string): Promise<string> {
  const [folder] = (await readdir(packagesPath)).filter((entry) => entry.startsWith(`${name}-`));
  return folder!;
}

test("until a new site has its database, nobody can install WordPress there", async () => {
  const statuses = new Set<number>();
  let isMade = false;
  const making = addSite(orvel, "bakery").finally(() => (isMade = true));
  while (!isMade) {
    const port = await findSite(orvel, "bakery").then(
      ({ httpPort }) => httpPort,
      () => undefined,
    );
    const page = port && (await openAt(port, `http://localhost:${port}/wp-admin/install.php`).catch(() => undefined));
    // At first, WordPress is not there yet, or the web server waits for PHP. At last, it is installed.
    const isOpen = page && ![404, 502].includes(page.status) && !page.text.includes("already installed WordPress");
    if (isOpen) statuses.add(page.status);
  }
  const { id, httpPort } = await making;
  expect([...statuses]).toEqual([503]);
  expect((await openAt(httpPort, `http://localhost:${httpPort}/`)).status).toBe(200);
  // Some sites stay without a database, and any page in the browser could send the form to them.
  const install = (origin: string) =>
    openAt(httpPort, `http://localhost:${httpPort}/wp-admin/install.php`, {}, { origin });
  const origins = ["null", "http://localhost:1", `http://localhost:${httpPort}`];
  const answers = await Promise.all(origins.map(install));
  expect(answers.map(({ status }) => status)).toEqual([403, 403, 200]);
  await send("deleteSite", { site: { id }, trashFiles: true });
  await expect.poll(() => orvel.readRecord("sites")).not.toHaveProperty(id);
});

test("a new site answers on its domain, its administrator signs in, and its mails are caught", async () => {
  expect(await readTitle("http://shop.local/")).toBe("shop");
  expect(await readTitle("http://shop.local/hello-world/")).toBe("Hello world! &#8211; shop");
  // Otherwise browsers would go on following it after the site has got another address.
  const redirect = await openAt(routerPort, "http://shop.local/hello-world");
  expect([redirect.status, redirect.headers["cache-control"]]).toEqual([301, "no-cache"]);
  const signIn = async (pwd: string) => {
    const { headers } = await openAt(routerPort, "http://shop.local/wp-login.php", { log: "ann", pwd });
    return [headers["set-cookie"]].flat().some((cookie) => cookie?.startsWith("wordpress_logged_in"));
  };
  expect([await signIn(password), await signIn("it's")]).toEqual([true, false]);
  const mailPort = shop.services.find(({ name }) => name === "mailpit")!.ports.WEB![0];
  const mails = await fetch(`http://127.0.0.1:${mailPort}/mails`).then((response) => response.text());
  expect(mails).toContain("New WordPress Site");

  const { [shop.id]: record } = (await orvel.readRecord("sites")) as Record<string, SiteJSON>;
  expect(record).toMatchObject({
    name: "shop",
    path: join(orvel.home, "Sites", "shop"),
    domain: "shop.local",
    orvelVersion: "10.2.0",
    mysql: { database: "local", user: "root", password: "vkqz" },
    workspace: null,
    multiSite: "",
    xdebugEnabled: false,
  });
  expect(orvel.output).not.toContain("Schlüssel");
});

test("a shell that loads the site's environment has its programs at hand", () => {
  const script = ". ./.envrc && composer --version && cd public && wp option get blogname && mysql -Ne 'SELECT 6 * 7'";
  const environment = { PATH: process.env.PATH, HOME: orvel.home };
  const { stdout } = spawnSync("sh", ["-c", script], {
    cwd: join(shop.path, "app"),
    env: environment,
    encoding: "utf8",
  });
  expect(stdout).toMatch(/^Composer version .*\nshop\n42\n$/);
});

test("another web server and another PHP take over with all that the site has", async () => {
  const [, apacheVersion] = /-([\d.]+)/.exec(await findShipped("apache"))!;
  await send("SiteProvisionerService:swapServiceMain", shop, "http", "apache", apacheVersion!);
  await expect.poll(() => runsOn("apache", apacheVersion!), { timeout: 30_000, interval: 200 }).toBe(true);
  const { headers } = await openAt(shop.httpPort, "http://shop.local/");
  expect(headers.server).toContain("Apache");
  const secureVisit = { headers: { "x-forwarded-proto": "https" }, redirect: "manual" } as const;
  const folder = await fetch(`http://127.0.0.1:${shop.httpPort}/wp-admin`, secureVisit);
  expect(folder.headers.get("location")).toMatch(/^https:.+\/wp-admin\/$/);
  expect(await readTitle("http://shop.local/hello-world/")).toBe("Hello world! &#8211; shop");

  await outside.servicePackages.offerPhp({ "8.3.99+1": "whole", "8.4.99+1": "missing", "8.5.99+1": "endless" });
  await send("SiteProvisionerService:swapServiceMain", shop, "php", "php", "8.3.99");
  await expect.poll(() => runsOn("php", "8.3.99"), { timeout: 30_000, interval: 200 }).toBe(true);
  expect(await readTitle("http://shop.local/")).toBe("shop");
  const [, oldVersion] = /-([\d.]+)/.exec(await findShipped("php"))!;
  expect(await readdir(join(shop.path, "conf"))).toEqual(
    expect.arrayContaining(["php", `php-${oldVersion}`, "apache"]),
  );
  expect(await listErrors()).toEqual([]);
});

test("what can't be made leaves the user's files alone, and they learn why", async () => {
  const folder = join(orvel.home, "project");
  await mkdir(join(folder, "app"), { recursive: true });
  await writeFile(join(folder, "app", "notes.txt"), "");
  const before = await readdir(folder, { recursive: true });
  // The catalogue names programs for this version that don't exist.
  await expect(addSite(orvel, "project", { path: folder, phpVersion: "8.4.99" })).rejects.toThrow("status 404");
  expect(await readdir(folder, { recursive: true })).toEqual(before);
  await expect(findSite(orvel, "project")).rejects.toThrow("There is no site");
  expect(existsSync(join(orvel.userDataPath, "vuzereror-services", "php-8.4.99+1"))).toBe(false);

  const request = { newSiteInfo: { siteName: "Shop", sitePath: folder, siteDomain: "other.local" } };
  await send("addSite", { ...request, wpCredentials, goToSite: false });
  await expect.poll(listErrors).toEqual([
    ["Error!", expect.stringContaining("status 404")],
    ["Uh-oh! Unable to add site.", 'A site named "Shop" already exists.'],
  ]);
});

test("a site that is deleted while it waits for a download is gone at once, without a word", async () => {
  const outcome = addSite(orvel, "waiting", { phpVersion: "8.5.99" }).catch((error: Error) => error.message);
  const isDownloading = () =>
    existsSync(join(orvel.userDataPath, "vuzereror-services", "php-8.5.99+1", "package.json"));
  await expect.poll(isDownloading).toBe(true);
  await send("deleteSite", { site: await findSite(orvel, "waiting"), trashFiles: true });
  expect(await outcome).toBe("download canceled");
  expect(isDownloading()).toBe(false);
  await expect(findSite(orvel, "waiting")).rejects.toThrow("There is no site");
  expect(await listErrors()).toHaveLength(2);
});

test("a site that was being made when the application was killed goes at its next start", async () => {
  const killed = await Orvel.start();
  const isUnfinished = () => existsSync(join(killed.userDataPath, "unfinished-sites.json"));
  const countSites = async () => Object.keys((await killed.readRecord("sites").catch(() => ({}))) as object).length;
  addSite(killed, "half").catch(() => {});
  await expect.poll(countSites, { interval: 5 }).toBe(1);
  killed.process.kill("SIGKILL");
  await killed.ended();
  expect(isUnfinished()).toBe(true);

  await using next = await Orvel.start({ home: killed.home });
  await expect.poll(isUnfinished).toBe(false);
  expect(await next.readRecord("sites")).toEqual({});
});

test("a folder with a WordPress configuration keeps it, and its site runs without WordPress", async () => {
  const path = join(orvel.home, "Sites", "old");
  const configuration = join(path, "app", "public", "wp-config.php");
  await mkdir(join(path, "app", "public"), { recursive: true });
  await writeFile(configuration, "<?php // mine");
  await expect(addSite(orvel, "old")).rejects.toThrow("wp-config.php");
  expect(await readFile(configuration, "utf8")).toBe("<?php // mine");
  expect(await findSite(orvel, "old")).toMatchObject({ status: "wordpress_install_error" });
  expect((await listErrors()).at(-1)).toEqual([
    "Error Installing WordPress for old",
    expect.stringContaining("wp-config.php"),
  ]);
  await askOrvel(orvel, "mutation ($id: ID!) { restartSite(id: $id) { id } }", await findSite(orvel, "old"));
  const readStatus = async () => (await findSite(orvel, "old")).status;
  await expect.poll(readStatus).toBe("wordpress_install_error");
});

test("a deleted site goes with its files, or leaves them with all of its content", async () => {
  const drafts = [await addSite(orvel, "draft", { skipWPInstall: true }), await findSite(orvel, "old")];
  expect(drafts[0]!.status).toBe("running");
  await send("deleteSites", { siteIds: drafts.map(({ id }) => id), trashFiles: true });
  await send("deleteSite", { site: shop, trashFiles: false });
  await expect.poll(() => orvel.readRecord("sites")).toEqual({});

  expect(drafts.map(({ path }) => existsSync(path))).toEqual([false, false]);
  expect(await readdir(join(orvel.home, "data", "Trash", "files"))).toEqual(expect.arrayContaining(["draft", "old"]));
  expect(await readFile(join(shop.path, "app", "sql", "local.sql"), "utf8")).toContain("Hello world!");
  expect(existsSync(join(shop.path, "app", "public", "wp-config.php"))).toBe(true);
  await expect.poll(() => readdir(join(orvel.userDataPath, "run"))).toEqual(["router"]);
  const readHosts = () => readFile(join(orvel.home, "hosts"), "utf8");
  await expect.poll(readHosts).not.toContain("Orvel Site");
});

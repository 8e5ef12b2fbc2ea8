import { mkdir, rm, writeFile } from "node:fs/promises";
import { createServer } from "node:net";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { AppState } from "../app/shared/types/AppState.ts";
import type { BlockingPageShell } from "../app/shell/shell.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { createSite } from "./support/createSite.ts";
import { findFreePorts } from "./support/findFreePorts.ts";
import { Orvel } from "./support/startOrvel.ts";

/** Just enough of WordPress to show who is logged in. */
const dashboard = `<?php
  function get_userdata($id) { return $id < 9; }
  function wp_set_auth_cookie($id) { echo "user $id"; }
  function remove_query_arg() {}
  function wp_safe_redirect() {}
  foreach ($wp_filter["init"][0] ?? [] as $hook) $hook["function"]();`;

let browser: Browser;
let orvel: Orvel;
let page: Page;

async function openWindow(address: string): Promise<Page> {
  const opened = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await opened.goto(address);
  await opened.getByRole("navigation", { name: "Orvel Task Sidebar" }).waitFor();
  return opened;
}

const route = () => page.evaluate(() => location.hash.slice(1));
const goTo = (path: string) => page.evaluate((hash) => (location.hash = hash), path);
const emit = (channel: string, ...args: unknown[]) =>
  page.evaluate(([name, values]) => window.desktopShell.emit(name, ...values), [channel, args] as const);
const getState = () =>
  page.evaluate(() => (window.desktopShell as BlockingPageShell).sendSync("appStateService:getState") as AppState);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const siteLink = (name: string) => page.getByRole("complementary").getByRole("link", { name });

beforeAll(async () => {
  [browser, orvel] = await Promise.all([launchBrowser(), Orvel.start()]);
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  for (const id of ["bakery", "dental", "harbour"]) await createSite(orvel, id, { "index.php": "Fresh" });
  page = await openWindow(address);
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

test("a newcomer is asked two questions once, and then shown the way to a first site", async () => {
  await using fresh = await Orvel.start();
  const newcomer = await openWindow(await fresh.nextWindow());
  await newcomer.keyboard.press("Escape");
  await newcomer.getByRole("button", { name: "Turn on error reporting" }).click();
  await newcomer.getByRole("heading", { name: "usage reporting?" }).waitFor();
  await newcomer.getByRole("button", { name: "No, thanks" }).last().click();
  await expect.poll(() => newcomer.getByRole("dialog").count()).toBe(0);
  const readAnswers = () => Promise.all(["error-reporting", "data-collection"].map((name) => fresh.readRecord(name)));
  await expect.poll(() => readAnswers().catch(() => undefined)).toEqual([{ enabled: true }, { enabled: false }]);
  await newcomer.reload();
  await newcomer.getByRole("link", { name: "Create a new site" }).click();
  await newcomer.getByRole("heading", { name: "Create a site" }).waitFor();
  expect(await newcomer.getByRole("dialog", { name: "reporting" }).count()).toBe(0);
});

test("the navigation leads everywhere and back, and an address that leads nowhere says so", async () => {
  const places = {
    Connect: "connect",
    Blueprints: "blueprints",
    "Add-ons": "marketplace/listings",
    Support: "support",
  };
  for (const [name, path] of Object.entries(places)) {
    const item = page.getByRole("link", { name, exact: true });
    await item.click();
    await page.getByRole("heading", { name: name === "Support" ? "Get help" : name, level: 1 }).waitFor();
    expect([await route(), await item.getAttribute("aria-current")]).toEqual([`/main/${path}`, "page"]);
  }
  await button("Login").click();
  await button("Preferences").click();
  expect(await route()).toBe("/settings?returnPath=%2Fmain%2Fsupport");
  await page.getByRole("link", { name: "Close Preferences" }).click();
  expect(await route()).toBe("/main/support");

  await goTo("/main/nowhere");
  await page.getByRole("heading", { name: "This page doesn’t exist" }).waitFor();
  await goTo("/nowhere");
  await page.getByRole("heading", { name: "Select a site" }).waitFor();
  await expect
    .poll(() => orvel.acts())
    .toContainEqual({
      act: "errorBox",
      args: ["Invalid Route", "Route does not exist: /nowhere"],
    });
});

test("the selection leads to a site's page, and the main process knows it", async () => {
  await siteLink("bakery").click();
  await page.getByRole("heading", { name: "bakery" }).waitFor();
  await emit("selectSite", "dental");
  await emit("selectSite", "dental");
  expect(await route()).toBe("/main/site-info/bakery");
  expect((await getState()).selectedSites).toEqual(["bakery", "dental"]);
  await emit("unselectSite", "bakery");
  expect(await route()).toBe("/main/site-info/dental");

  await createSite(orvel, "short-lived", {});
  await askOrvel(orvel, `mutation { renameSite(id: "short-lived", name: "Short-lived") { id } }`);
  await siteLink("Short-lived").click();
  await page.evaluate(() =>
    window.desktopShell.remoteAsync<{ deleteSite(id: string): void }>("SiteData").deleteSite("short-lived"),
  );
  await expect.poll(route).toBe("/main");
  expect((await getState()).selectedSites).toEqual([]);
});

test("a site starts, opens with its administrator signed in, and stops", async () => {
  const { path } = await createSite(orvel, "bakery", {});
  await mkdir(join(path, "app", "public", "wp-admin"), { recursive: true });
  await writeFile(join(path, "app", "public", "wp-admin", "index.php"), dashboard);
  await askOrvel(orvel, `mutation { updateSite(id: "bakery", sitePartial: { oneClickAdminID: 7 }) { id } }`);
  await siteLink("bakery").click();
  await button("Start site").click();
  await button("Stop site").waitFor();
  await page.getByText("1 site running").waitFor();
  await expect.poll(() => orvel.readRecord("site-statuses")).toMatchObject({ bakery: "running", dental: "halted" });

  await button("Go to WP Admin").click();
  const findAddress = async () => (await orvel.acts()).find(({ act }) => act === "openExternal")?.args[0] as string;
  await expect.poll(findAddress).toContain("/wp-admin/?orvelwp_auto_login=7");
  const { site } = await askOrvel<{ site: { httpPort: number } }>(orvel, `{ site(id: "bakery") { httpPort } }`);
  const address = (await findAddress()).replace(/^http:\/\/[^/]+/, `http://localhost:${site.httpPort}`);
  expect(await (await fetch(address)).text()).toBe("user 7");
  expect(await (await fetch(address)).text()).toBe("");

  await button("Stop bakery").click();
  await button("Start site").waitFor();
});

test("a start that fails says why, and can be tried again", async () => {
  const { path } = await createSite(orvel, "dental", {});
  await rm(join(path, "logs"), { recursive: true, force: true });
  await writeFile(join(path, "logs"), "in the way");
  await button("Start dental").click();
  await expect
    .poll(() => orvel.acts())
    .toContainEqual({ act: "errorBox", args: ["Uh-oh! Unable to start site.", expect.stringContaining("logs")] });
  await rm(join(path, "logs"));
  // While the window waits to hear of the failure, a click belongs to the first start.
  const startAgain = async () => {
    // `click` would wait for a button that has just gone.
    await button("Start dental").evaluateAll((found) => found.forEach((each) => (each as HTMLElement).click()));
    return await button("Stop dental").isVisible();
  };
  await expect.poll(startAgain).toBe(true);
  await button("Stop all").click();
  await page.getByText("0 sites running").waitFor();
});

test("a port that the router can't have is shown on a site's page, with a way around it", async () => {
  const [port, securePort] = await findFreePorts(2);
  const other = createServer().listen(port, "127.0.0.1");
  await using blocked = await Orvel.start({ environment: { ORVEL_ROUTER_PORTS: `${port},${securePort}` } });
  const address = await blocked.nextWindow();
  await answerConsent(blocked);
  await createSite(blocked, "shop", { "index.php": "Fresh" });
  const opened = await openWindow(address);
  await opened.getByRole("link", { name: "shop" }).click();
  await opened.getByRole("button", { name: "Start site" }).click();
  const banner = opened.getByRole("alert").filter({ hasText: "There is a port conflict with this site's domain." });
  await banner.getByRole("button", { name: "Use localhost" }).click();
  await expect.poll(() => banner.count()).toBe(0);
  expect(await blocked.readRecord("router")).toEqual({ mode: "localhost" });
  other.close();
});

test("a busy site's page is covered, and so is one whose services are being downloaded", async () => {
  const group = page.getByRole("complementary").getByRole("link");
  await group.filter({ hasText: "harbour" }).click();
  const card = page.getByRole("main").getByRole("group");
  await emit("updateSiteStatus", "harbour", "exporting");
  await emit("updateSiteMessage", "harbour", { label: "Exporting site", progress: 40 });
  expect(await card.getByRole("progressbar").getAttribute("aria-valuenow")).toBe("40");

  const item = { label: "PHP 8.2.29", url: "x", size: 74_000_000, downloaded: 31_400_000, progress: 42 };
  const download = (status: string, siteId: string) =>
    emit("downloaderQueue.environment-extras.update", [{ ...item, status }, item], siteId);
  await download("in-progress", "bakery");
  await card.getByText("Exporting site…").waitFor();
  await download("in-progress", "harbour");
  await card.getByText("31 of 74 MB").waitFor();
  await emit("updateSiteStatus", "harbour", "halted");
  await card.getByText("1 of 2").waitFor();
  await emit("downloaderQueue.environment-extras.update", [], null);
  await expect.poll(() => card.count()).toBe(0);
});

test("the end of what needed a password closes no message that came up meanwhile", async () => {
  const waiting = page.getByRole("dialog", { name: "Restoring" });
  const askForPassword = async () => {
    await emit("backup:requestPassword", { provider: "dropbox", loadingTitle: "Restoring" });
    await page.getByRole("textbox", { name: "Password" }).fill("secret");
    await button("Submit").click();
    await waiting.waitFor();
  };
  await askForPassword();
  await emit("backup:closePasswordModal");
  await expect.poll(() => waiting.count()).toBe(0);

  await askForPassword();
  await emit("showAlert", { title: "The disk is full" });
  await emit("backup:closePasswordModal");
  await expect.poll(() => waiting.count()).toBe(0);
  await button("Okay").click();
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
});

test("a screen of an add-on that fails leaves the rest of the window as it is", async () => {
  await page.evaluate(() => {
    const { createElement } = window.React as {
      createElement: (type: unknown, props?: null, text?: string) => unknown;
    };
    const Screen = () => {
      if (location.hash === "#/main/broken") throw new Error("No bread is left.");
      return createElement("h1", null, "Notes");
    };
    registeredHooks!.content.set("routes[main]", [{ callback: () => createElement(Screen), priority: 10 }]);
  });
  await goTo("/main/broken");
  await page.getByRole("alert").getByText("This page could not be shown").waitFor();
  await goTo("/main/notes");
  await page.getByRole("heading", { name: "Notes" }).waitFor();
  await expect.poll(() => orvel.output).toMatch(/\[renderer\].*No bread is left/);
});

test("dropped archives are known before the screen that opens them", async () => {
  const seen = await page.evaluate(async () => {
    const { desktopShell } = window;
    const root = document.getElementById("root")!;
    Object.assign(desktopShell, { getFilePath: async (file: File) => `/home/ann/${file.name}` });
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([""], "shop.zip"));
    const drag = (type: string) => {
      root.querySelector("nav")!.dispatchEvent(new DragEvent(type, { bubbles: true, dataTransfer }));
      return root.classList.contains("drag");
    };
    const marks = ["dragenter", "dragenter", "dragleave", "dragleave", "dragenter", "drop"].map(drag);
    const files = await new Promise((resolve) => {
      desktopShell.on("goToRoute", () => resolve(window.droppedFiles));
    });
    return { marks, files, route: location.hash };
  });
  expect(seen).toEqual({
    marks: [true, true, true, false, true, false],
    files: [{ path: "/home/ann/shop.zip" }],
    route: "#/main/import-site-analyze",
  });
});

test("a long address of an account stays within its menu", async () => {
  const email = `${"ann.".repeat(20)}baker@northwind.example`;
  // Otherwise the click would find out that nobody is signed in.
  const tokens = { accessToken: "1", refreshToken: "2", expiration: Date.now() + 3_600_000 };
  await writeFile(join(orvel.userDataPath, "hub-api.json"), JSON.stringify(tokens));
  await emit("orvelHubAPI:getUserSucces", { name: "Ann Baker", initials: "AB", email });
  await button("My Account").click();
  const [menu, address] = await Promise.all([
    page.getByRole("dialog", { name: "My Account" }).boundingBox(),
    page.getByText(email).boundingBox(),
  ]);
  await emit("orvelHubOauth:signedOut");
  expect(address!.x + address!.width).toBeLessThan(menu!.x + menu!.width);
});

test("the About window opens once, and names the version and what the application is made of", async () => {
  const choose = async () => {
    await page.getByRole("menuitem", { name: "Orvel", exact: true }).click();
    await page.getByRole("menuitem", { name: "About Orvel" }).click();
  };
  await choose();
  await choose();
  const about = await browser.newPage();
  await about.goto(await orvel.nextWindow());
  await about.getByRole("button", { name: "Copy version" }).click();
  await expect.poll(() => orvel.acts()).toContainEqual({ act: "clipboard", args: ["Version 10.2.0"] });
  await about.getByRole("button", { name: "Acknowledgements" }).click();
  await about.getByText("nginx", { exact: true }).waitFor();
  expect(orvel.output.split('{"window":"about"')).toHaveLength(2);
  await about.close();
});

test("a window waits for a main process that is held up, and a new one begins where the last one ended", async () => {
  await using first = await Orvel.start();
  const address = await first.nextWindow();
  await answerConsent(first);
  await createSite(first, "shop", { "index.php": "Fresh" });
  const waiting = await openWindow(address);
  first.process.kill("SIGSTOP");
  const click = async () => {
    await waiting.getByRole("link", { name: "shop" }).click();
    await waiting.getByRole("button", { name: "Start site" }).click();
  };
  // The page may wait for its own code or for an answer before it takes the second click.
  const [clicking] = [click(), await delay(1000)];
  first.process.kill("SIGCONT");
  await clicking;
  await waiting.getByRole("button", { name: "Stop site" }).waitFor();
  first.process.kill("SIGKILL");
  await first.ended();

  await using second = await Orvel.start({ home: first.home });
  const next = await openWindow(await second.nextWindow());
  await next.getByRole("button", { name: "Start shop" }).click();
  await expect.poll(() => next.getByText("1 site running").count()).toBe(1);
});

import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buildClientSchema, getIntrospectionQuery, type IntrospectionQuery, validate } from "graphql";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";
import type * as sharedApi from "../app/api/index.ts";
import type * as rendererApi from "../app/api/renderer.ts";
import { ORVEL_MUTATIONS } from "../app/renderer/_graphql/mutations.ts";
import { ORVEL_QUERIES } from "../app/renderer/_graphql/queries.ts";
import { ORVEL_SUBSCRIPTIONS } from "../app/renderer/_graphql/subscriptions.ts";

type Shared = typeof sharedApi & typeof rendererApi;

declare global {
  interface Window {
    React: unknown;
    /** What add-ons can import in windows. */
    orvel: Shared;
    seen: unknown[];
  }
}

let browser: Browser;
let orvel: Orvel;
let page: Page;
const requested: string[] = [];

beforeAll(async () => {
  const home = await mkdtemp(join(tmpdir(), "orvel-"));
  await mkdir(join(home, "Orvel"));
  const records = {
    sites: { shop: { id: "shop", name: "Shop", path: "~/shop", domain: "shop.local" } },
    "error-reporting": { enabled: false },
    "data-collection": { enabled: false },
    "enabled-addons": { notes: true },
  };
  for (const [name, data] of Object.entries(records)) {
    await writeFile(join(home, "Orvel", `${name}.json`), JSON.stringify(data));
  }
  // The window asks the catalogue for updates of those that it may list.
  const addon = { name: "notes", slug: "notes", productName: "Notes", version: "1.0.0", renderer: "notes.js" };
  await mkdir(join(home, "Orvel", "addons", "notes"), { recursive: true });
  await writeFile(join(home, "Orvel", "addons", "notes", "package.json"), JSON.stringify(addon));
  const entry = `window.orvel = { ...require("@gettarnwell/orvel"), ...require("@gettarnwell/orvel/renderer") };
    module.exports = () => {};`;
  await writeFile(join(home, "Orvel", "addons", "notes", "notes.js"), entry);
  [browser, orvel] = await Promise.all([launchBrowser(), Orvel.start({ home })]);
  page = await browser.newPage();
  page.on("request", (request) => requested.push(request.url()));
  await page.goto(await orvel.nextWindow());
  await page.waitForFunction(() => window.orvel);
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

test("add-ons get the window's own framework and models, and nothing else", async () => {
  const got = await page.evaluate(() => {
    let refusal = "";
    try {
      window.require("node:net");
    } catch (error) {
      refusal = String(error);
    }
    return [window.require("react") === window.React, new window.orvel.Site({ id: "shop" }).url, refusal];
  });
  expect(got).toEqual([true, "http://shop.local", "Error: Cannot find module 'node:net'."]);
});

test("windows ask the services whose addresses the main process has, and reach the installer of the command", async () => {
  await expect.poll(() => requested).toContain("http://127.0.0.1:9/");
  expect(requested.filter((address) => !address.startsWith("http://127.0.0.1:"))).toEqual([]);
  const info = await page.evaluate(() =>
    window.desktopShell.remoteAsync<{ getInfo(): object }>("CliInstaller").getInfo(),
  );
  expect(info).toEqual({ installed: false, installPath: join(orvel.userDataPath, "bin"), onPath: false });
});

test("a link to the web opens in the user's browser, once, and the window stays", async () => {
  const address = page.url();
  await page.evaluate(() => {
    document.body.insertAdjacentHTML(
      "beforeend",
      `<div style="position: fixed; inset: 0; z-index: 9; background: white">
         <a href="https://orvel.example/help?topic=php#top"><b>Help</b></a> <a href="#/main?of=test">Home</a>
       </div>`,
    );
  });
  await page.getByRole("link", { name: "Help" }).click();
  await page.getByText("Home", { exact: true }).click();
  await expect
    .poll(() => orvel.acts())
    .toEqual([{ act: "openExternal", args: ["https://orvel.example/help?topic=php#top"] }]);
  expect(page.url()).toBe(`${address.split("#")[0]}#/main?of=test`);
});

test("what nobody catches in a window is logged, and the window goes on", async () => {
  await page.evaluate(() => setTimeout(() => JSON.parse("{ink")));
  await expect.poll(() => orvel.output).toMatch(/\[error\] \[renderer\].*JSON/);
  expect(await page.evaluate(() => window.orvel.ipcAsync("isFeatureEnabled", "unknown"))).toBe(false);
});

test("the server knows all that the windows ask of it", async () => {
  const schema = buildClientSchema(await askOrvel<IntrospectionQuery>(orvel, getIntrospectionQuery()));
  const documents = { ...ORVEL_MUTATIONS, ...ORVEL_QUERIES, ...ORVEL_SUBSCRIPTIONS };
  const faults = Object.entries(documents).flatMap(([name, document]) =>
    validate(schema, document).map(({ message }) => `${name}: ${message}`),
  );
  expect(faults).toEqual([]);
});

test("a site's status is right wherever it is shown as soon as it changes", async () => {
  await page.evaluate(async () => {
    const { gql, orvelGraphQLClient, sendIPCEvent } = window.orvel;
    const query = gql("{ sites { id status } }");
    await orvelGraphQLClient.query({ query });
    window.seen = [];
    orvelGraphQLClient.watchQuery({ query }).subscribe(({ data }) => window.seen.push(data));

    const changes = orvelGraphQLClient.subscribe({ query: gql("subscription { siteStatusChanged { id status } }") });
    await new Promise((resolve) => {
      changes.subscribe(resolve);
      // Repeat this until the subscription has reached the server.
      const timer = setInterval(() => sendIPCEvent("updateSiteStatus", "shop", "exporting"), 50);
      changes.subscribe(() => clearInterval(timer));
    });
  });
  const shown = (status: string) => ({ sites: [expect.objectContaining({ id: "shop", status })] });
  await expect.poll(() => page.evaluate(() => window.seen)).toEqual([shown("halted"), shown("exporting")]);
});

test("a request that the main process can't answer any more fails and names its channel", async () => {
  const failure = page.evaluate(() =>
    window.orvel.ipcAsync("an-addon:wait" as string, 1).catch((error: object) => ({ ...error })),
  );
  // When this is answered, the request above has arrived too.
  await page.evaluate(() => window.orvel.ipcAsync("isFeatureEnabled", "unknown"));
  orvel.process.kill("SIGKILL");
  expect(await failure).toMatchObject({ channel: "an-addon:wait", channelArgs: [1] });
});

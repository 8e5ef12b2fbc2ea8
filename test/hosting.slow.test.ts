import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type * as rendererApi from "../app/api/renderer.ts";
import { startStandIns } from "./standIns/startStandIns.ts";
import { launchBrowser } from "./support/browser.ts";
import { issueStoredTokens } from "./support/issueStoredTokens.ts";
import { rendererApiLoaded } from "./support/rendererApiLoaded.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

test("whoever is signed in sees their remote sites, and a new install becomes ready for a push", async () => {
  await using outside = await startStandIns("hosting", "identity");
  const home = await mkdtemp(join(tmpdir(), "orvel-"));
  const records = {
    sites: { shop: { id: "shop", name: "Shop", path: "~/shop", domain: "shop.local" } },
    velOAuth: issueStoredTokens(outside.identity),
  };
  await mkdir(join(home, "Orvel"));
  for (const [name, data] of Object.entries(records)) {
    await writeFile(join(home, "Orvel", `${name}.json`), JSON.stringify(data));
  }
  await using orvel = await Orvel.start({ home, environment: outside.environment });
  const page = await browser.newPage();
  await page.goto(await orvel.nextWindow());
  await rendererApiLoaded(page);

  const seen = await page.evaluate(async () => {
    const { hostingApi, ipcAsync } = window.require("@gettarnwell/orvel/renderer") as typeof rendererApi;
    const user = await ipcAsync("capi:getUserInfo");
    const sites = await ipcAsync("capi:getSitesList");
    const site = await ipcAsync("capi:createSite", { name: "Jam", accountId: "bakery" });
    if ("error" in site) throw new Error("The site was refused.");
    const environment = hostingApi.CreateInstallRequestEnvironmentEnum.Staging;
    const request = { name: "jam", accountId: "bakery", siteId: site.id, environment };
    const install = await ipcAsync("capi:createInstall", request);
    if ("error" in install) throw new Error("The install was refused.");
    const ready = new Promise((resolve) => {
      window.desktopShell.on("capi:installReady", (_event, ...[record]: unknown[]) => resolve(record));
    });
    await ipcAsync("capi:pollInstall", { ...install, localSiteId: "shop" }, 100);
    return { user, count: sites.length, ready: await ready };
  });
  expect(seen).toMatchObject({
    user: { userId: "user-ann" },
    count: 13,
    ready: { veltraneInstallName: "jam", environment: "staging", localSiteId: "shop" },
  });
});

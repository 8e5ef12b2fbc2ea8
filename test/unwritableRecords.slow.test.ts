import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { createSite } from "./support/createSite.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let page: Page;

/** Makes each attempt to write a record fail, as on a full disk. */
async function blockRecord(name: string): Promise<void> {
  const temporaryPath = join(orvel.userDataPath, `${name}.json.${orvel.process.pid}.tmp`);
  await mkdir(join(temporaryPath, "in-the-way"), { recursive: true });
}

const button = (name: string) => page.getByRole("button", { name, exact: true });
const siteLink = (name: string) => page.getByRole("complementary").getByRole("link", { name });

beforeAll(async () => {
  [browser, orvel] = await Promise.all([launchBrowser(), Orvel.start()]);
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  for (const id of ["shop", "blog"]) await createSite(orvel, id, {});
  await writeFile(join(orvel.userDataPath, "showCreateSiteGroupCTA.json"), '{"show":null}');
  for (const record of ["site-groups", "sites-organization", "showCreateSiteGroupCTA"]) await blockRecord(record);
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(address);
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

test("when nothing about them can be stored, sites are still seen, started, stopped and deleted", async () => {
  // The notice is shown, though nothing can keep that it was.
  await button("Create a site group").waitFor();
  await page.reload();
  await siteLink("shop").click();
  await button("Start site").click();
  await button("Stop site").click();
  await button("Start site").waitFor();

  await siteLink("shop").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Delete", exact: true }).click();
  await button("Delete site").click();
  await expect.poll(() => siteLink("shop").count()).toBe(0);
  await siteLink("blog").waitFor();
  expect(await page.getByRole("alert").count()).toBe(0);
  expect((await orvel.acts()).filter(({ act }) => act === "errorBox")).toEqual([]);
});

test("people read why a site keeps its name", async () => {
  await blockRecord("sites");
  await siteLink("blog").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Rename", exact: true }).click();
  await page.getByRole("textbox", { name: "Rename site" }).fill("Diary");
  await button("Rename site").click();
  const listErrors = async () => (await orvel.acts()).filter(({ act }) => act === "errorBox").map(({ args }) => args);
  await expect
    .poll(listErrors)
    .toEqual([["Uh-oh! Unable to rename site.", expect.stringContaining(`sites.json.${orvel.process.pid}.tmp`)]]);
});

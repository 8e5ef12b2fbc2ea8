import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ipcAsync as ask } from "../app/renderer/_helpers/ipcAsync.ts";
import type { StorageProvider } from "../app/shared/constants/backup.ts";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { launchBrowser } from "./support/browser.ts";
import { rendererApiLoaded } from "./support/rendererApiLoaded.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let outside: Outside<"dropbox" | "googleDrive">;
let orvel: Orvel;
let mainWindow: Page;
/** The addresses that the application has opened, oldest first. */
const listOpened = async () =>
  (await orvel.acts()).filter(({ act }) => act === "openExternal").map(({ args }) => args[0] as string);

beforeAll(async () => {
  [browser, outside] = await Promise.all([launchBrowser(), startStandIns("dropbox", "googleDrive")]);
  orvel = await Orvel.start({ environment: outside.environment });
  // The test's own browser opens these pages.
  await orvel.answerDialogs([{ act: "openExternal", answer: true }]);
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  await rendererApiLoaded(mainWindow);
});
afterAll(async () => {
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
  await browser.close();
});

/** Begins a sign-in like a window. Returns what it ends with, and the provider's page in the user's browser. */
async function signIn(provider: StorageProvider) {
  const opened = (await listOpened()).length;
  const outcome = mainWindow.evaluate((name) => {
    const { ipcAsync } = window.require("@gettarnwell/orvel/renderer") as { ipcAsync: typeof ask };
    return ipcAsync(`${name}:authenticate`).catch((error: { messageMain: string }) => error.messageMain);
  }, provider);
  await expect.poll(async () => (await listOpened()).length).toBe(opened + 1);
  const page = await browser.newPage();
  await page.goto((await listOpened())[opened]!);
  return { outcome, page };
}

test("two accounts are connected at once", async () => {
  const dropbox = await signIn("dropbox");
  const drive = await signIn("googleDrive");
  for (const { page } of [drive, dropbox]) {
    await page.getByLabel("Account").selectOption("bea@example.test");
    await page.getByRole("button", { name: "Allow" }).click();
    await page.getByRole("heading", { name: "Success! Authorization complete" }).waitFor();
  }
  expect(await dropbox.outcome).toEqual({ id: "dbid:AABea", email: "bea@example.test", displayName: "Bea Miller" });
  expect(await drive.outcome).toMatchObject({ id: "1002", email: "bea@example.test" });
  expect(await orvel.readRecord("googleDriveTokens")).toEqual({ data: expect.any(String), encrypted: true });
});

test("who denies access reads so in the browser and in the window", async () => {
  const { outcome, page } = await signIn("dropbox");
  await page.getByRole("button", { name: "Deny" }).click();
  await page.getByRole("heading", { name: "Authorization failed" }).waitFor();
  expect(await outcome).toBe("OAuth error: access_denied");
  await mainWindow.getByText("Dropbox could not be connected. Access was denied in the browser.").waitFor();
});

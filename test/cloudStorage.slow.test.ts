import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { answerSignIn } from "./support/answerSignIn.ts";
import { launchBrowser } from "./support/browser.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let outside: Outside<"dropbox" | "googleDrive">;
let orvel: Orvel;
let page: Page;

const block = (id: "dropbox-accounts" | "google-drive-accounts") => page.locator(`#${id}`);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const connectButton = (id: Parameters<typeof block>[0]) => block(id).getByRole("button", { name: "Connect" });
const openedPages = async () =>
  (await orvel.acts()).filter(({ act }) => act === "openExternal").map(({ args }) => String(args[0]));

beforeAll(async () => {
  [browser, outside] = await Promise.all([launchBrowser(), startStandIns("dropbox", "googleDrive")]);
  orvel = await Orvel.start({ environment: outside.environment });
  await answerConsent(orvel);
  await orvel.answerDialogs([{ act: "openExternal", answer: null }]);
  page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(await orvel.nextWindow());
  await page.getByRole("link", { name: "Connect" }).click();
});
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  await outside[Symbol.asyncDispose]();
});

test("accounts of both providers are connected side by side, and stay until they are disconnected", async () => {
  await page.getByRole("heading", { name: "Back up your Orvel sites to the cloud" }).waitFor();
  await button("Manage storage providers").click();
  await connectButton("google-drive-accounts").click();
  await expect.poll(openedPages).toHaveLength(1);
  await connectButton("dropbox-accounts").click();
  await expect.poll(openedPages).toHaveLength(2);
  expect(await page.getByText("Waiting for your browser…").count()).toBe(2);
  const [googleDrive = "", dropbox = ""] = await openedPages();
  expect(await answerSignIn(browser, dropbox, "Allow", "bea@example.test")).toBe("Success! Authorization complete");
  await block("dropbox-accounts").getByText("bea@example.test").waitFor();
  expect(await answerSignIn(browser, googleDrive, "Allow")).toBe("Success! Authorization complete");
  await block("google-drive-accounts").getByText("ann@example.test").waitFor();

  await page.getByRole("link", { name: "Close Preferences" }).click();
  await page.getByText("No cloud backups created yet").waitFor();
  await page.reload();
  await button("Manage connected accounts").click();
  await block("google-drive-accounts").getByText("ann@example.test").waitFor();
  await block("dropbox-accounts").getByRole("button", { name: "More options" }).click();
  await page.getByRole("menuitem", { name: "Disconnect account" }).click();
  await connectButton("dropbox-accounts").waitFor();
  await block("google-drive-accounts").getByText("ann@example.test").waitFor();
});

test("who denies access learns why nothing is connected, and can try again", async () => {
  const before = await openedPages();
  await connectButton("dropbox-accounts").click();
  await expect.poll(openedPages).toHaveLength(before.length + 1);
  expect(await answerSignIn(browser, (await openedPages()).at(-1)!, "Deny")).toBe("Authorization failed");
  await page.getByText("Dropbox could not be connected. Access was denied in the browser.").waitFor();
  await expect.poll(() => page.getByText("Waiting for your browser…").count()).toBe(0);
  expect(await connectButton("dropbox-accounts").isEnabled()).toBe(true);
});

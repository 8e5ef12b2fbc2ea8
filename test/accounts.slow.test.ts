import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ipcAsync as ask } from "../app/renderer/_helpers/ipcAsync.ts";
import { type Outside, startStandIns } from "./standIns/startStandIns.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { launchBrowser } from "./support/browser.ts";
import { rendererApiLoaded } from "./support/rendererApiLoaded.ts";
import { Orvel } from "./support/startOrvel.ts";

type Request = "capi:getUserInfo" | "tarnwellAPI:getAuthStatus";

let browser: Browser;
let outside: Outside<"hosting" | "hub" | "identity" | "olderHosting">;
let orvel: Orvel;
let mainWindow: Page;
const started = new AsyncDisposableStack();

beforeAll(async () => {
  browser = started.adopt(await launchBrowser(), (each) => each.close());
  outside = started.use(await startStandIns("hosting", "hub", "identity", "olderHosting"));
  orvel = started.use(await Orvel.start({ environment: outside.environment }));
  await answerConsent(orvel);
  // The test's own browser opens these pages.
  await orvel.answerDialogs([{ act: "openExternal", answer: true }]);
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  await rendererApiLoaded(mainWindow);
});
afterAll(() => started.disposeAsync());

function request(channel: Request): Promise<unknown> {
  return mainWindow.evaluate((name) => {
    const { ipcAsync } = window.require("@gettarnwell/orvel/renderer") as { ipcAsync: typeof ask };
    return ipcAsync(name);
  }, channel);
}

async function openPreferences(menu: "Login" | "My Account"): Promise<void> {
  await mainWindow.getByRole("button", { name: menu }).click();
  await mainWindow.getByRole("button", { name: "Preferences" }).click();
  await mainWindow.getByRole("link", { name: "Connected accounts" }).click();
}

const signInButton = (platform: string) => mainWindow.getByRole("button", { name: `Sign in to ${platform}.` });

/** Begins a sign-in and returns the page that opens for it in the user's browser. */
async function openSignIn(begin: () => unknown): Promise<Page> {
  const listOpened = async () => (await orvel.acts()).filter(({ act }) => act === "openExternal");
  const { length } = await listOpened();
  await begin();
  await expect.poll(async () => (await listOpened()).length).toBe(length + 1);
  const page = await browser.newPage();
  await page.goto((await listOpened())[length]!.args[0] as string);
  return page;
}

test("people sign in to the hub and to the hosting platform at once, and are signed out when they are refused", async () => {
  const hubPage = await openSignIn(async () => {
    await mainWindow.getByRole("button", { name: "Login" }).click();
    await mainWindow.getByRole("button", { name: "Log in to Orvel" }).click();
  });
  await openPreferences("Login");
  const hostingPage = await openSignIn(() => signInButton("Veltrane").click());
  for (const page of [hostingPage, hubPage]) {
    await page.getByLabel("Account").selectOption("bea@example.test");
    await page.getByRole("button", { name: "Allow" }).click();
  }
  await hubPage.getByRole("heading", { name: "You are signed in" }).waitFor();
  await hostingPage.getByRole("heading", { name: "Your Veltrane account is connected to Orvel" }).waitFor();
  expect(new URL(hostingPage.url()).search).toBe("");
  await mainWindow.getByRole("link", { name: "bea@example.test" }).waitFor();

  const { accessTokens, refreshTokens } = outside.identity.signIn;
  for (const tokens of [accessTokens, refreshTokens]) tokens.clear();
  expect(await request("capi:getUserInfo")).toHaveProperty("error");
  await mainWindow.getByText("Veltrane has ended your sign-in. Please sign in again.").waitFor();
  await signInButton("Veltrane").waitFor();
  await mainWindow.getByRole("link", { name: "Close Preferences" }).click();
  await mainWindow.getByRole("button", { name: "My Account" }).getByText("BM").waitFor();
});

test("a link signs in to Tarnwell, but not without a question", async () => {
  // The system starts the application anew with the link, and the first one takes it over.
  const opener = started.use(await Orvel.start({ home: orvel.home, arguments: [outside.olderHosting.link] }));
  await opener.ended();
  const question = mainWindow.getByRole("dialog", { name: "Sign in to Tarnwell?" });
  await question.waitFor();
  expect(await request("tarnwellAPI:getAuthStatus")).toBe(false);
  await question.getByRole("button", { name: "Sign in" }).click();
  await expect.poll(() => request("tarnwellAPI:getAuthStatus")).toBe(true);
  await openPreferences("My Account");
  await mainWindow.getByRole("link", { name: "ann", exact: true }).waitFor();
  expect(await orvel.readRecord("tarnwell-api")).toEqual({ data: expect.any(String), encrypted: true });
  expect(orvel.output).not.toContain(outside.olderHosting.credentials.secret);
});

async function restart(environment?: NodeJS.ProcessEnv): Promise<void> {
  orvel.process.kill();
  await orvel.ended();
  orvel = started.use(await Orvel.start({ home: orvel.home, environment }));
  await mainWindow.goto(await orvel.nextWindow());
}

test("without a network, people are still signed in, and can sign out", async () => {
  // Nothing outside answers this one.
  await restart();
  await openPreferences("My Account");
  await mainWindow.getByRole("link", { name: "ann", exact: true }).waitFor();
  await mainWindow.getByRole("button", { name: "Sign out" }).click();
  await signInButton("Tarnwell").waitFor();
  await expect.poll(() => orvel.readRecord("tarnwell-api").catch(() => undefined)).toBeUndefined();
});

test("people whose key store was locked for once are signed in again when it is open", async () => {
  const path = join(orvel.userDataPath, "hub-api.json");
  const stored = await readFile(path, "utf8");
  // Like a text whose key is locked away, this one can't be decrypted.
  await writeFile(path, JSON.stringify({ data: Buffer.alloc(100, "?").toString("base64"), encrypted: true }));
  await restart(outside.environment);
  await mainWindow.getByRole("button", { name: "Login" }).waitFor();
  // The window forgets the profile at last.
  await expect.poll(() => orvel.readRecord("profiles-hub").catch(() => undefined)).toBeUndefined();
  await readFile(path);

  await writeFile(path, stored);
  await restart(outside.environment);
  await mainWindow.getByRole("button", { name: "My Account" }).waitFor();
});

test("who signs in again right after signing out stays signed in", async () => {
  // Neither the profile that the menu asks for arrives, nor the answer to the end of the first sign-in.
  outside.hub.misbehave("POST hub/api/", "silence", 2);
  await mainWindow.getByRole("button", { name: "My Account" }).click();
  await mainWindow.getByRole("button", { name: "Log out" }).click();
  const page = await openSignIn(async () => {
    await mainWindow.getByRole("button", { name: "Login" }).click();
    await mainWindow.getByRole("button", { name: "Log in to Orvel" }).click();
  });
  await mainWindow.route(`${outside.hub.addresses.avatars}/**`, (picture) => picture.abort());
  await page.getByLabel("Account").selectOption("ann@example.test");
  await page.getByRole("button", { name: "Allow" }).click();
  // Her picture can't be loaded.
  await expect.poll(() => mainWindow.getByRole("button", { name: "My Account" }).textContent()).toBe("AB");
});

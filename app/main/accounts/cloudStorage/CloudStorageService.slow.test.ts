import { readFileSync, rmSync } from "node:fs";
import { connect } from "node:net";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type Outside, startStandIns } from "../../../../test/standIns/startStandIns.ts";
import { moveEndpoints } from "../../../shared/constants/endpoints.ts";
import { createRecordFolder } from "../../platform/app/testing/createRecordFolder.ts";
import { UserData } from "../../platform/app/UserData.ts";
import type { OAuthTokens } from "../../platform/signIn/OAuthClient.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { Collaborators } from "./CloudStorageService.ts";
import { DropboxService } from "./DropboxService.ts";
import { GoogleDriveService } from "./GoogleDriveService.ts";

let outside: Outside<"dropbox" | "googleDrive">;
let folder: string;
let services: Collaborators;
/** What the user sees and what windows hear, in order. */
let news: string[];
/** What the system does with the address of the sign-in page. */
let openBrowser: (address: string) => Promise<unknown>;
/** Where the browser went at last, and what it showed. */
let lastVisit: { address: URL; page: string };

/** Follows the provider back to the application, as a browser does whose user has nothing to decide. */
async function visit(address: string): Promise<void> {
  const response = await fetch(address);
  lastVisit = { address: new URL(response.url), page: await response.text() };
}

/** Comes back from the provider with another answer. */
function returnWith(answer: Record<string, string>): typeof openBrowser {
  return async (address) => {
    const { searchParams } = new URL(address);
    const state = searchParams.get("state")!;
    void visit(`${searchParams.get("redirect_uri")}?${new URLSearchParams({ state, ...answer })}`);
  };
}

beforeAll(async () => {
  outside = await startStandIns("dropbox", "googleDrive");
  moveEndpoints(outside.endpoints);
});
afterAll(() => outside[Symbol.asyncDispose]());

beforeEach(() => {
  folder = createRecordFolder();
  for (const { signIn } of [outside.dropbox, outside.googleDrive]) signIn.decision = "allow";
  news = [];
  openBrowser = async (address) => void visit(address);
  const window = {
    isDestroyed: () => false,
    isMinimized: () => false,
    show: () => {},
    focus: () => news.push("window in front"),
    send: (channel: string, subject: { id: string } | string) =>
      news.push(`${channel} ${typeof subject === "string" ? subject : subject.id}`),
  };
  services = {
    userData: UserData,
    orvelLogger,
    addIpcAsyncListener: vi.fn<() => void>(),
    analyticsV2: { trackEventWithStatus: () => () => {} },
    desktopShell: {
      windows: { all: () => [window] },
      desktop: { openExternal: (address: string) => openBrowser(address) },
    },
    sendIPCEvent: (_channel: string, toast: { message: string }) => news.push(toast.message),
  } as unknown as Collaborators;
});
afterEach(() => rmSync(folder, { recursive: true }));

async function expectNobodyListens({ hostname, port }: URL): Promise<void> {
  const visitPort = async () => {
    const socket = connect(Number(port), hostname.replace(/[[\]]/g, ""));
    const outcome = await new Promise((resolve) => socket.on("connect", resolve).on("error", resolve));
    socket.destroy();
    return outcome;
  };
  // A sign-in of another test may have the port for a moment. These last as long as nobody answers.
  await expect.poll(visitPort).toMatchObject({ code: "ECONNREFUSED" });
}

test("accounts are connected, renewed and disconnected, and their tokens can't be read on the disk", async () => {
  const dropbox = new DropboxService(services);
  const { signIn } = outside.dropbox;
  const ann = { id: "dbid:AAAnn", email: "ann@example.test", displayName: "Ann Baker" };
  expect(await dropbox.authenticate()).toEqual(ann);
  await expect.poll(() => lastVisit.page).toContain("Success! Authorization complete");
  await expectNobodyListens(lastVisit.address);
  signIn.accounts.reverse();
  const bea = await dropbox.authenticate();
  signIn.accounts.reverse();
  // The first one signs in again, and is there only once.
  await dropbox.authenticate();
  expect(dropbox.getAccounts()).toEqual([bea, ann]);
  expect(news).toEqual([ann, bea, ann].flatMap(({ id }) => [`dropbox:accountAdded ${id}`, "window in front"]));

  const token = await dropbox.getValidAccessToken(ann.id);
  expect(signIn.accessTokens.get(token)?.account.email).toBe(ann.email);
  for (const record of ["dropboxTokens", "dropboxAccounts"]) {
    const { data } = JSON.parse(readFileSync(join(folder, `${record}.json`), "utf8")) as { data: string };
    expect(Buffer.from(data, "base64").toString()).not.toMatch(new RegExp(`${token}|ann@`));
  }

  dropbox.disconnectAccount(ann.id);
  expect(dropbox.getAccounts()).toEqual([bea]);
  await expect(dropbox.getValidAccessToken(ann.id)).rejects.toThrow("re-authentication required");
  expect(() => dropbox.disconnectAccount(ann.id)).toThrow(`Account ${ann.id} not found`);
  dropbox.disconnectAll();
  expect(UserData.get("dropboxTokens")).toEqual({});
  expect(news.slice(6)).toEqual([`dropbox:accountRemoved ${ann.id}`, `dropbox:accountRemoved ${bea.id}`]);
});

test.each<[string, () => void, string]>([
  ["denied", () => (outside.dropbox.signIn.decision = "deny"), "Access was denied in the browser."],
  ["answered with markup", () => (openBrowser = returnWith({ error: "<script>1" })), "OAuth error: <script>1"],
  ["answered without a code", () => (openBrowser = returnWith({ code: "" })), "No authorization code received"],
  ["answered with a wrong code", () => (openBrowser = returnWith({ code: "1" })), "invalid_grant"],
  ["left open", () => (openBrowser = async () => {}), "client identifier: see docs/cloudStorage.md"],
  [
    "only answered by another page",
    () => (openBrowser = returnWith({ state: "1", error: "Call 0900" })),
    "identifier:",
  ],
  ["shown by no browser", () => (openBrowser = () => Promise.reject(new Error("ENOENT"))), "Failed to open browser"],
  ["waiting for the system", () => (openBrowser = () => new Promise(() => {})), "Failed to open browser"],
])("a sign-in that is %s tells why and leaves nothing behind", async (_name, prepare, reason) => {
  let redirectUri = "";
  prepare();
  const open = openBrowser;
  openBrowser = (address) => {
    redirectUri = new URL(address).searchParams.get("redirect_uri")!;
    return open(address);
  };
  lastVisit = { address: new URL("about:blank"), page: "" };
  const dropbox = new DropboxService(services, { signInMs: 1500, browserMs: 300 });
  await expect(dropbox.authenticate()).rejects.toBeInstanceOf(Error);
  expect(news).toEqual([expect.stringContaining(reason)]);
  expect(news[0]).toMatch(/^Dropbox could not be connected\. /);
  await expectNobodyListens(new URL(redirectUri));
  expect(dropbox.getAccounts()).toEqual([]);
  expect(UserData.get("dropboxTokens", {})).toEqual({});
  expect(lastVisit.page).not.toContain("<script>");
});

test("attempts that nobody cares about any more end quietly", async () => {
  const drive = new GoogleDriveService(services, { signInMs: 1500, browserMs: 300 });
  const followLink = openBrowser;
  const begin = async () => {
    const { promise: isOpen, resolve } = Promise.withResolvers<void>();
    openBrowser = async () => resolve();
    // In a list, so that nobody waits for it here.
    const attempt = [drive.authenticate()];
    await isOpen;
    return attempt;
  };
  const [abandoned] = await begin();
  openBrowser = followLink;
  await drive.authenticate();
  await expect(abandoned).rejects.toThrow("OAuth callback timeout");

  const [interrupted] = await begin();
  drive.onDestroy();
  await expect(interrupted).rejects.toThrow("aborted");
  expect(news).toEqual(["googleDrive:accountAdded 1001", "window in front"]);
});

/** The tokens look as if an hour had passed. */
function letTokensExpire(record: string): void {
  const tokens = UserData.get<Record<string, OAuthTokens>>(record, {});
  for (const each of Object.values(tokens)) each.expiresAt = Date.now() + 60_000;
  UserData.set(record, tokens, true);
}

test("an expired access is renewed once for all who ask, and ends only when the provider says so", async () => {
  const drive = new GoogleDriveService(services);
  const { signIn } = outside.googleDrive;
  const { id } = await drive.authenticate();
  const first = await drive.getValidAccessToken(id);
  const countRequests = () => outside.googleDrive.listRequests("POST googleTokens/token").length;
  const before = countRequests();

  for (let hour = 1; hour <= 2; hour++) {
    letTokensExpire("googleDriveTokens");
    const [one, other] = await Promise.all([drive.getValidAccessToken(id), drive.getValidAccessToken(id)]);
    expect(one).not.toBe(first);
    expect(other).toBe(one);
    expect(countRequests()).toBe(before + hour);
  }

  letTokensExpire("googleDriveTokens");
  outside.googleDrive.misbehave("POST googleTokens/token", { status: 503 }, 4);
  await expect(drive.getValidAccessToken(id)).rejects.toThrow("Google Drive can't be reached (HTTP 503: ).");
  outside.googleDrive.misbehave("POST googleTokens/token", { body: "<h1>Welcome to the hotel</h1>" }, 1);
  await expect(drive.getValidAccessToken(id)).rejects.toThrow("answer can't be read");
  outside.googleDrive.misbehave("POST googleTokens/token", { status: 401, body: '{"error":"invalid_client"}' }, 1);
  await expect(drive.getValidAccessToken(id)).rejects.toThrow("docs/cloudStorage.md");
  expect(await drive.getValidAccessToken(id)).toBeTruthy();

  letTokensExpire("googleDriveTokens");
  signIn.refreshTokens.clear();
  await expect(drive.getValidAccessToken(id)).rejects.toThrow("re-authentication required");
  expect(UserData.get("googleDriveTokens")).toEqual({});
  // The account stays in the list, so that its backups can be found once the user has signed in again.
  expect(drive.getAccounts()).toHaveLength(1);
});

test("who disconnects an account while its access is renewed stays disconnected", async () => {
  const drive = new GoogleDriveService(services);
  const { id } = await drive.authenticate();
  letTokensExpire("googleDriveTokens");
  outside.googleDrive.misbehave("POST googleTokens/token", { delayMs: 100 }, 1);
  const token = drive.getValidAccessToken(id);
  drive.disconnectAccount(id);
  await expect(token).rejects.toThrow("re-authentication required");
  expect(UserData.get("googleDriveTokens")).toEqual({});
});

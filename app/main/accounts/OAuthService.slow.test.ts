import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type Outside, startStandIns } from "../../../test/standIns/startStandIns.ts";
import { orvelLogger } from "../../node/orvelLogger.ts";
import { moveEndpoints } from "../../shared/constants/endpoints.ts";
import { createRecordFolder } from "../platform/app/testing/createRecordFolder.ts";
import { UserData } from "../platform/app/UserData.ts";
import type { AccountsFloor } from "./AccountsFloor.ts";
import { OrvelHubOAuthService } from "./hub/OrvelHubOAuthService.ts";
import { VelOAuthService } from "./veltrane/VelOAuthService.ts";

let outside: Outside<"hub" | "identity">;
let folder: string;
let services: AccountsFloor;
/** What the user reads in toasts, and the names of all other events. */
let news: string[];
/** What the browser does with the addresses that it gets. */
let openBrowser: (address: string) => unknown;
/** Where the browser went at last, and what it showed. */
let lastVisit: { address: string; page: string };

async function visit(address: string): Promise<void> {
  const response = await fetch(address);
  lastVisit = { address: response.url, page: await response.text() };
}

beforeAll(async () => {
  outside = await startStandIns("hub", "identity");
  moveEndpoints(outside.endpoints);
});
afterAll(() => outside[Symbol.asyncDispose]());

beforeEach(() => {
  folder = createRecordFolder();
  for (const { signIn } of [outside.hub, outside.identity]) signIn.decision = "allow";
  news = [];
  openBrowser = vi.fn<typeof openBrowser>(visit);
  services = {
    userData: UserData,
    orvelLogger,
    analyticsV2: { trackEventWithStatus: () => () => {} },
    browserManager: { openInBrowser: async (address: string) => (await openBrowser(address)) !== false },
    desktopShell: { windows: { all: () => [] } },
    sendIPCEvent: (channel: string, toast?: { message?: string }) => news.push(toast?.message ?? channel),
  } as unknown as AccountsFloor;
});
afterEach(() => {
  outside.hub.behave();
  outside.identity.behave();
  rmSync(folder, { recursive: true });
});

const kinds = {
  hub: { Service: OrvelHubOAuthService, record: "hub-api", route: "POST hub/oauth/token" },
  identity: { Service: VelOAuthService, record: "velOAuth", route: "POST identity/oauth2/default/v1/token" },
} as const;

/** Starts the application again. Its tokens have expired meanwhile. */
function wakeUp(kind: keyof typeof kinds) {
  const { Service, record } = kinds[kind];
  UserData.set(record, { ...UserData.get<object>(record, {}), expiration: Date.now() - 7 * 86_400_000 }, true);
  return new Service(services);
}

test("sign-ins that run at once end with the right tokens, which can't be read on the disk", async () => {
  const opened: string[] = [];
  openBrowser = (address) => opened.push(address);
  const hub = new OrvelHubOAuthService(services);
  const identity = new VelOAuthService(services);
  const signIns = [hub.authenticate(), identity.authenticate(), identity.authenticate()];
  await expect.poll(() => opened).toHaveLength(3);
  // In another order than they began.
  for (const address of opened.toReversed()) await visit(address);
  const [hubTokens, , identityTokens] = await Promise.all(signIns);
  expect(outside.hub.signIn.accessTokens.has(hubTokens!.accessToken)).toBe(true);
  expect(await hub.getAccessToken()).toBe(hubTokens!.accessToken);
  const identityToken = (await identity.getAccessToken())!;
  expect(outside.identity.signIn.accessTokens.has(identityToken)).toBe(true);
  expect(identityToken).not.toBe(identityTokens!.accessToken);
  for (const { record } of Object.values(kinds)) {
    const { data } = JSON.parse(readFileSync(join(folder, `${record}.json`), "utf8")) as { data: string };
    expect(Buffer.from(data, "base64").toString()).not.toMatch(
      new RegExp(`${identityToken}|${hubTokens!.accessToken}`),
    );
  }
});

test("whoever closes the browser's page again and again can still sign in, without a word about the others", async () => {
  const opened: string[] = [];
  openBrowser = (address) => opened.push(address);
  const identity = new VelOAuthService(services);
  const outcomes: Promise<string>[] = [];
  // One more than there are ports. Another program may have some.
  while (outcomes.length < 5) {
    const signIn = identity.authenticate();
    outcomes.push(signIn.then(() => "signed in", String));
    await expect.poll(() => opened).toHaveLength(outcomes.length);
  }
  for (const address of opened.slice(1)) await visit(address);
  const { size } = new Set(opened.map((address) => new URL(address).searchParams.get("redirect_uri")));
  expect(size).toBeGreaterThan(1);
  expect(await Promise.all(outcomes)).toEqual([
    ...Array<unknown>(5 - size).fill(expect.stringMatching(/^SignInReplacedError/)),
    ...Array<string>(size).fill("signed in"),
  ]);
  expect(new Set(news)).toEqual(new Set(["velOauth:success"]));
});

test("who has no browser learns so at once", async () => {
  openBrowser = () => false;
  await expect(new OrvelHubOAuthService(services).authenticate()).rejects.toThrow("Failed to open browser");
  expect(news).toEqual(["Orvel Hub could not be connected. Failed to open browser"]);
});

test.each(["hub", "identity"] as const)("who is signed in to %s stays so until it refuses", async (kind) => {
  const { Service, record, route } = kinds[kind];
  const { idToken } = await new Service(services).authenticate();
  const standIn = outside[kind] as Outside<"hub">["hub"];
  news = [];
  openBrowser = vi.fn<typeof openBrowser>();

  standIn.misbehave(route as never, { status: 500 });
  let service = wakeUp(kind);
  await expect(service.getAccessToken()).rejects.toThrow("can't be reached (HTTP 500: ).");
  standIn.behave();
  standIn.requests.length = 0;
  const tokens = await Promise.all([service.getAccessToken(), service.getAccessToken()]);
  expect(standIn.signIn.accessTokens.has(tokens[0]!)).toBe(true);
  expect(tokens[1]).toBe(tokens[0]);
  expect(standIn.listRequests(route as never)).toMatchObject([{ headers: { "user-agent": "OrvelWP/1.0" } }]);

  // This time, the answer has only what has changed.
  const issued = standIn.signIn.issueTokens();
  const reply = JSON.stringify({ access_token: issued.access_token, expires_in: 3600 });
  standIn.misbehave(route as never, { body: reply }, 1);
  const { refreshToken } = UserData.get<{ refreshToken?: string }>(record, {});
  service = wakeUp(kind);
  expect(await service.getAccessToken()).toBe(issued.access_token);
  expect(UserData.get(record)).toMatchObject({ refreshToken, idToken: idToken ?? "" });

  standIn.signIn.refreshTokens.clear();
  service = wakeUp(kind);
  expect(await service.getAccessToken()).toBeUndefined();
  expect(UserData.get(record)).toBeUndefined();
  expect(news.filter((each) => each !== "updatedHubTokens")).toEqual([
    kind === "hub" ? "orvelHubOauth:signedOut" : "velOauth:signedOut",
    expect.stringMatching(/has ended your sign-in\. Please sign in again\.$/),
  ]);
  expect(openBrowser).not.toHaveBeenCalled();
});

test("a token that has ended before its time is replaced, and a full disk does not lose the new one", async () => {
  const identity = new VelOAuthService(services);
  const { accessToken } = await identity.authenticate();
  const sent: (string | undefined)[] = [];
  const send = async (token: string | undefined) => {
    sent.push(token);
    return new Response(null, { status: outside.identity.signIn.accessTokens.has(token ?? "") ? 204 : 401 });
  };
  outside.identity.signIn.accessTokens.clear();
  expect((await identity.sendWithToken(send)).status).toBe(204);
  expect(sent).toEqual([accessToken, await identity.getAccessToken()]);

  outside.identity.signIn.accessTokens.clear();
  const set = vi.spyOn(UserData, "set").mockImplementation(() => {
    throw new Error("ENOSPC");
  });
  await expect(identity.sendWithToken(send)).rejects.toThrow("ENOSPC");
  set.mockRestore();
  expect((await identity.sendWithToken(send)).status).toBe(204);
});

test("who signs out does so in the browser too, unless nobody was signed in", async () => {
  const identity = new VelOAuthService(services);
  await identity.authenticate();
  expect(lastVisit.page).toContain("Success! Your Veltrane account is connected to Orvel");
  // Neither the code nor the state is left in the browser's address bar.
  expect(lastVisit.address).toMatch(/^http:\/\/localhost:\d+\/successPage$/);
  openBrowser = vi.fn<typeof openBrowser>();
  identity.signOut();
  identity.signOut();
  expect(openBrowser).toHaveBeenCalledOnce();
  const response = await fetch(vi.mocked(openBrowser).mock.calls[0]![0], { redirect: "manual" });
  expect(response.headers.get("location")).toBe("tarnwell-orvel://?velOAuthLogout=true");
  expect(await identity.getAccessToken()).toBeUndefined();
});

test("a hub sign-in that fails ends on the hub's page for that, and tells why", async () => {
  const hub = new OrvelHubOAuthService(services);
  outside.hub.signIn.decision = "deny";
  await expect(hub.authenticate()).rejects.toThrow("access_denied");
  await expect.poll(() => lastVisit.address).toMatch(/complete\/canceled$/);
  outside.hub.signIn.decision = "allow";
  outside.hub.misbehave("POST hub/oauth/token", { status: 400, body: '{"error":"invalid_grant"}' }, 1);
  await expect(hub.authenticate()).rejects.toThrow("invalid_grant");
  await expect.poll(() => lastVisit.address).toMatch(/complete\/errored\?message=HTTP\+400/);
  expect(news).toEqual([
    "Orvel Hub could not be connected. Access was denied in the browser.",
    expect.stringContaining("Orvel Hub could not be connected. HTTP 400"),
  ]);
});

test("no tokens go to a hub that is none of the maker's", async () => {
  UserData.set("hub-api-settings", { baseUrl: "https://hub.example" });
  await expect(new OrvelHubOAuthService(services).authenticate()).rejects.toThrow(
    "https://hub.example is not a whitelisted Orvel Hub URL.",
  );
  expect(openBrowser).not.toHaveBeenCalled();
});

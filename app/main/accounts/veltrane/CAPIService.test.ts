/*
 * Runs the Veltrane client against local servers for hosting and identity. The service gets its
 * token from `tokens` at the moment of each call, so `signIn` or an empty object changes who is
 * asking without a new service. `tellSignIn` holds the listener that the service registers, and
 * calling it brings the news that somebody has signed in. The server keeps its sites and keys from
 * one test to the next, while faults, timers and the list of requests are reset.
 */
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type Outside, startStandIns } from "../../../../test/standIns/startStandIns.ts";
import { endpoints, moveEndpoints } from "../../../shared/constants/endpoints.ts";
import type { VelTokens } from "./VelOAuthService.ts";
import { CAPIService } from "./CAPIService.ts";

let outside: Outside<"hosting" | "identity">;
let capi: CAPIService;
let tokens: VelTokens;
/**
 * Set when `listen` subscribes. The fake `on` ignores the channel, so the listener registered last
 * is the one kept.
 */
let tellSignIn: () => void;
const sshKey = { getSSHKeyFingerprint: vi.fn<() => Promise<string | null>>(), removeSSHKey: vi.fn<() => void>() };

beforeAll(async () => {
  outside = await startStandIns("hosting", "identity");
  moveEndpoints(outside.endpoints);
});
afterAll(() => outside[Symbol.asyncDispose]());
beforeEach(() => {
  signIn(0);
  capi = new CAPIService({
    addIpcAsyncListener: () => {},
    desktopShell: { messages: { on: (_channel: string, listener: () => void) => (tellSignIn = listener) } },
    orvelLogger: { child: () => ({ info() {}, warn() {}, error() {} }) },
    sshKey,
    userData: { get: () => tokens },
    velOAuth: { sendWithToken: (send: (accessToken?: string) => unknown) => send(tokens.accessToken) },
  } as unknown as ConstructorParameters<typeof CAPIService>[0]);
  capi.listen();
  // Emptied in place, since some tests count the requests that they cause.
  outside.hosting.requests.length = 0;
});
afterEach(() => {
  // Done here so that the clock is real again even if the backup test fails halfway.
  vi.useRealTimers();
  outside.hosting.behave();
});

function signIn(person: number): void {
  const account = outside.identity.signIn.accounts[person];
  tokens = { accessToken: outside.identity.signIn.issueTokens({ account }).access_token, expiration: Infinity };
}

test("lists sites, and installs from the time before there were sites", async () => {
  const sites = await capi.getSiteAndInstallList();
  // Twelve are sites, as `getSiteList` shows further down. The thirteenth is an install that
  // belongs to no site, wrapped in an entry with its own id and name.
  expect(sites).toHaveLength(13);
  expect(sites[0]).toMatchObject({ name: "Harbour Bakery", installs: [{ phpVersion: "8.2" }, {}, {}] });
  expect(sites.at(-1)).toEqual({
    id: "install-flourblog",
    name: "flourblog",
    account: { id: "mill" },
    installs: [
      {
        id: "install-flourblog",
        name: "flourblog",
        environment: "production",
        cname: "flourblog.veltrane.example",
      },
    ],
  });
});

test("the first page tells how many there are", async () => {
  // Imitates a platform whose `count` shrinks with the offset: of 250 results, the pages at 0, 100
  // and 200 report 250, 150 and 50. The total therefore has to be taken from the first page, or
  // the listing would end too early.
  const list = async (count: number) => {
    const offsets: number[] = [];
    const all = await capi.getAllResults(async ({ limit, offset }) => {
      offsets.push(offset);
      return { count: count - offset, results: Array.from({ length: Math.min(limit, count - offset) }, () => offset) };
    });
    return [all.length, offsets];
  };
  expect(await list(100)).toEqual([100, [0]]);
  expect(await list(101)).toEqual([101, [0, 100]]);
  expect(await list(250)).toEqual([250, [0, 100, 200]]);
  // An answer with neither a count nor results is an empty list, not a failure.
  expect(await capi.getAllResults(async () => ({}))).toEqual([]);
});

test("the user stays known while the platform is in trouble, but not after somebody else has signed in", async () => {
  const ann = { userId: "user-ann", velEmail: "ann@example.test" };
  expect(await capi._getUserInfo()).toEqual(ann);
  outside.hosting.misbehave("GET hosting/v1/user", { status: 403 });
  // The platform refuses, and the answer from the call before is given again.
  expect(await capi._getUserInfo()).toEqual(ann);

  signIn(1);
  tellSignIn();
  // The news of the sign-in has cleared what was remembered, so the same refusal now leaves
  // nothing to return.
  expect(await capi._getUserInfo()).toBeNull();
  outside.hosting.behave();
  expect(await capi._getUserInfo()).toMatchObject({ userId: "user-bea" });

  tokens = {};
  // Having no token gives an error object, whereas a refusal with nothing remembered gives null.
  expect(await capi._getUserInfo()).toEqual({ error: "Something went wrong" });
  signIn(0);
  outside.hosting.misbehave("GET hosting/v1/user", { status: 403 });
  // Null although `tellSignIn` wasn't called this time: the user found before the token went
  // missing isn't passed off as the one who signs in now.
  expect(await capi._getUserInfo()).toBeNull();
});

test("an answer for whoever was signed in before is not kept", async () => {
  outside.hosting.misbehave("GET hosting/v1/user", { delayMs: 50 }, 1);
  const first = capi._getUserInfo();
  // Waits until the request has arrived. Changing the account any sooner would send it with the
  // new token and miss the case of a late answer.
  await expect.poll(() => outside.hosting.requests).toHaveLength(1);
  signIn(1);
  tellSignIn();
  expect(await first).toBeNull();
});

test("makes a site with an install and deletes both", async () => {
  const site = await capi.createSite({ name: "Jam", accountId: "bakery" });
  // Narrows the type as well, since `createSite` returns either the site or an object with
  // `error`.
  if ("error" in site) throw new Error("It was refused.");
  const request = { name: "jam", accountId: "bakery", siteId: site.id, environment: "staging" } as const;
  expect(await capi.createInstall(request)).toMatchObject({ name: "jam", site: { id: site.id }, status: "pending" });
  expect(await capi.deleteSite(site.id)).toBeUndefined();
  expect(await capi.getSiteList()).toHaveLength(12);
});

test("windows learn why something was not made", async () => {
  const site = { name: "Mill Museum", accountId: "mill" };
  const { hosting } = outside;
  // `createSite` returns a refusal instead of throwing it, with the status and the parsed body
  // under `error`.
  expect(await capi.createSite(site)).toMatchObject({
    error: { status: 400, statusText: "Bad Request", response: { errors: [{ code: "taken" }, {}] } },
  });
  hosting.misbehave("POST hosting/v1/sites", { status: 502, body: "<html>" }, 1);
  // The body isn't JSON, yet the status still gets through.
  expect(await capi.createSite(site)).toMatchObject({ error: { status: 502 } });

  const { hosting: address } = endpoints;
  moveEndpoints({ hosting: "http://127.0.0.1:9" });
  const outcome = await capi.createSite(site);
  // The same lack of an answer makes `createSshKey` reject, while `createSite` reports it as
  // status 0.
  await expect(capi.createSshKey("key")).rejects.toThrow("Veltrane gave no answer: ");
  // Put back before the outcome is compared, so that a mismatch there doesn't leave later tests
  // with the wrong address.
  moveEndpoints({ hosting: address });
  expect(outcome).toEqual({
    error: { status: 0, statusText: "", response: { message: expect.stringContaining("Veltrane gave no answer: ") } },
  });
});

test("an error answer says what was tried, and keeps what the platform says", async () => {
  await expect(capi.getInstall("gone")).rejects.toMatchObject({
    name: "ResponseBodyError",
    message: "Error getting install gone: Response returned an error code. 404 Not Found",
    responseJson: { message: "Not Found" },
  });
  tokens = {};
  // Without a token the call fails, and the message still names the kind of cache that was to be
  // flushed.
  await expect(capi.purgeCache("install-millmuseum", "cdn")).rejects.toThrow("Error flushing cdn cache: ");
});

test("domains are read with the token too", async () => {
  expect(await capi.listDomains("install-millmuseum")).toMatchObject([{ name: "millmuseum.veltrane.example" }]);
});

test.each([
  ["completed", undefined],
  ["aborted", 'The backup ended as "aborted".'],
])("a backup that is %s", async (status, reason) => {
  outside.hosting.backupOutcome = status;
  // Replaces the global `setTimeout` alone. The loop below relies on `delay` from Node's own
  // module, which has to follow the real clock.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  // Null means that the backup is still running, because undefined is the outcome of a success.
  let outcome: string | undefined | null = null;
  void capi.createBackup("install-millmuseum", "Before a push").then(
    () => (outcome = undefined),
    (error: Error) => (outcome = error.message),
  );
  while (outcome === null) {
    // The 20 real milliseconds let answers arrive over the network. Then the fake clock jumps five
    // seconds to get past the pause before the next read.
    await delay(20);
    vi.advanceTimersByTime(5000);
  }
  expect(outcome).toBe(reason);
  // Both outcomes are reached at the third read, so a failed backup isn't asked about any further.
  expect(outside.hosting.listRequests("GET hosting/v1/installs/:id/backups/:backup")).toHaveLength(3);
});

test("the application's key goes from the account, and from this computer in any case", async () => {
  const line = `ssh-rsa ${Buffer.from("key").toString("base64")} Orvel`;
  await capi.createSshKey(line);
  const [{ fingerprint }] = (await capi.listSshKeys()) as [{ fingerprint: string }];
  // The account's own fingerprint is given as that of the local key, so the service can find which
  // entry to delete.
  sshKey.getSSHKeyFingerprint.mockResolvedValue(fingerprint);
  outside.hosting.misbehave("DELETE hosting/v1/ssh_keys/:uuid", { status: 403 }, 1);
  await capi.removeVelSshKey();
  // The platform refused the deletion once, so the key is still on the account, but the call
  // didn't reject. The second try removes it.
  expect(await capi.listSshKeys()).toHaveLength(1);
  await capi.removeVelSshKey();
  expect(await capi.listSshKeys()).toEqual([]);
  // Once for each try, including the one that the platform refused.
  expect(sshKey.removeSSHKey).toHaveBeenCalledTimes(2);
});

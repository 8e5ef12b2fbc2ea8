import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { type Outside, startStandIns } from "../../../../test/standIns/startStandIns.ts";
import { moveEndpoints } from "../../../shared/constants/endpoints.ts";
import type { OrvelHubApiService } from "./OrvelHubApiService.ts";
import { createHubApi } from "./testing/createHubApi.ts";

let outside: Outside<"hub">;
let hub: OrvelHubApiService;
let accessToken: string | undefined;
let events: unknown[][];

beforeAll(async () => {
  outside = await startStandIns("hub");
  moveEndpoints(outside.endpoints);
});
afterAll(() => outside[Symbol.asyncDispose]());

beforeEach(() => {
  signIn(0);
  events = [];
  hub = createHubApi(
    () => accessToken,
    (...event) => events.push(event),
  );
});
afterEach(() => outside.hub.behave());

function signIn(person: number): void {
  const account = outside.hub.signIn.accounts[person]!;
  accessToken = outside.hub.signIn.issueTokens({ account }).access_token;
}

test.each([
  [0, "AB", expect.stringContaining("&d=mp")],
  [1, "BM", null],
  [2, "D", null],
])(
  "the profile of person %i has initials, and a picture only if it is their own",
  async (person, initials, picture) => {
    signIn(person);
    const user = await hub.me();
    expect(user).toMatchObject({ initials, photo_url: picture });
    expect(events).toEqual([["orvelHubAPI:getUserSucces", user]]);
  },
);

test("a picture that can't be fetched takes away no profile", async () => {
  const { avatars } = outside.hub.addresses;
  outside.hub.addresses.avatars = "http://127.0.0.1:1";
  expect(await hub.me()).toMatchObject({ name: "Ann Baker", photo_url: null });
  outside.hub.addresses.avatars = avatars!;
});

test.each([
  [{ status: 500, body: "<h1>Sorry</h1>" }, "Orvel Hub gave no answer (HTTP 500)."],
  [{ body: '{"errors":[{"message":"Too many requests"}],"data":null}' }, "Too many requests"],
])("without a profile, everyone hears why: %j", async (fault, message) => {
  outside.hub.misbehave("POST hub/api/", fault);
  expect(await hub.me()).toBeInstanceOf(Error);
  expect(events).toEqual([["orvelHubAPI:getUserFailed", { message }]]);
  await expect(hub.logout()).resolves.toBeUndefined();
});

test("live links get the name that they had, unless somebody else has it now", async () => {
  const { subdomain, basicAuthUsername: username, basicAuthPassword: password } = await hub.getAvailableSubdomain();
  const auth = { type: "basic", credentials: { username, password } } as const;
  const request = (name: string) => hub.createTunnelRequest({ generated: false, name, auth });
  expect(await request(subdomain)).toMatchObject({ subdomain: { name: subdomain }, auth });
  await expect(request("taken")).rejects.toThrow("The supplied domain name is not available.");
  expect((await hub.createTunnelRequest()).auth.credentials).toHaveProperty("password");
});

test("whoever is not logged in reads that", async () => {
  accessToken = undefined;
  await expect(hub.createTunnelRequest()).rejects.toThrow("You are not logged in to Orvel. Unauthenticated.");
});

test("a profile that comes late doesn't bring back who has signed out meanwhile", async () => {
  const profile = hub.me();
  await hub.logout();
  expect(await profile).toHaveProperty("name", "Ann Baker");
  expect(events).toEqual([]);
});

test("a silent hub doesn't hold up who signs out", async () => {
  outside.hub.misbehave("POST hub/api/", "silence");
  await expect(hub.logout()).resolves.toBeUndefined();
}, 5000);

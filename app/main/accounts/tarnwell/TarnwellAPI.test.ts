/*
 * Runs the API client and its resources against a local server that can be told to misbehave.
 * `records` holds the credentials that the client reads afresh for each request, and `events`
 * collects the channels it would send to windows, so a test can tell a failed request from a
 * sign-out. The endpoints have to be moved before the client first needs its address, because it
 * remembers that address. Faults are cleared after each test.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { type Outside, startStandIns } from "../../../../test/standIns/startStandIns.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { moveEndpoints } from "../../../shared/constants/endpoints.ts";
import { processContext } from "../../../shared/processContext.ts";
import { TarnwellAPI } from "./TarnwellAPI.ts";

let outside: Outside<"olderHosting">;
let api: TarnwellAPI;
let records: Record<string, unknown>;
let events: string[];

beforeAll(async () => {
  outside = await startStandIns("olderHosting");
  moveEndpoints(outside.endpoints);
  processContext.machineInfo = { id: "machine" };
});
afterAll(() => outside[Symbol.asyncDispose]());

beforeEach(() => {
  records = { "tarnwell-api": outside.olderHosting.credentials };
  events = [];
  const services = {
    orvelLogger,
    sendIPCEvent: (channel: string) => events.push(channel),
    userData: {
      get: (name: string, defaults?: unknown) => records[name] ?? defaults,
      remove: (name: string) => delete records[name],
    },
  };
  // The first pause of a poll is 5 ms here instead of the default 1000, and grows from there: 5,
  // 5.5, 6.05 and so on.
  api = new TarnwellAPI(services as unknown as ConstructorParameters<typeof TarnwellAPI>[0], 5);
});
afterEach(() => outside.olderHosting.behave());

test("reads what the user has there", async () => {
  expect(await api.me()).toMatchObject({ username: "ann" });
  expect((await api.listSites()).map(({ id }) => id)).toEqual([12, 15, 18]);
  expect(await api.stagingSite(12).get()).toMatchObject({ primary_domain_url: "staging.candleworks.tarnwell.example" });
  expect((await api.listWordpressVersions())[0]).toEqual({ id: 61, full_version: "6.1.1" });
  expect(outside.olderHosting.requests.at(-1)!.query.toString()).toBe("sort_order=desc");
});

test("a migration is made and followed until it is ready, or has failed", async () => {
  const body = { partial_migration: { action: "pack", local_site_domain: "shop.local" } };
  const awaited = { prop: "status", value: "ready", errorValue: "error" } as const;
  const migration = await api.stagingSite(12).partialMigration().create(body);
  // The prefix `stg_` comes from the staging site's own `formatId`. The last part is the id that
  // `create` took from the answer, which is also why a second `create` on the same object is
  // refused below.
  expect(migration.requestPath).toEqual(["staging_sites", "stg_12", "partial_migrations", migration.id]);
  expect(await migration.pollFor(awaited)).toMatchObject({ id: migration.id, index_url: expect.any(String) });
  await expect(migration.create()).rejects.toThrow("Cannot create. ID already set.");

  outside.olderHosting.failsMigrations = true;
  const failing = await api.site(12).partialMigration().create(body);
  // The flag is off again before the poll starts, so the failure belongs to the migration that was
  // created while it was on.
  outside.olderHosting.failsMigrations = false;
  await expect(failing.pollFor(awaited)).rejects.toThrow(
    /^API is not returning expected response\. "status" is expected to be "ready"\.\nStack:\n.*Tarnwell reports that it has failed\./,
  );
});

test("the wait for a migration goes on when answers are lost, but not when the platform refuses or people give up", async () => {
  const { olderHosting } = outside;
  const route = "GET olderHosting/api/v2/:kind/:site/partial_migrations/:migration";
  const body = { partial_migration: { action: "pack", local_site_domain: "shop.local" } };
  const migration = await api.site(12).partialMigration().create(body);
  const wait = (signal?: AbortSignal) => migration.pollFor({ prop: "status", value: "ready", signal });
  // Two broken connections and then four answers of 503 are plain errors to `pollFor`, which
  // counts them as lost answers and reads again.
  olderHosting.misbehave(route, "cut", 2);
  expect(await wait()).toHaveProperty("status", "ready");
  olderHosting.misbehave(route, { status: 503 }, 4);
  expect(await wait()).toHaveProperty("status", "ready");

  olderHosting.misbehave(route, { status: 503 });
  // A fault that doesn't pass ends the wait after all. Its message is found in the stack that
  // `pollFor` appends to its own.
  await expect(wait()).rejects.toThrow("HTTP 503");
  olderHosting.requests.length = 0;
  olderHosting.misbehave(route, { status: 404, body: '{"error":"Not found"}' });
  await expect(wait()).rejects.toThrow("Not found");
  // A 404 becomes a `RefusedError`, which isn't a lost answer, so there is no second read.
  expect(olderHosting.requests).toHaveLength(1);
  olderHosting.behave();
  // The reason for the abort comes out as it is, because `pollFor` checks the signal before it
  // wraps an error.
  await expect(wait(AbortSignal.abort(new Error("Given up")))).rejects.toThrow(/^Given up$/);
});

// Each row takes another way through `readReply`: a message inside `errors`, an `error` field,
// which is a failure whatever the status, and `errors` as a bare string. JSON without a reason and
// a page that isn't JSON both leave just the status. The cut connection fails while the answer is
// being read.
test.each([
  [{ status: 422, body: '{"errors":{"message":"Site has already upgraded."}}' }, "Site has already upgraded."],
  [{ body: '{"error":"Not now"}' }, "Not now"],
  [{ status: 422, body: '{"errors":"Wrong"}' }, "Wrong"],
  [{ status: 500, body: '{"status":"down"}' }, "HTTP 500"],
  [{ status: 502, body: "<h1>Bad gateway</h1>" }, "HTTP 502"],
  ["cut" as const, "terminated"],
])("the answer %j is a failure, and the user stays signed in", async (fault, message) => {
  outside.olderHosting.misbehave("GET olderHosting/api/v2/users/me", fault);
  await expect(api.me()).rejects.toThrow(message);
  expect(api.authenticated).toBe(true);
  expect(events).toEqual([]);
});

test("whoever is refused is signed out and told so, and then nothing is asked any more", async () => {
  outside.olderHosting.misbehave("GET olderHosting/api/v2/users/me", { status: 401 });
  await expect(api.me()).rejects.toThrow("Tarnwell has ended the sign-in.");
  // The first two come from `flushCredentials`, the last from `tellSignedOut`.
  expect(events).toEqual(["flushedTarnApiCredentials", "refreshTarnAPI", "showToast"]);
  expect(api.authenticated).toBe(false);
  outside.olderHosting.requests.length = 0;
  await expect(api.me()).rejects.toThrow("You are signed out of Tarnwell.");
  // Without credentials there is no token, and `request` throws before it reaches the network.
  expect(outside.olderHosting.requests).toEqual([]);
});

test("a late refusal doesn't sign out whoever has signed in since", async () => {
  const current = records["tarnwell-api"];
  records["tarnwell-api"] = { authKey: "old", secret: "secret", clientId: "1" };
  const asked = api.me();
  // `me` runs synchronously up to its fetch, so it has already signed with the old key when the
  // record is exchanged here. On the 401 the two keys differ, and the current credentials stay.
  records["tarnwell-api"] = current;
  await expect(asked).rejects.toThrow("Tarnwell has ended the sign-in.");
  expect([api.authenticated, events]).toEqual([true, []]);
});

test("credentials of no use are removed when they are needed", () => {
  records["tarnwell-api"] = { authKey: "key", secret: "", clientId: "1" };
  // `authenticated` looks only for a record, not at what is in it, so it stays true until
  // `generateJWT` finds the record useless. No toast follows, as the platform hasn't refused
  // anybody.
  expect(api.authenticated).toBe(true);
  expect(api.generateJWT()).toBeNull();
  expect(api.authenticated).toBe(false);
  expect(events).toEqual(["flushedTarnApiCredentials", "refreshTarnAPI"]);
});

test("an id can't lead elsewhere, and some things can't be done", async () => {
  // The id is tested while the path is built, which is before anything is sent.
  await expect(api.site("../users/me").get()).rejects.toThrow("can't be an id");
  await expect(api.site().get()).rejects.toThrow("ID not set.");
  await expect(api.site(12).list()).rejects.toThrow("ID may not be set to list.");
  await expect(api.site().create()).rejects.toThrow("Not implemented.");
});

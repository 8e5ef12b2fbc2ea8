import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { Route } from "../../../../test/standIns/StandIn.ts";
import { type Outside, startStandIns } from "../../../../test/standIns/startStandIns.ts";
import { fetchPatiently } from "./fetchPatiently.ts";

let outside: Outside<"hosting" | "identity">;
let headers: Record<string, string>;

const routes: Record<string, Route> = {
  GET: "GET hosting/v1/sites",
  POST: "POST hosting/v1/sites",
  DELETE: "DELETE hosting/v1/sites/:id",
};
const webPage = { headers: { "content-type": "text/html; charset=utf-8" }, body: "<h1>Back soon</h1>" };
const paths: Record<string, string> = { GET: "/sites", POST: "/sites", DELETE: "/sites/site-kiteweek" };

beforeAll(async () => {
  outside = await startStandIns("hosting", "identity");
  const authorization = `Bearer ${outside.identity.signIn.issueTokens().access_token}`;
  headers = { authorization, "content-type": "application/json" };
});
afterAll(() => outside[Symbol.asyncDispose]());
beforeEach(() => {
  outside.hosting.behave();
  outside.hosting.requests.length = 0;
});

async function send(method: string, name?: string): Promise<number | string> {
  const body = name && JSON.stringify({ name, account_id: "bakery" });
  const url = outside.endpoints.hosting + "/v1" + paths[method]!;
  const times = { firstPauseMs: 10, patienceMs: 1500 };
  return await fetchPatiently(url, { method, headers, body }, times).then(
    ({ status }) => status,
    ({ message }: Error) => message,
  );
}

test.each([
  ["a busy platform", "GET", { status: 429 }, 200, 3],
  ["a busy platform", "POST", { status: 429 }, 201, 3],
  ["a server error", "GET", { status: 502 }, 200, 3],
  ["a server error", "POST", { status: 502 }, 502, 1],
  ["a web page", "GET", webPage, 200, 3],
  ["a web page", "POST", webPage, "Veltrane gave no answer: A web page came.", 1],
  ["an answer that was cut off", "GET", "cut", 200, 3],
  [
    "an answer that was cut off",
    "POST",
    "cut",
    "Veltrane gave no answer: The connection was lost (other side closed)",
    1,
  ],
  // The first of them has deleted the site, so the others don't find it.
  ["an answer that was cut off", "DELETE", "cut", 204, 3],
] as const)(
  "after %s, %s is sent again only if that does no harm",
  async (_fault, method, fault, outcome, requests) => {
    outside.hosting.misbehave(routes[method]!, fault, 2);
    expect(await send(method, method === "POST" ? crypto.randomUUID() : undefined)).toBe(outcome);
    expect(outside.hosting.requests).toHaveLength(requests);
  },
);

test.each([
  [{ status: 429 }, 429],
  ["silence", expect.stringContaining("Veltrane gave no answer: Request timed out")],
] as const)("patience ends: %o", async (fault, outcome) => {
  outside.hosting.misbehave(routes.GET!, fault);
  expect(await send("GET")).toEqual(outcome);
});

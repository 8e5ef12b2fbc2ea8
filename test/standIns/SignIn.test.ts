import { createHash, randomBytes } from "node:crypto";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Outside, startStandIns } from "./startStandIns.ts";

let outside: Outside<"dropbox" | "identity">;
beforeAll(async () => {
  outside = await startStandIns("dropbox", "identity");
});
afterAll(() => outside[Symbol.asyncDispose]());

const client = { client_id: "q7hn3vzk8tm2rbx", redirect_uri: "http://127.0.0.1:51234/callback" };
/**
 * 32 bytes become 43 characters of base64url, and so does the SHA-256 digest below, which is the
 * length that the page demands of a challenge.
 */
const verifier = randomBytes(32).toString("base64url");
const challenge = createHash("sha256").update(verifier).digest("base64url");

/** Opens the sign-in page, or sends its form. */
function openPage(more: Record<string, string> = {}, form?: Record<string, string>): Promise<Response> {
  // The ampersand in the state shows whether it is encoded properly on its way back: unescaped, it
  // would come back as "a".
  const request = { response_type: "code", state: "a&b", token_access_type: "offline", ...client, ...more };
  const query = new URLSearchParams({ code_challenge: challenge, code_challenge_method: "S256", ...request });
  const answer = form && { method: "POST", body: new URLSearchParams(form) };
  // Without a form, `answer` is undefined and this stays a GET. Redirects aren't followed, since
  // nothing here listens at the callback and the tests need the `location` header itself.
  return fetch(`${outside.endpoints.dropbox}/oauth2/authorize?${query}`, { redirect: "manual", ...answer });
}

/** Returns what the browser brings back to the application. */
async function signIn(decision = "allow", more: Record<string, string> = {}): Promise<Record<string, string>> {
  const response = await openPage(more, { decision, account: "bea@example.test" });
  const { origin, pathname, searchParams } = new URL(response.headers.get("location")!);
  // Only the query is returned, so the rest of the address has to be checked here.
  expect(origin + pathname).toBe(client.redirect_uri);
  return Object.fromEntries(searchParams);
}

async function askForTokens(form: Record<string, string>): Promise<Record<string, unknown>> {
  const body = new URLSearchParams({ ...client, ...form });
  const response = await fetch(`${outside.endpoints.dropboxApi}/oauth2/token`, { method: "POST", body });
  return (await response.json()) as Record<string, unknown>;
}

const redeem = (code = "", more: Record<string, string> = {}) =>
  askForTokens({ grant_type: "authorization_code", code, code_verifier: verifier, ...more });

async function readAccount(token: unknown): Promise<unknown> {
  const headers = { authorization: `Bearer ${String(token)}` };
  const url = `${outside.endpoints.dropboxApi}/2/users/get_current_account`;
  const response = await fetch(url, { method: "POST", headers });
  // A failure gives the bare status, which lets a test compare with 401 directly.
  return response.ok ? await response.json() : response.status;
}

test("whoever is allowed gets tokens for the chosen account, until they are taken away", async () => {
  const page = await (await openPage()).text();
  // The flag `s` lets the dot match line breaks, as the two buttons are on separate lines.
  expect(page).toMatch(/>Allow<.*>Deny</s);
  const { code, state } = await signIn();
  expect(state).toBe("a&b");
  const tokens = await redeem(code);
  const bea = { account_id: "dbid:AABea", email: "bea@example.test", name: { display_name: "Bea Miller" } };
  expect(await readAccount(tokens.access_token)).toEqual(bea);

  // This ends the access tokens alone, so the refresh token below still works.
  outside.dropbox.signIn.accessTokens.clear();
  expect(await readAccount(tokens.access_token)).toBe(401);
  const refresh = { grant_type: "refresh_token", refresh_token: String(tokens.refresh_token) };
  const { access_token: next, refresh_token: none } = await askForTokens(refresh);
  expect(await readAccount(next)).toEqual(bea);
  // Without rotation the answer has no new refresh token, and the old one stays valid until the
  // map is cleared.
  expect(none).toBeUndefined();
  outside.dropbox.signIn.refreshTokens.clear();
  expect(await askForTokens(refresh)).toEqual({ error: "invalid_grant" });
});

// The first two fail when the code is compared with what was stored for it. The secret fails
// earlier, before the code is looked at, hence the other error.
test.each([
  ["another verifier", { code_verifier: "x".repeat(43) }, "invalid_grant"],
  ["another redirect address", { redirect_uri: "http://127.0.0.1:49152/callback" }, "invalid_grant"],
  ["a secret that this service never gave", { client_secret: "x" }, "invalid_client"],
])("there are no tokens for %s", async (_case, wrong, error) => {
  const { code } = await signIn();
  expect(await redeem(code, wrong)).toEqual({ error });
});

test("a code works once", async () => {
  const { code } = await signIn();
  expect(await redeem(code)).toHaveProperty("access_token");
  // The first attempt has removed the code, so the same form now finds nothing.
  expect(await redeem(code)).toEqual({ error: "invalid_grant" });
});

test("who denies or asks wrongly gets no code, and an unknown address nobody at all", async () => {
  expect(await signIn("deny")).toEqual({ error: "access_denied", state: "a&b" });
  expect(await signIn("allow", { code_challenge_method: "plain" })).toHaveProperty("error", "invalid_request");
  // An unregistered address must not receive even an error, so the answer is a page with status
  // 400 and no `location`.
  const refused = await openPage({ redirect_uri: "http://127.0.0.1:80/callback" }, { decision: "allow" });
  expect([refused.status, refused.headers.get("location")]).toEqual([400, null]);
  // From here on the page sends browsers back at once unless a form says otherwise. The setting
  // outlasts this test.
  outside.dropbox.signIn.decision = "allow";
  expect((await openPage()).headers.get("location")).toContain("code=");
});

test("a refresh token that rotates works once, also below an address with a slash too many", async () => {
  const client_id = "Hx4tWq9mPz2vLk7sRb3n";
  const refresh = async (refresh_token: string) => {
    const body = new URLSearchParams({ client_id, grant_type: "refresh_token", refresh_token });
    const url = `${outside.endpoints.identity}//oauth2/default/v1/token`;
    return (await (await fetch(url, { method: "POST", body })).json()) as Record<string, string>;
  };
  // Called without arguments, this issues tokens for the first client in the rules, which has to
  // be the `client_id` above.
  const first = outside.identity.signIn.issueTokens().refresh_token!;
  const { refresh_token: second } = await refresh(first);
  // Using the old token again is refused but doesn't end its successor, as the next line shows.
  expect(await refresh(first)).toEqual({ error: "invalid_grant" });
  expect(await refresh(second!)).toHaveProperty("id_token");
});

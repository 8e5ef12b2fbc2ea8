import { afterAll, beforeAll, expect, test } from "vitest";
import { type Outside, startStandIns } from "./startStandIns.ts";

let outside: Outside<"hub">;
beforeAll(async () => {
  outside = await startStandIns("hub");
});
afterAll(() => outside[Symbol.asyncDispose]());

async function ask(authorization: string, query: string, variables?: object) {
  const headers = { authorization, "content-type": "application/json" };
  const body = JSON.stringify({ query, variables });
  const response = await fetch(`${outside.endpoints.hub}/api/`, { method: "POST", headers, body });
  return (await response.json()) as { data?: Record<string, unknown>; errors?: { message: string }[] };
}

test("who is signed in has a profile with a picture, and gets live links until they sign out", async () => {
  const authorization = `Bearer ${outside.hub.signIn.issueTokens().access_token}`;
  const { data } = await ask(authorization, "{ me { id ...names } } fragment names on User { name photo_url }");
  const { photo_url: pictureUrl, ...user } = data!.me as Record<string, string>;
  expect(user).toEqual({ id: "1", name: "Ann Baker" });
  const picture = await fetch(pictureUrl!.replace("&d=mp", "&d=404"));
  expect(picture.headers.get("content-type")).toBe("image/png");

  const mutation = `mutation createTunnelRequest($requestInput: createTunnelRequestInput) {
    createTunnelRequest(input: $requestInput) { cluster_url uuid subdomain { name } auth }
  }`;
  const auth = { type: "basic", credentials: { username: "ann", password: "bread" } };
  const request = (name: string) => ask(authorization, mutation, { requestInput: { generated: false, name, auth } });
  expect(await request("shop")).toMatchObject({ data: { createTunnelRequest: { subdomain: { name: "shop" }, auth } } });
  expect((await request("taken")).errors).toMatchObject([{ message: "The supplied domain name is not available." }]);
  const subdomain = await ask(authorization, "{ availableSubdomain { name auth { credentials { username } } } }");
  expect(subdomain.errors).toBeUndefined();

  await ask(authorization, "mutation { logout }");
  expect(await ask(authorization, "{ me { id } }")).toEqual({ errors: [{ message: "Unauthenticated." }] });
});

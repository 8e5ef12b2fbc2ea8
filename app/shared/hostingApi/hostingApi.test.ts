import { beforeEach, expect, test, vi } from "vitest";
import type { ConfigurationParameters } from "./Configuration.ts";
import { hostingApi } from "./hostingApi.ts";

const { BaseAPI, Configuration, FetchError, ResponseError } = hostingApi;
const fetchApi = vi.fn<(url: string, init: RequestInit) => Promise<Response>>();
const configure = (more?: ConfigurationParameters) => new Configuration({ basePath: "", fetchApi, ...more });

/** What was sent last. */
function readSent() {
  const [url, { method, headers, body }] = fetchApi.mock.lastCall!;
  return { url, method, headers: headers as Record<string, string>, body };
}

beforeEach(() => {
  fetchApi.mockReset().mockImplementation(async () => Response.json({}));
});

test("an operation fills in its path, its query and its body, and returns a record", async () => {
  const sites = new hostingApi.SiteApi(configure({ accessToken: "sesame" }));
  await sites.listSites({ offset: 0, limit: 100, accountId: "a b" });
  expect(readSent()).toMatchObject({ url: "/sites?limit=100&offset=0&account_id=a%20b", method: "GET" });
  await sites.listSites();
  expect(readSent().url).toBe("/sites");

  fetchApi.mockResolvedValue(Response.json({ id: "1", name: "Shop", group_name: null, owner: "ann" }, { status: 201 }));
  expect(await sites.createSite({ body: { name: "Shop", accountId: "mill" } })).toStrictEqual({
    id: "1",
    name: "Shop",
  });
  expect(readSent()).toEqual({
    url: "/sites",
    method: "POST",
    headers: { "Content-Type": "application/json", Authorization: "Bearer sesame" },
    body: '{"name":"Shop","account_id":"mill"}',
  });

  fetchApi.mockResolvedValue(new Response(null, { status: 204 }));
  expect(await sites.deleteSite({ siteId: "a/b c" })).toBeUndefined();
  expect(readSent().url).toBe("/sites/a%2Fb%20c");
});

test("what a request needs is checked in the order of the path, before anything is sent", async () => {
  const domains = new hostingApi.DomainApi(configure());
  const update = (parameters: object) => domains.updateDomain(parameters as never);
  await expect(update({ installId: "1" })).rejects.toMatchObject({
    name: "RequiredError",
    field: "domainId",
    message: "Required parameter requestParameters.domainId was null or undefined when calling updateDomain.",
  });
  await expect(update({ installId: "1", domainId: "2", body: null })).rejects.toMatchObject({ field: "body" });
  expect(fetchApi).not.toHaveBeenCalled();
});

const password = { username: "ann", password: "é" };
const basic = `Basic ${Buffer.from("ann:é").toString("base64")}`;
const token = { accessToken: "sesame" };
test.each([
  ["AccountApi", "getAccount", token, "own"],
  ["AccountApi", "getAccount", { ...token, ...password }, basic],
  ["InstallApi", "getInstall", password, "own"],
  ["InstallApi", "getInstall", { ...token, ...password }, "Bearer sesame"],
  ["SshKeyApi", "deleteSshKey", password, basic],
  ["SshKeyApi", "deleteSshKey", { ...token, ...password }, "Bearer sesame"],
  ["StatusApi", "status", { ...token, ...password }, undefined],
  ["StatusApi", "status", { headers: { Authorization: "mine" } }, "mine"],
] as const)("%s.%s with %o is authorized by %s", async (className, operation, credentials, expected) => {
  const api = new hostingApi[className](configure(credentials)) as unknown as Record<string, (_: object) => unknown>;
  await api[operation]!({ accountId: "1", installId: "1", sshKeyId: "1", authorization: "own" });
  expect(readSent().headers.Authorization).toBe(expected);
});

test("of an optional field, null and a missing key are one state when received; otherwise they are two", () => {
  const { AccountFromJSON, AccountToJSON, AccountUserFromJSON, AccountUserToJSON, InstallationFromJSON } = hostingApi;
  const install = { id: "1", name: "shop", php_version: null };
  expect(InstallationFromJSON({ ...install, site: null, primary_domain: null })).toStrictEqual(
    InstallationFromJSON(install),
  );
  expect(InstallationFromJSON(install)).toStrictEqual({ id: "1", name: "shop", phpVersion: null });

  const account = AccountFromJSON({ id: "1", name: "mill", nickname: null });
  expect(account).toStrictEqual({ id: "1", name: "mill", nickname: null });
  expect(AccountToJSON(account)).toStrictEqual({ id: "1", name: "mill" });

  expect(AccountUserToJSON(AccountUserFromJSON({ installs: null }))).toStrictEqual({ installs: null });
  expect(AccountUserToJSON(AccountUserFromJSON({}))).toStrictEqual({});
  expect(AccountFromJSON(null)).toBeNull();
});

test("records within records are converted, and a list must be one", () => {
  const { CreateBulkDomainsRequestToJSON, DomainFromJSON, DomainOrRedirectFromJSON, SiteFromJSON } = hostingApi;
  expect(SiteFromJSON({ account: { id: "1" }, installs: [{ php_version: "8.2" }] })).toStrictEqual({
    account: { id: "1" },
    installs: [{ phpVersion: "8.2" }],
  });
  expect(DomainOrRedirectFromJSON({ redirects_to: { id: 1 } })).toStrictEqual({ redirectsTo: { id: 1 } });
  expect(() => DomainFromJSON({ redirects_to: { id: 1 } })).toThrow('a list as "redirectsTo"');
  expect(() => CreateBulkDomainsRequestToJSON({} as never)).toThrow('a list as "domains"');
});

test("a record is known by the fields that it must have", () => {
  const install = { id: "1", name: "shop", account: {} };
  expect(hostingApi.instanceOfInstallation(install)).toBe(false);
  expect(hostingApi.instanceOfInstallation({ ...install, phpVersion: null })).toBe(true);
  expect(hostingApi.instanceOfAccount({ id: "1", name: "mill" })).toBe(true);
});

test.each([
  [{ ids: [1, 2], none: [] }, "ids=1&ids=2&none="],
  [{ ids: new Set(["a&b"]), is: true, not: null }, "ids=a%26b&is=true&not=null"],
  [{ filter: { name: "a b", deep: { er: 0 }, empty: {} } }, "filter%5Bname%5D=a%20b&filter%5Bdeep%5D%5Ber%5D=0"],
  [{ since: new Date(0) }, "since=1970-01-01T00%3A00%3A00.000Z"],
])("%o as a query", (parameters, query) => expect(hostingApi.querystring(parameters)).toBe(query));

test.each([
  ["application/vnd.api+json; charset=utf-8", { id: 1 }, '{"id":1}'],
  ["text/plain", "text", "text"],
  ["application/json", new URLSearchParams("id=1"), new URLSearchParams("id=1")],
])("a body of the type %s", async (type, body, sent) => {
  const api = new BaseAPI(configure({ headers: { "X-Gone": undefined } }));
  await api.request({ path: "/", method: "POST", headers: { "Content-Type": type }, body });
  expect(readSent()).toMatchObject({ headers: { "Content-Type": type }, body: sent });
  expect(readSent().headers).not.toHaveProperty("X-Gone");
});

test("an override has the last word about a request", async () => {
  const api = new hostingApi.SwaggerApi(configure());
  await api.swagger(async ({ init, context }) => ({ method: `${init.method} ${context.path}` }));
  expect(readSent().method).toBe("GET /swagger");
});

test("only a success is returned, and a lost connection names its reason", async () => {
  const api = new BaseAPI(configure());
  const request = () => api.request({ path: "/", method: "GET", headers: {} });
  fetchApi.mockResolvedValue(new Response("", { status: 300 }));
  await expect(request()).rejects.toThrow(ResponseError);
  const cause = new Error("no network");
  fetchApi.mockRejectedValue(cause);
  await expect(request()).rejects.toThrow(FetchError);
  await expect(request()).rejects.toMatchObject({ cause });
});

test("middleware changes requests and answers, but only those of its own client", async () => {
  const plain = new BaseAPI(configure());
  const changed = plain
    .withPreMiddleware(async ({ init }) => ({ url: "/changed", init }))
    .withMiddleware({ onError: async ({ error }) => new Response(String(error)) })
    .withPostMiddleware(async ({ response }) => {
      await response.text();
    })
    .withPostMiddleware(async ({ response }) => new Response(`${await response.text()}!`));
  const request = (api: typeof plain) => api.request({ path: "/", method: "GET", headers: {} });
  fetchApi.mockRejectedValue(new Error("no network"));
  expect(await (await request(changed)).text()).toBe("Error: no network!");
  expect(readSent().url).toBe("/changed");
  await expect(request(plain)).rejects.toThrow(FetchError);
  expect(readSent().url).toBe("/");
});

import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HooksMain } from "../hooks/HooksMain.ts";
import { processContext } from "../processContext.ts";
import type { SiteJSON, SiteService, SiteServices } from "../types/SiteJSON.ts";
import { connectSiteRegistry, Site } from "./Site.ts";

const nginx: SiteService = { version: "1.26.1", role: "http", ports: { HTTP: [10003] } };
const frontend: SiteService = { version: "1.0.0", role: "frontend", ports: { HTTP: [10010] } };
const withFrontend: SiteServices = { nginx, frontend };
const withoutPorts: SiteServices = { nginx: { ...nginx, ports: undefined } };
const shop: SiteJSON = {
  id: "k3Jx9aB",
  name: "Shop",
  path: "~/Orvel Sites/shop/",
  domain: "shop.local",
  services: { nginx },
};

beforeEach(() => {
  processContext.homePath = "/home/user";
  processContext.shellPaths = {
    appPath: "/app",
    resourcesPath: "/resources",
    userDataPath: "/home/user/.config/Orvel",
  };
  connectSiteRegistry((id) => (id === shop.id ? shop : null));
});
afterEach(() => {
  vi.unstubAllGlobals();
});

test.each([
  ["the given name wins", { id: shop.id, name: "New" }, { ...shop, name: "New" }],
  ["no services are none", { id: shop.id, services: null }, shop],
  ["given services are never completed", { id: shop.id, services: {} }, { id: shop.id, services: {} }],
  ["an unknown id adds nothing", { id: "unknown" }, { id: "unknown" }],
])("a partial record is completed from the registry: %s", (_case, record, expected) => {
  expect(new Site(record as Partial<SiteJSON>).toJSON()).toStrictEqual(expected);
});

test("a record that windows have collected is stored without what is derived", () => {
  const { paths, url, host } = new Site(shop);
  const connection = { hostId: "vel", remoteSiteId: "7" };
  const record = { ...shop, paths, url, host, container: "x", hostConnections: { 0: connection } };
  const site = new Site(record as unknown as SiteJSON);
  expect(site.url).toBe("http://shop.local");
  expect(JSON.parse(JSON.stringify(site))).toEqual({ ...shop, hostConnections: [connection] });
});

test("services are found by name and by role", () => {
  const site = new Site({
    ...shop,
    services: { php: { name: "interpreter", version: "8.2.29", role: "php" }, apache: { ...nginx }, nginx },
  });
  expect(site.getService("php")).toMatchObject({ name: "php", version: "8.2.29" });
  expect(site.getService("mysql")).toBeNull();
  expect(site.getServices().map(({ name }) => name)).toEqual(["interpreter", "apache", "nginx"]);
  expect(site.getSiteServiceByRole("http")?.name).toBe("apache");
  expect(site.getSiteServiceByRole("db")).toBeUndefined();
});

test.each([
  { services: shop.services, routing: false, host: "shop.local", frontendHost: "shop.local" },
  { services: shop.services, routing: true, host: "localhost:10003", frontendHost: "localhost:10003" },
  { services: withFrontend, routing: false, host: "localhost:10003", frontendHost: "shop.local" },
  { services: withFrontend, routing: true, host: "localhost:10003", frontendHost: "localhost:10010" },
  { services: withFrontend, routing: true, forced: true, host: "shop.local", frontendHost: "shop.local" },
  { services: withoutPorts, routing: true, host: "shop.local", frontendHost: "shop.local" },
])("addresses: %j", ({ services, routing, forced, host, frontendHost }) => {
  vi.stubGlobal("localhostRouting", routing);
  vi.stubGlobal("forceSiteDomainAsHost", forced);
  const site = new Site({ ...shop, services });
  expect(site).toMatchObject({
    host,
    frontendHost,
    url: `http://${frontendHost}`,
    frontendUrl: `http://${frontendHost}`,
  });
  site.protocol = "https";
  expect(site).toMatchObject({ backendUrl: `https://${host}`, adminUrl: `https://${host}/wp-admin/` });
});

test("add-ons change addresses, and one that fails leaves them as they are", () => {
  const isOurs = (site: Site) => site.domain === "filtered.local";
  HooksMain.addFilter("siteUrl", (url, site) => (isOurs(site) ? `${url}:8080` : url));
  HooksMain.addFilter("siteAdminUrl", (url, site) => (isOurs(site) ? `${url}?from=orvel` : url));
  const site = new Site({ ...shop, domain: "filtered.local" });
  expect(site.adminUrl).toBe("http://filtered.local:8080/wp-admin/?from=orvel");

  HooksMain.addFilter("siteUrl", (url, failing) => {
    if (failing.domain === "failing.local") throw new Error("Out of addresses");
    return url;
  });
  expect(new Site({ ...shop, domain: "failing.local" }).adminUrl).toBe("http://failing.local/wp-admin/");

  HooksMain.addFilter("siteAdminUrl", () => undefined as never);
  expect(new Site(shop).adminUrl).toBe("http://shop.local/wp-admin/");
});

test("folders", () => {
  const expected = {
    app: "/home/user/Orvel Sites/shop/app",
    sql: "/home/user/Orvel Sites/shop/app/sql",
    webRoot: "/home/user/Orvel Sites/shop/app/public",
    confTemplates: "/home/user/Orvel Sites/shop/conf",
    logs: "/home/user/Orvel Sites/shop/logs",
    runData: "/home/user/.config/Orvel/run/k3Jx9aB",
    conf: "/home/user/.config/Orvel/run/k3Jx9aB/conf",
  };
  expect(new Site(shop).paths).toEqual(expected);
  expect(new Site({ ...shop, path: "/home/user/./x/..//Orvel Sites/shop" }).paths).toEqual(expected);
});

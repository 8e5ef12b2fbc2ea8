import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SiteJSON, SiteServices } from "../../../shared/types/SiteJSON.ts";
import { processContext } from "../../../shared/processContext.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { UserData } from "../../platform/app/UserData.ts";
import type { ServiceContainer } from "../../platform/serviceContainer/ServiceContainer.ts";
import { setServiceContainer } from "../../platform/serviceContainer/getServiceContainer.ts";
import { SiteData } from "./SiteData.ts";
import { SiteDataService } from "./SiteDataService.ts";

const sendIPCEvent = vi.fn<(channel: string, ...args: unknown[]) => void>();

const services: SiteServices = {
  php: { name: "php", version: "8.2.29", type: "vuzereror", role: "php", ports: { cgi: [10000] } },
  mysql: { name: "mysql", version: "8.4.0", type: "vuzereror", role: "db", ports: { MYSQL: [10001] } },
  nginx: { name: "nginx", version: "1.26.1", type: "vuzereror", role: "http", ports: { HTTP: [10002] } },
  mailpit: { name: "mailpit", version: "1.24.1", type: "vuzereror", ports: { WEB: [10003], SMTP: [10004] } },
};
const createSite = (id: string, changes: object = {}): SiteJSON => ({
  id,
  name: `Site ${id}`,
  path: `~/Orvel Sites/${id}`,
  domain: `${id}.local`,
  workspace: null,
  ports: {},
  services,
  ...changes,
});

let folder: string;
let siteData: SiteDataService;
const put = (path: string, text = "") => {
  mkdirSync(dirname(join(folder, path)), { recursive: true });
  writeFileSync(join(folder, path), text);
};
const store = (sites: Record<string, unknown>) => put("sites.json", JSON.stringify(sites));
const stored = () => JSON.parse(readFileSync(join(folder, "sites.json"), "utf8")) as Record<string, SiteJSON>;
const readRepaired = (changes: object): SiteJSON => {
  store({ abc: createSite("abc", changes) });
  return siteData.getSite("abc")!.toJSON();
};

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-sites-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: join(folder, "resources"), userDataPath: folder };
  processContext.homePath = folder;
  sendIPCEvent.mockClear();
  siteData = new SiteDataService({ orvelLogger, userData: UserData, sendIPCEvent });
});
afterEach(() => rmSync(folder, { recursive: true }));

test("a change keeps all other members, is stored at once, and everyone hears of it", () => {
  const frontend = { version: "1.0.0", role: "frontend" as const };
  store({ first: createSite("first", { services: { ...services, frontend } }), second: createSite("second") });
  siteData.updateSite("first", { name: "Shop", services, path: undefined });

  const expected = { first: createSite("first", { name: "Shop" }), second: createSite("second") };
  expect(stored()).toEqual(expected);
  expect(Object.keys(stored())).toEqual(["first", "second"]);
  expect(siteData.getSite("first")?.toJSON()).toEqual(expected.first);
  expect(sendIPCEvent.mock.calls).toEqual([["refreshSites", expected]]);
});

test("a change that changes nothing does not wait for the disk, but everyone hears of it", () => {
  store({ shop: createSite("shop") });
  siteData.updateSite("shop", { name: "Shop" });
  const readFile = () => statSync(join(folder, "sites.json")).ino;
  const file = readFile();
  sendIPCEvent.mockClear();
  siteData.updateSite("shop", { services });
  expect(readFile()).toBe(file);
  expect(sendIPCEvent).toHaveBeenCalledOnce();

  store({ shop: createSite("shop", { name: "Changed by hand" }) });
  siteData.updateSite("shop", { name: "Shop" });
  expect(stored().shop!.name).toBe("Shop");
});

test("work that goes on for a deleted site does not bring it back", () => {
  siteData.addSite("abc", createSite("abc"));
  siteData.deleteSite("abc");
  sendIPCEvent.mockClear();
  siteData.updateSite("abc", createSite("abc"));
  siteData.deleteSite("abc");
  expect(stored()).toEqual({});
  expect(sendIPCEvent).not.toHaveBeenCalled();
});

test("add-ons add sites through either operation of the facade", () => {
  setServiceContainer({ get: () => siteData } as unknown as ServiceContainer);
  SiteData.addSite("first", createSite("first"));
  SiteData.updateSite("second", createSite("second"));
  SiteData.updateSite("second", { name: "Shop" });
  SiteData.updateSite("third", { name: "Only a name" });
  expect(Object.values(SiteData.getSites()).map(({ name }) => name)).toEqual(["Site first", "Shop"]);
});

test.each([
  ["a name that is no text", { name: 5 }],
  ["no folder", { path: "" }],
  ["a name that colours the terminal", { name: "Shop\u001b[31m" }],
  ["a folder with a second line", { path: "~/Sites/shop\nport=1" }],
  ["services as queries answer them", { services: [{ name: "php" }] }],
  ["a domain with a second line", { domain: "shop.local\n127.0.0.1 bank.example" }],
  ["a domain that leads elsewhere", { domain: "../../shop" }],
  ["a domain with a blank", { domain: "my site.local" }],
  ["a domain that is too long for the name of a file", { domain: `${"a".repeat(260)}.local` }],
  ["a domain that another site has", { domain: "Taken.local" }],
  ["a domain that leads to another site", { domain: "www.taken.local" }],
])("%s is refused and changes nothing", (_case, changes) => {
  store({ abc: createSite("abc"), taken: createSite("taken") });
  const before = stored();
  expect(() => siteData.updateSite("abc", changes as object)).toThrow(/site/);
  expect(() => siteData.addSite("new", { ...createSite("new"), ...(changes as object) })).toThrow(/site/);
  expect(stored()).toEqual(before);
  expect(sendIPCEvent).not.toHaveBeenCalled();
});

test.each(["a text", null, [createSite("abc")], { id: "abc", name: "Shop" }])("%j is no site", (record) => {
  expect(() => siteData.addSite("abc", record as SiteJSON)).toThrow("A site");
  expect(siteData.getSites()).toEqual({});
});

test("what old versions let pass can be read, and changed in all else", () => {
  const old = { domain: "my site.local" };
  store({ first: createSite("first", old), second: createSite("second", old) });
  siteData.updateSite("second", { ...createSite("second", old), name: "Shop" });
  expect(siteData.getSites()).toMatchObject({ first: old, second: { ...old, name: "Shop" } });
});

test("whatever the file holds is seen at once", async () => {
  store({ abc: createSite("abc", { name: "One" }) });
  expect(siteData.getSite("abc")?.name).toBe("One");
  // Neither its size nor, on some systems, its time tells that it has changed.
  store({ abc: createSite("abc", { name: "Two" }) });
  expect(siteData.getSite("abc")?.name).toBe("Two");

  siteData.updateSite("abc", { name: "Three" });
  await UserData.updateSiteProperty("abc", "remoteBackups.resticRepoId", "r1");
  siteData.updateSite("abc", { xdebugEnabled: true });
  expect(stored().abc).toMatchObject({ name: "Three", remoteBackups: { resticRepoId: "r1" }, xdebugEnabled: true });

  UserData.remove("sites");
  expect(siteData.getSites()).toEqual({});
});

test("nobody's changes to a model reach the next reader", () => {
  store({ abc: createSite("abc"), def: createSite("def") });
  const given = { services: structuredClone(services) };
  siteData.updateSite("abc", given);
  given.services.php!.ports!.cgi!.push(1);
  for (const site of [siteData.getSite("abc")!, siteData.getSites().abc!, siteData.getSiteByProperty("id", "abc")!]) {
    expect(site.services).toEqual(services);
    site.services.php!.ports!.cgi!.push(1);
    site.services.php!.version = "5.6";
    delete site.services.nginx;
  }
  siteData.updateSite("def", { name: "Shop" });
  expect(stored().abc).toEqual(createSite("abc"));
});

test.each([
  [{ environmentVersion: "1.0" }, { environmentVersion: "1.0.0" }],
  [{ environmentVersion: "1.0.0" }, { environmentVersion: "1.0.0" }],
  [{ environmentVersion: "1" }, { environmentVersion: "1" }],
  [{ workspace: "" }, { workspace: null }],
  [{ multiSite: "no" }, { multiSite: "" }],
  [{ multiSite: "ms-subdir" }, { multiSite: "ms-subdir" }],
  [{ ports: undefined }, { ports: {} }],
  [{ tarnwellConnect: "" }, { tarnwellConnect: "" }],
  [{ id: "copied" }, { id: "abc" }],
  [
    { name: 2026, path: null, domain: undefined },
    { name: "2026", path: "", domain: "" },
  ],
])("%j reads as %j", (changes, expected) => {
  expect(readRepaired(changes)).toEqual(createSite("abc", expected));
});

test("what must not be stored goes, also when someone hands it in", () => {
  const stray = { status: "running", __typename: "Site", adminPassword: "sesame", adminEmail: "a@b.example" };
  expect(readRepaired(stray)).toEqual(createSite("abc"));
  siteData.updateSite("abc", { ...stray, url: "http://elsewhere.local", paths: {} } as object);
  expect(stored()).toEqual({ abc: createSite("abc") });
});

test("a record from before records had services keeps its ports", () => {
  const ports = { HTTP: 10000, MAILHOG_WEB: [10001], MYSQL: 10003, PHP: 10004 };
  expect(readRepaired({ services: undefined, ports, database: "mysql-8.0.35" }).services).toMatchObject({
    nginx: { ports: { HTTP: [10000] } },
    mailpit: { ports: { WEB: [10001] } },
    mysql: { version: "8.0.35", ports: { MYSQL: [10003] } },
    php: { ports: { cgi: [10004] } },
  });
  expect(siteData.getSite("abc")?.services.mailpit?.ports).not.toHaveProperty("SMTP");
});

test("Mailpit takes the place of MailHog, at the newest version on this machine for all sites", () => {
  const { mailpit, ...others } = services;
  const mailhog = { name: "mailhog", version: "1.0.0", type: "vuzereror", ports: mailpit!.ports };
  expect(readRepaired({ services: { ...others, mailhog } }).services).toEqual(services);

  for (const name of ["mailpit-1.9.0+2", "mailpit-latest", "php-9.0.0+0"])
    put(`vuzereror-services/${name}/package.json`);
  put("resources/vuzereror-services/mailpit-1.10.0+0/package.json");
  // No other read is needed, since the packages tell it.
  expect(siteData.getSite("abc")?.services.mailpit?.version).toBe("1.10.0");
  expect(stored().abc?.services.mailpit).toEqual({ ...mailpit, version: "1.10.0" });
});

test("repairs that can be found again wait for the next write", () => {
  const old = { id: "abc", name: "Shop" };
  const oldServer = createSite("def", { services: { ...services, nginx: { ...services.nginx, version: "1.16.0" } } });
  store({ abc: old, def: oldServer });
  const repaired = siteData.getSite("abc")!.toJSON();
  expect(Object.keys(repaired.services)).toEqual(["mailpit", "php", "nginx", "mysql"]);
  expect(repaired).toMatchObject({ ...old, workspace: null, ports: {} });
  expect(stored()).toEqual({ abc: old, def: oldServer });
  siteData.reformatSites();
  expect(stored()).toEqual({ abc: repaired, def: createSite("def") });
});

test("missing services are those that wrote the site's files, and are stored at once", () => {
  put("run/abc/mysql/data/mysql_upgrade_history", JSON.stringify({ upgrade_history: [{ version: "8.0.35" }] }));
  put("run/abc/conf/php/php.ini", "extension=/home/me/vuzereror-services/php-8.1.2+4/bin/linux/a.so");
  put("run/def/mysql/data/mysql_upgrade_info");
  put("Orvel Sites/def/conf/apache/site.conf");
  const addon = { ports: { WEB: [1] } };
  store({ abc: createSite("abc", { services: { addon } }), def: createSite("def", { services: null }) });
  const { abc, def } = siteData.getSites();
  expect(abc?.services).toMatchObject({ mysql: { version: "8.0.35" }, php: { version: "8.1.2" }, nginx: {} });
  expect(abc?.services.addon).toEqual(addon);
  expect(Object.keys(def!.services)).toEqual(["mailpit", "php", "mariadb", "apache"]);
  expect(stored()).toEqual({ abc: abc?.toJSON(), def: def?.toJSON() });
});

test("sites can be read where their repairs can't be stored, and the next write stores them", () => {
  const obstacle = `sites.json.${process.pid}.tmp`;
  put(`${obstacle}/file`);
  store({ abc: createSite("abc", { services: {} }) });
  const repaired = siteData.getSite("abc")!.toJSON();
  expect(Object.keys(repaired.services)).toEqual(["mailpit", "php", "mysql", "nginx"]);
  expect(stored().abc?.services).toEqual({});
  rmSync(join(folder, obstacle), { recursive: true });
  siteData.reformatSites();
  expect(stored()).toEqual({ abc: repaired });
});

test("an old connection is taken over once, so that it can be ended", () => {
  put("profiles-user.json", '{"username":"me"}');
  const connection = { hostId: "tarnwell", remoteSiteId: "77", accountId: "me", userId: "me" };
  store({
    abc: createSite("abc", { tarnwellConnect: "77" }),
    def: createSite("def", { tarnwellConnect: "78", hostConnections: null }),
    ghi: createSite("ghi", { hostConnections: [{ hostId: "vel" }] }),
  });
  expect(siteData.getSite("abc")?.hostConnections).toEqual([connection]);
  siteData.removeHostConnections("tarnwell");
  const connections = Object.values(siteData.getSites()).map(({ hostConnections }) => hostConnections);
  expect(connections).toEqual([[], null, [{ hostId: "vel" }]]);
});

test("entries that are no sites stop nothing, and are kept elsewhere when they go", () => {
  const slips = { note: "my sites", none: null, list: [1], misspelt: { id: "misspelt", nmae: "Shop" } };
  store({ ...slips, abc: createSite("abc") });
  expect(Object.keys(siteData.getSites())).toEqual(["abc"]);
  expect(stored()).toMatchObject(slips);
  siteData.updateSite("abc", { name: "Shop" });
  siteData.updateSite("abc", { name: "Shop 2" });
  expect(Object.keys(stored())).toEqual(["abc"]);
  expect(UserData.get("sites-left-out")).toEqual(slips);
});

test("a damaged file fails every operation and stays as it is", () => {
  siteData.addSite("abc", createSite("abc"));
  put("sites.json", '{"abc":');
  for (const operate of [
    () => siteData.getSites(),
    () => siteData.updateSite("abc", { name: "Shop" }),
    () => siteData.addSite("def", createSite("def")),
    () => siteData.reformatSites(),
  ]) {
    expect(operate).toThrow("sites.json");
  }
  expect(readFileSync(join(folder, "sites.json"), "utf8")).toBe('{"abc":');
});

test("a site is found by what it has and by what follows from it", () => {
  store({ abc: createSite("abc"), def: createSite("def") });
  expect(siteData.getSiteByProperty("domain", "def.local")?.id).toBe("def");
  expect(siteData.getSiteByProperty("longPath", join(folder, "Orvel Sites/def"))?.id).toBe("def");
  expect(siteData.getSiteByProperty("httpPort", "10002")).toBeNull();
  expect(siteData.getSite("toString")).toBeNull();
});

test.each([
  ["getSite: siteID is falsey.", () => siteData.getSite("")],
  ["addSite: siteID is falsey.", () => siteData.addSite("", createSite("abc"))],
  ["updateSite: siteID is falsey.", () => siteData.updateSite("", {})],
  ["deleteSite: siteID is falsey.", () => siteData.deleteSite("")],
  ["getSiteByProperty: property is falsey.", () => siteData.getSiteByProperty("", "a")],
  ["getSiteByProperty: value is falsey.", () => siteData.getSiteByProperty("domain", "")],
])("%s", (message, operate) => {
  expect(operate).toThrow(message);
});

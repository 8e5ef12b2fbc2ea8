import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { ErrorHandlerService } from "../../platform/app/ErrorHandlerService.ts";
import { adaptHtaccess } from "../importers/adaptHtaccess.ts";
import { RouterPaths } from "../router/RouterPaths.ts";
import type { Services } from "../../start/Services.ts";
import { SiteFixture } from "../siteProvisioner/testing/SiteFixture.ts";
import { ChangeSiteDomainService } from "./ChangeSiteDomainService.ts";

let fixture: SiteFixture;
let service: ChangeSiteDomainService;
let shop: Site;
/** What WordPress has stored. */
let addresses: Record<string, string>;
/** The domain of its main site, in tables that only a network has. */
let networkDomain: string | undefined;
/** What the database and WP-CLI were told to change, and the router's restarts. Without what is only for the while. */
let changes: string[];
const askWpCli = vi.fn<(args: string[]) => void>();
const askAddon = vi.fn<(hook: string) => void>();
HooksMain.addAction("changeSiteDomain", () => askAddon("changeSiteDomain"));
HooksMain.addAction("searchReplaceWPDatabase", () => askAddon("searchReplaceWPDatabase"));

beforeEach(() => {
  askWpCli.mockReset();
  askAddon.mockReset();
  fixture = new SiteFixture();
  changes = [];
  addresses = { home: "http://shop.local", siteurl: "http://shop.local" };
  networkDomain = undefined;
  const siteDatabase = {
    waitForDB: async () => true,
    getTablePrefix: async () => "wp`_",
    runQuery: async (_site: Site, query: string) => {
      if (/^SELECT domain FROM `wp``_(blogs|site)` LIMIT 1$/.test(query)) return networkDomain ?? "";
      const updates = query.matchAll(
        /^UPDATE `wp``_options` SET option_value = '(.*)' WHERE option_name = '(.*)';?$/gm,
      );
      for (const [, value, name] of updates) {
        if (!value!.startsWith("HTTP") && value !== addresses[name!]) changes.push(`${name} ${value}`);
        addresses[name!] = value!;
      }
      return (
        addresses[/^SELECT option_value FROM `wp``_options` WHERE option_name = '(.*)'/.exec(query)?.[1] ?? ""] ?? ""
      );
    },
  };
  const wpCli = {
    isMultisite: async () => networkDomain !== undefined,
    run: async (_site: Site, args: string[]) => {
      askWpCli(args);
      if (!args.at(-2)!.includes("www.")) changes.push(args.slice(-2).join(" "));
    },
  };
  const services = Object.create(fixture.services, {
    errorHandler: { value: new ErrorHandlerService(fixture.services) },
    siteDatabase: { value: siteDatabase },
    wpCli: { value: wpCli },
  }) as Services;
  service = new ChangeSiteDomainService(services);
  service.listen();
  fixture.messages.on("routerService:restart", (_event, updateHosts: boolean) => changes.push(`router ${updateHosts}`));

  const http = { name: "nginx", version: "1", role: "http" as const, ports: { HTTP: [10005] } };
  shop = fixture.addSite("shop", { services: { nginx: http }, multiSiteDomains: ["http://a.shop.local/"] });
  fixture.addSite("bakery");
  fixture.running.add("shop");
  fixture.write({
    [join(shop.paths.webRoot, "wp-config.php")]: "<?php",
    [findKey("shop")]: "",
    [findKey("bakery")]: "",
  });
});
afterEach(() => {
  globalThis.localhostRouting = false;
  fixture.close();
});

const findKey = (name: string) => join(RouterPaths.certPaths, `${name}.local.key`);
const readNotedMoves = () => fixture.services.userData.get("unfinished-moves");
const readShop = () => fixture.services.siteData.getSite("shop")!;

/** As a window does. */
async function askFor(domain: string): Promise<void> {
  fixture.messages.emit("changeSiteDomain", { id: "shop" }, { old: "outdated.local", new: domain });
  await isAtRest();
}

const isAtRest = () => fixture.services.siteQueue.run("shop", async () => {});

test("a site takes all its names along, and its old certificate goes", async () => {
  await askFor("store.local");
  expect(readShop()).toMatchObject({ domain: "store.local", multiSiteDomains: ["http://a.store.local/"] });
  expect(changes).toEqual([
    "router true",
    "http://shop.local http://store.local",
    "https://shop.local https://store.local",
    "home http://store.local",
    "siteurl http://store.local",
  ]);
  expect([existsSync(findKey("shop")), existsSync(findKey("bakery"))]).toEqual([false, true]);
  expect(fixture.news).toEqual(["shop provisioning", "shop running"]);
});

test.each([
  ["www.bakery.local", 'The site "bakery" already has the domain'],
  ["--url=x", "can't be the domain of a site"],
  ["store.local", 'router mode "Site domains"', () => (globalThis.localhostRouting = true)],
  ["store.local", "The site has to run", () => fixture.running.clear()],
])("%s is refused with the words %j", async (domain, words, prepare?: () => void) => {
  prepare?.();
  await askFor(domain);
  expect(fixture.errors).toEqual([expect.stringContaining(words)]);
  expect(fixture.errors[0]).toContain('The domain of "shop" is shop.local.');
  expect(readShop().domain).toBe("shop.local");
  expect([changes, existsSync(findKey("shop"))]).toEqual([[], true]);
});

test("a site whose content does not move keeps its domain, and moves at the second try", async () => {
  askWpCli.mockImplementationOnce(() => {
    throw new Error("Disk full.");
  });
  await askFor("store.local");
  expect(fixture.errors).toEqual([expect.stringContaining("Disk full.")]);
  expect(readShop()).toMatchObject({ domain: "shop.local", multiSiteDomains: ["http://a.shop.local/"] });
  expect(existsSync(findKey("shop"))).toBe(true);
  expect(fixture.news.at(-1)).toBe("shop running");

  changes = [];
  await askFor("store.local");
  expect(readShop().domain).toBe("store.local");
  expect(changes).toContain("http://shop.local http://store.local");
});

test.each(["changeSiteDomain", "searchReplaceWPDatabase"])(
  "an add-on that fails is reported, but does not hold the site back: %s",
  async (failing) => {
    askAddon.mockImplementation((hook) => {
      if (hook === failing) throw new Error("No dough.");
    });
    await askFor("store.local");
    expect(fixture.errors).toEqual([expect.stringMatching(/No dough\.[^]*The domain of "shop" is store\.local\./)]);
    expect(addresses).toEqual({ home: "http://store.local", siteurl: "http://store.local" });
  },
);

test("an add-on that fails keeps nobody from taking over content with another domain", async () => {
  addresses = { home: "http://elsewhere.example", siteurl: "http://elsewhere.example" };
  askAddon.mockImplementationOnce(() => {
    throw new Error("No dough.");
  });
  await service.changeSiteDomainToHost(shop);
  expect(fixture.errors).toEqual([expect.stringContaining("No dough.")]);
  expect(addresses).toEqual({ home: "http://shop.local", siteurl: "http://shop.local" });
});

/** Leaves the site with its new domain, and its content with the old one. */
async function cutMoveShort(): Promise<void> {
  askWpCli.mockImplementationOnce(() => {
    globalThis.quitFlags.willQuitApp = true;
    addresses = {};
    throw new Error("The database has gone.");
  });
  await askFor("store.local");
  expect(readShop().domain).toBe("store.local");
  globalThis.quitFlags.willQuitApp = false;
  addresses = { home: "HTTP://shop.local", siteurl: "HTTP://shop.local" };
  changes = [];
}

/** As a start does, which tells of the site before its own turn is over. */
async function startShop(): Promise<void> {
  const { siteQueue } = fixture.services;
  await siteQueue.run("shop", async () => {
    siteQueue.runOutside(() => fixture.messages.emit("siteStarted", readShop()));
    await new Promise(setImmediate);
    changes.push("start ends");
  });
  await isAtRest();
}

test("a move that the end of the application cuts short is finished after the site's next start", async () => {
  await cutMoveShort();
  expect(fixture.errors).toEqual([]);
  askWpCli.mockImplementationOnce(() => {
    throw new Error("Disk full.");
  });
  await startShop();
  expect(fixture.errors).toEqual([expect.stringMatching(/Disk full\.[^]*tries again/)]);
  expect(fixture.news.at(-1)).toBe("shop running");

  changes = [];
  // A second start comes before the first one's news has had its turn.
  await Promise.all([startShop(), startShop()]);
  expect(changes[0]).toBe("start ends");
  expect(changes.filter((change) => change === "https://shop.local https://store.local")).toHaveLength(1);
  expect(addresses).toEqual({ home: "http://store.local", siteurl: "http://store.local" });
  expect(readNotedMoves()).toBeUndefined();
});

test("a move is noted before the site has its new domain, and no longer than it is unfinished", async () => {
  const updateSite = vi.spyOn(fixture.services.siteData, "updateSite");
  const notes: unknown[] = [];
  updateSite.mockImplementationOnce(() => {
    notes.push(readNotedMoves());
    throw new Error("Disk full.");
  });
  await askFor("store.local");
  const move = { old: "shop.local", new: "store.local" };
  expect([notes, readNotedMoves()]).toEqual([[{ shop: move }], undefined]);

  await cutMoveShort();
  expect(readNotedMoves()).toEqual({ shop: move });
  await HooksMain.doActions("siteDeleted", "shop");
  expect(readNotedMoves()).toBeUndefined();
});

test("a site whose WordPress belongs to another one is noted before that changes", async () => {
  addresses = { home: "http://source.local", siteurl: "http://source.local" };
  const notes: unknown[] = [];
  askWpCli.mockImplementation(() => void notes.push(readNotedMoves()));
  await service.changeSiteDomainToHost(shop);
  expect([notes[0], readNotedMoves()]).toEqual([{ shop: true }, undefined]);
});

test("what a failed move may have taken along comes back at the site's next start, or before another move", async () => {
  const fail = async () => {
    askWpCli.mockImplementationOnce(() => {
      throw new Error("The database has gone.");
    });
    await askFor("store.local");
    expect(fixture.errors.at(-1)).toContain("Some of its links may lead to store.local");
    changes = [];
  };
  await fail();
  // Without domains, each start may bring another port.
  globalThis.localhostRouting = true;
  await service.change(readShop(), { old: "localhost:10004", new: "localhost:10005" });
  globalThis.localhostRouting = false;
  await startShop();
  expect(changes).toContain("http://store.local http://shop.local");
  expect(readNotedMoves()).toBeUndefined();

  await fail();
  await askFor("bakery.shop.local");
  const searches = changes.filter((change) => change.startsWith("http:"));
  expect(searches).toEqual(["http://store.local http://shop.local", "http://shop.local http://bakery.shop.local"]);
});

test("only an equal domain leaves all as it is", async () => {
  await service.change(shop, { old: "shop.local", new: "shop.local" });
  expect(changes).toEqual([]);
  expect(fixture.news).toEqual(["shop provisioning", "shop running"]);
});

test("rules for Apache that an import has made for the site's own pages follow it", async () => {
  const path = join(shop.paths.webRoot, ".htaccess");
  const writeRules = (domain: string) =>
    adaptHtaccess("RewriteCond %{HTTP_REFERER} !^http://bakery\\.example/\nRewriteRule \\.jpg$ - [F]\n", {
      oldDomain: "bakery.example",
      oldFolder: "",
      newDomain: domain,
    });
  fixture.write({ [path]: writeRules("shop.local") });
  await askFor("store.local");
  expect(readFileSync(path, "utf8")).toBe(writeRules("store.local"));
});

test("a site without WordPress has no addresses to move", async () => {
  const empty = fixture.addSite("empty");
  await service.change(empty, { old: "empty.local", new: "full.local" });
  await service.changeSiteDomainToHost(empty);
  expect(changes).toEqual(["router true"]);
});

test.each([
  ["a slash at the end only goes", { home: "http://shop.local/" }, false, ["home http://shop.local"]],
  ["WordPress stays in a folder of its own", { siteurl: "http://shop.local/wordpress" }, false, []],
  [
    "the addresses of a copied site move at once",
    { home: "https://bakery.local", siteurl: "https://bakery.local" },
    false,
    [
      "router false",
      "http://bakery.local http://shop.local",
      "https://bakery.local https://shop.local",
      "home https://shop.local",
      "siteurl https://shop.local",
      "router true",
    ],
  ],
  [
    "on localhost there is no certificate",
    { siteurl: "https://localhost:10005", home: "http://localhost:10005" },
    true,
    [
      "router false",
      "https://localhost:10005 http://localhost:10005",
      "home http://localhost:10005",
      "siteurl http://localhost:10005",
      "router true",
    ],
  ],
])("a site is moved to its host: %s", async (_, stored, localhostRouting, expected) => {
  Object.assign(addresses, stored);
  globalThis.localhostRouting = localhostRouting;
  const wasAtHost = await service.isAtHost(shop);
  await service.changeSiteDomainToHost(shop);
  expect(wasAtHost).toBe(!changes.includes("router true"));
  expect(changes).toEqual(expected);
  expect(readShop().domain).toBe("shop.local");
  expect(existsSync(findKey("bakery"))).toBe(true);
  expect(fixture.news.at(-1)).toBe("shop running");
});

test("a network is not at its host as long as its main site has another domain", async () => {
  networkDomain = "old.local";
  expect(await service.isAtHost(shop)).toBe(false);
  networkDomain = "shop.local";
  expect(await service.isAtHost(shop)).toBe(true);
});

test("the given site or else the selected one is moved if it runs, and what fails can be tried again", async () => {
  const ask = async (site?: Pick<Site, "id">) => {
    fixture.messages.emit("changeSiteDomainToHost", site);
    await isAtRest();
  };
  addresses = { home: "http://old.local/", siteurl: "" };
  // No window has told the statuses.
  fixture.services.appState.setState({ selectedSites: ["shop"], siteStatuses: {} });
  fixture.running.clear();
  await ask();
  expect([fixture.news, fixture.errors]).toEqual([[], []]);
  fixture.running.add("shop");
  await ask();
  expect(fixture.errors).toEqual([expect.stringContaining("not returning a valid 'siteurl' option from WordPress")]);
  expect(changes).toEqual([]);

  addresses.siteurl = "http://old.local";
  askWpCli.mockImplementationOnce(() => {
    throw new Error("Disk full.");
  });
  fixture.services.appState.setState({ selectedSites: ["bakery"] });
  await ask({ id: "shop" });
  expect(fixture.errors).toHaveLength(2);
  expect(addresses).toEqual({ home: "http://old.local", siteurl: "http://old.local" });
  expect(fixture.news.at(-1)).toBe("shop running");
});

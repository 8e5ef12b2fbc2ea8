import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { processContext } from "../../shared/processContext.ts";
import { findDomainProblem, findNameProblem, findPathProblem } from "./findSiteInfoProblem.ts";

const homes = { linux: "/home/ann", darwin: "/Users/ann", win32: "C:\\Users\\ann" };
beforeEach(() => {
  processContext.homePath = homes.linux;
});
afterEach(() => {
  vi.unstubAllGlobals();
  delete processContext.homePath;
});

/** The second one is incomplete, as people may write it into the file. */
const sites = [{ name: "Shop", domain: "www.Shop.local", path: "~/Orvel Sites/shop" }, {}];
const taken = "already taken";
const invalid = "not a valid local domain";

test.each([
  ["shop.local", taken],
  ["WWW.shop.LOCAL", taken],
  ["my-site.local", undefined],
  ["x", undefined],
  ["shop", undefined],
  ["-shop.local", invalid],
  ["shop-.local", invalid],
  ["my_shop.local", invalid],
  ["my..local", invalid],
  ["shop.local/../x", invalid],
  ["", invalid],
  [`${"a".repeat(63)}.local`, undefined],
  [`${"a".repeat(64)}.local`, invalid],
])("the domain %j: %s", (domain, problem) => {
  const text = findDomainProblem(domain, sites)?.text;
  expect(text ?? "").toContain(problem ?? "");
  expect(text === undefined).toBe(problem === undefined);
});

test("another site's name is refused in any capitals", () => {
  expect(["SHOP", "Shops"].map((name) => findNameProblem(name, sites)?.title)).toEqual(["Invalid Name", undefined]);
});

test.each([
  ["linux", "/home/ann/Orvel Sites/shop/", false, taken],
  ["linux", "~/Orvel Sites", false, "the default site path"],
  ["linux", "/home/ann/Orvel Sites/", true, "existing Orvel data"],
  ["linux", "/srv/shop", false, undefined],
  ["linux", "/", false, "your home folder"],
  ["linux", "~/", false, "your home folder"],
  ["linux", "/home/ann/../", false, "your home folder"],
  ["linux", "/home/anna", false, undefined],
  ["linux", "~/Orvel Sites/shop/app/new", false, "inside another site"],
  ["linux", "~/Orvel Sites/shop-2", false, undefined],
  ["linux", "Sites/shop", false, "not a full path"],
  ["darwin", "/srv/shop", true, "/Users or /Volumes"],
  ["darwin", "/Volumes/", false, "/Users or /Volumes"],
  ["darwin", "/Users/ann/Orvel Sites/shop", true, taken],
  ["darwin", "/Volumes/x", false, undefined],
  ["win32", "C:\\Sites", false, "C:\\Users or in another drive"],
  ["win32", "c:\\users\\ann\\x", false, "C:\\Users or in another drive"],
  ["win32", "D:\\", false, "root of a drive"],
  ["win32", "\\\\server\\sites", false, "network drives"],
  ["win32", "D:\\shop", false, undefined],
  ["win32", "C:\\Users", false, "your home folder"],
  ["win32", "C:\\Users\\ann/Orvel Sites\\shop", false, taken],
] as const)("on %s the folder %s, site data %s: %s", (platform, path, hasSiteData, problem) => {
  vi.stubGlobal("process", { platform });
  processContext.homePath = homes[platform];
  const text = findPathProblem(path, { sites, defaultSitesPath: "~/Orvel Sites/", hasSiteData })?.text;
  expect(text ?? "").toContain(problem ?? "");
  expect(text === undefined).toBe(problem === undefined);
});

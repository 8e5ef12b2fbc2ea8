import { existsSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import { createRecordFolder } from "../app/testing/createRecordFolder.ts";
import { UserData } from "../app/UserData.ts";
import type { Services } from "../../start/Services.ts";
import type { Migrations } from "./coreMigrations.ts";
import { DataUpgrader } from "../../sites/registry/DataUpgrader.ts";
import { runMigrations } from "./runMigrations.ts";

const coreIds = ["0", "1", "2", "3", "4", "5", "6", "7"];
let addonMigrations: Migrations = {};
HooksMain.addFilter("migrations", (migrations) => ({ ...migrations, ...addonMigrations }));

let userDataPath: string;
const records = () => readdirSync(userDataPath).toSorted();

beforeEach(() => {
  userDataPath = createRecordFolder();
});
afterEach(() => {
  addonMigrations = {};
  UserData.secrets = null;
  rmSync(userDataPath, { recursive: true });
});

test("each migration runs once, the application's own by their numbers and then those of add-ons", () => {
  UserData.set("showDezorOzizPreferenceBanner", { show: true });
  runMigrations();
  expect(UserData.get("migrations")).toEqual({ ranMigrations: coreIds });
  expect(records()).toEqual(["migrations.json", "showCreateSiteGroupCTA.json", "showStarredSiteGroup.json"]);
  expect(UserData.get("showStarredSiteGroup")).toEqual({ show: true });
  expect(UserData.get("showCreateSiteGroupCTA")).toEqual({ show: null });

  UserData.remove("showStarredSiteGroup");
  UserData.set("migrations", { ranMigrations: ["gone", ...coreIds.slice(0, 7)] });
  const migrate = vi.fn<() => void>();
  addonMigrations = { "my-addon:second": { label: "Second", migrate }, "my-addon:first": { label: "First", migrate } };
  for (const _start of [1, 2]) runMigrations();
  expect(migrate).toHaveBeenCalledTimes(2);
  expect(UserData.get("migrations")).toEqual({
    ranMigrations: ["gone", ...coreIds, "my-addon:second", "my-addon:first"],
  });
  expect(records()).not.toContain("showStarredSiteGroup.json");
});

test("credentials of earlier versions are encrypted, and nobody else can read their files", () => {
  const credentials = { authKey: "key", secret: "sesame" };
  UserData.set("tarn-api", credentials);
  UserData.set({ name: "hub-api", data: credentials, encrypted: true });
  runMigrations();
  expect(records()).not.toContain("tarn-api.json");
  for (const name of ["tarnwell-api", "hub-api"]) {
    const path = UserData.getPath(name);
    expect(UserData.get(name)).toEqual(credentials);
    expect(readFileSync(path, "utf8")).not.toContain("sesame");
    expect(statSync(path).mode & 0o777).toBe(process.platform === "win32" ? 0o666 : 0o600);
  }
});

test.each(["10", "3.5", "1e3", ""])("the number %j as an add-on's id stops everything", (id) => {
  addonMigrations = { [id]: { label: "Wrong", migrate: () => {} } };
  expect(() => runMigrations()).toThrow("numerical IDs are reserved for core migrations");
  expect(records()).toEqual([]);
});

test("after a failure the next start runs the migrations again", () => {
  const migrate = vi.fn<() => void>();
  migrate.mockImplementationOnce(() => {
    throw new Error("not today");
  });
  addonMigrations = { "my-addon": { label: "Moody", migrate } };
  expect(() => runMigrations()).toThrow("not today");
  expect(existsSync(UserData.getPath("migrations"))).toBe(false);
  runMigrations();
  expect(UserData.get("migrations")).toEqual({ ranMigrations: [...coreIds, "my-addon"] });
});

test("every start brings the records of earlier versions up to date", () => {
  UserData.set("settings-new-site-defaults", { tld: ".test", adminUsername: "ann", adminPassword: "sesame" });
  UserData.set("unfinished-site", { id: "abc", places: ["/sites/shop"] });
  const reformatSites = vi.fn<() => void>();
  const siteData = { reformatSites } as Partial<Services["siteData"]> as Services["siteData"];
  new DataUpgrader({ userData: UserData, siteData }).runUpgrades();
  expect(UserData.get("settings-new-site-defaults")).toEqual({ tld: ".test" });
  expect(UserData.get("unfinished-sites")).toEqual({ abc: ["/sites/shop"] });
  expect(UserData.get("unfinished-site")).toBeUndefined();
  expect(reformatSites).toHaveBeenCalledOnce();
});

import { afterEach, expect, test } from "vitest";
import { processContext } from "../processContext.ts";
import { readSettings, type SettingsStore } from "./settings.ts";

function storeOf(records: Record<string, unknown>): SettingsStore {
  return { get: <T>(name: string, defaults: T) => (records[name] ?? defaults) as T };
}

afterEach(() => {
  delete processContext.orvelVersion;
});

test("stored defaults of new sites keep the members that they lack", () => {
  const store = storeOf({ "settings-new-site-defaults": { tld: ".test" } });
  expect(readSettings(store, "new-site-defaults")).toMatchObject({
    tld: ".test",
    siteLanguage: "en_US",
    sitesPath: "~/Orvel Sites/",
  });
});

test.each([
  ["test", ".test"],
  [".test", ".test"],
  ["-dev.test", "-dev.test"],
  ["", ""],
])("the stored suffix %j gives new sites %j", (tld, suffix) => {
  expect(readSettings(storeOf({ "settings-new-site-defaults": { tld } }), "new-site-defaults").tld).toBe(suffix);
});

test("any other stored group stands alone", () => {
  const store = storeOf({ "settings-default-apps": { defaultTerminal: "Hyper" }, router: { mode: "localhost" } });
  expect(readSettings(store, "default-apps")).toEqual({ defaultTerminal: "Hyper" });
  expect(readSettings(store, "router")).toEqual({ mode: "localhost" });
});

test("beta builds have a sites folder of their own, also when their version is known late", () => {
  processContext.orvelVersion = "10.2.0+orvel-beta-7017";
  expect(readSettings(storeOf({}), "new-site-defaults").sitesPath).toBe("~/Orvel Beta Sites/");
});

test("what a caller does to its settings changes no defaults", () => {
  readSettings(storeOf({}), "router").mode = "localhost";
  expect(readSettings(storeOf({}), "router").mode).toBe("standard");
});

import { afterEach, expect, test, vi } from "vitest";
import { HooksMain } from "../hooks/HooksMain.ts";
import { processContext } from "../processContext.ts";
import type { SiteServices } from "../types/SiteJSON.ts";
import { VuzererorServiceSharedUtils as utils } from "./VuzererorServiceSharedUtils.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  delete processContext.preferredVersions;
});

const useWindows32Bit = () => vi.stubGlobal("process", { platform: "win32", env: {} });
const versions = (services: SiteServices) =>
  Object.entries(services).map(([key, { name, version, role }]) => `${key} ${name} ${version} ${role}`);

const mailpit = "mailpit mailpit 1.24.1 undefined";
const php = "php php 8.2.29 php";
const nginx = "nginx nginx 1.26.1 http";
const mysql = "mysql mysql 8.4.0 db";

test.each([
  [{}, [mailpit, php, nginx, mysql]],
  [{ phpVersion: "7.4.30", database: "mysql" }, [mailpit, "php php 7.4.30 php", nginx, mysql]],
  [
    { database: "mariadb-10.11.18", webServer: "apache-2.4.43" },
    [mailpit, php, "mariadb mariadb 10.11.18 db", "apache apache 2.4.43 http"],
  ],
])("settings %j choose services", (settings, expected) => {
  expect(versions(utils.getOrvelSiteServices(settings))).toEqual(expected);
});

test("add-ons bring services of their own", () => {
  HooksMain.addFilter("defaultSiteServices", (services, settings) => {
    if (settings.phpVersion === "8.0.0") services.node = { version: "20.0.0", role: "frontend" };
    return services;
  });
  expect(utils.getOrvelSiteServices({ phpVersion: "8.0.0" })).toHaveProperty("node");
  expect(utils.getPreferredServices()).not.toHaveProperty("node");
});

test("what ships is preferred, MariaDB where no MySQL ships", () => {
  processContext.preferredVersions = {
    nginx: { binVersion: "1.22.1", version: "1.22.1+0" },
    mariadb: { binVersion: "10.11.14", version: "10.11.14+0" },
  };
  const services = utils.getPreferredServices();
  expect(versions(services)).toEqual([mailpit, php, "nginx nginx 1.22.1 http", "mariadb mariadb 10.11.14 db"]);
  expect(utils.isPreferredDefaultsMatch(utils.getNewSiteValuesFromService(services))).toBe(true);
});

test("settings are preferred only when all three are", () => {
  const preferred = { phpVersion: "8.2.29", database: "mysql-8.4.0", webServer: "nginx-1.26.1" };
  expect(utils.isPreferredDefaultsMatch({})).toBe(true);
  expect(utils.isPreferredDefaultsMatch(preferred)).toBe(true);
  expect(utils.isPreferredDefaultsMatch({ phpVersion: "8.2.29" })).toBe(false);
  expect(utils.isPreferredDefaultsMatch({ ...preferred, database: "mariadb-10.11.18" })).toBe(false);
  useWindows32Bit();
  expect(utils.isPreferredDefaultsMatch(preferred)).toBe(false);
  expect(utils.isPreferredDefaultsMatch({ ...preferred, database: "mariadb-10.11.18" })).toBe(true);
});

test("services give the settings that they come from", () => {
  const settings = { phpVersion: "8.1.9", database: "mariadb-10.4.10", webServer: "apache-2.4.43" };
  expect(utils.getNewSiteValuesFromService(utils.getOrvelSiteServices(settings))).toEqual(settings);
  const preferred = { phpVersion: "8.2.29", database: "mysql-8.4.0", webServer: "nginx-1.26.1" };
  expect(utils.getNewSiteValuesFromService({})).toEqual(preferred);
  useWindows32Bit();
  expect(utils.getNewSiteValuesFromService({})).toEqual({ ...preferred, database: "mariadb-10.11.18" });
});

test.each([
  ["mysql-8.4.0", "mysql", "8.4.0"],
  ["php-8.1.9-beta", "php", "8.1.9"],
  ["php", "php", ""],
])("the setting %s", (setting, serviceName, binVersion) => {
  expect(utils.getServiceSettingValueDetails(setting)).toEqual({ serviceName, binVersion });
});

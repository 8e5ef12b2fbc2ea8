import { expect, test } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { VuzererorService } from "../../sites/servicePackages/VuzererorService.ts";
import { writeBatchEntry } from "./writeBatchEntry.ts";

processContext.shellPaths = { appPath: "", resourcesPath: "/c/Orvel", userDataPath: "/c/data" };

const writeEntry = (name: string, configPath: string) =>
  writeBatchEntry(
    new Site({ id: "shop", name, path: "/d/My 100% & Sites", services: {} }),
    { php: { configPath, $PATH: configPath, siteShellStartupBat: "SET A=1" } as VuzererorService, database: null },
    "custom text",
  ).split("\r\n");

test.each([
  [`"Ann" & Bob's $50`, `^"Ann^" ^& Bob's $50`],
  ["%PATH% !PATH!", "%%PATH%% !PATH!"],
  ["a|b>c<d^e(f)", "a^|b^>c^<d^^e^(f^)"],
  ["one\r\ndel *\x1a\x00🥖 Café", "one del * 🥖 Café"],
])("the interpreter only shows the name %j", (name, written) => {
  const lines = writeEntry(name, "/run");
  expect(lines.filter((line) => line.endsWith(written))).toEqual([
    `Title Orvel Site Shell: ${written}`,
    `echo Loaded Shell for Orvel Site: ${written}`,
  ]);
});

test.each([
  [String.raw`C:\Tom & Jerry (1)\run`, String.raw`C:\Tom & Jerry (1)\run`],
  [String.raw`C:\100%\%PATH%^!`, String.raw`C:\100%%\%%PATH%%^!`],
  ['C:\\a" & del *\r\n', "C:\\a & del *"],
])("the interpreter takes the path %j as it is", (path, written) => {
  const lines = writeEntry("shop", path);
  expect(lines).toContain(`SET "PHPRC=${written}"`);
  expect(lines).toContain(`SET "PATH=${written};%PATH%"`);
  expect(lines).toContain(String.raw`cd /d "D:\My 100%% & Sites\app\public"`);
});

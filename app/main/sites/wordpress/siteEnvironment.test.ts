/*
 * Pretends to be on Windows and checks the search path that writeSiteExports writes for a POSIX
 * shell.
 */
import { afterEach, expect, test, vi } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { writeSiteExports } from "./siteEnvironment.ts";

afterEach(() => vi.unstubAllGlobals());

test("on Windows a POSIX shell, and those that take its environment over, find their own kind of commands", () => {
  vi.stubGlobal("process", { ...process, platform: "win32" });
  processContext.shellPaths = { appPath: "", resourcesPath: String.raw`C:\My Orvel`, userDataPath: "" };
  // Takes the folder out of each PATH line. Later lines put theirs in front, so the posix folder
  // of a tool is searched before its win32 one.
  const folders = writeSiteExports({ php: null, database: null }).match(/(?<=PATH=").*(?=:\$PATH)/g);
  expect(folders).toEqual(
    ["wp-cli/win32", "wp-cli/posix", "composer/win32", "composer/posix"].map((name) => `/c/My Orvel/bin/${name}`),
  );
});

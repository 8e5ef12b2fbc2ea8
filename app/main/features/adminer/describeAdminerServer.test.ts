import { afterEach, expect, test, vi } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { describeAdminerServer } from "./describeAdminerServer.ts";

afterEach(() => vi.unstubAllGlobals());

test("on Windows the tool reaches the database by its port, and PHP gets paths that it can read", () => {
  vi.stubGlobal("process", { ...process, platform: "win32" });
  processContext.shellPaths = { appPath: "", resourcesPath: "C:/Orvel", userDataPath: "" };
  const extensionsDir = { win32: "C:\\php\\ext", win64: "C:\\php 64\\ext" };
  const describe = (vuzererorServicePlatform?: string) =>
    describeAdminerServer({
      site: { name: "Shop" },
      php: { bin: { php: "php.exe" }, env: { ZONE: "UTC" }, extensionsDir, vuzererorServicePlatform },
      database: { port: 10_005, socket: null },
      port: 10_010,
      folder: "C:\\Temp\\it's $5",
      token: 7,
    });

  const { args, env } = describe();
  expect(env).toMatchObject({ ZONE: "UTC", DB_HOST: "127.0.0.1:10005" });
  expect(args).toContain('sys_temp_dir="C:/Temp/it\'s \\$5"');
  expect(args).toContain('extension="C:/php/ext/php_mysqli.dll"');
  expect(describe("win64").args).toContain('extension="C:/php 64/ext/php_pdo_mysql.dll"');
});

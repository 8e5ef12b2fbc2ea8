import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import {
  detectDatabaseFromRunDir,
  detectMySQLVersionFromRunDir,
  detectPHPVersionFromRunDir,
  detectWebServerFromSitePath,
} from "./detectSiteServices.ts";

const history = "mysql/data/mysql_upgrade_history";
const versions = (...list: unknown[]) => JSON.stringify({ upgrade_history: list.map((version) => ({ version })) });

let folder: string;
const put = (path: string, text = "") => {
  mkdirSync(dirname(join(folder, path)), { recursive: true });
  writeFileSync(join(folder, path), text);
};

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-run-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

test.each([
  [versions("8.4.0", "8.0.35"), "8.0.35"],
  [versions("8.4.0", ""), undefined],
  [versions(), undefined],
  ["null", undefined],
  ['{"upgrade_history":', undefined],
])("%s tells the MySQL version %s", (text, version) => {
  put(history, text);
  expect(detectMySQLVersionFromRunDir(folder)).toBe(version);
});

test.each(["mysql_upgrade_info", "mariadb_upgrade_info"])(
  "the database server is told by %s, MySQL first",
  (marker) => {
    expect(detectDatabaseFromRunDir(folder)).toBeUndefined();
    put(`mysql/data/${marker}`);
    expect(detectDatabaseFromRunDir(folder)).toBe("mariadb");
    put(history);
    expect(detectDatabaseFromRunDir(folder)).toBe("mysql");
  },
);

test.each([
  ["pid = /run\nlisten = /x/vuzereror-services/php-8.2.29+0/bin/linux/sbin/php-fpm", "8.2.29"],
  ["/x/vuzereror-services/php-8.2.29+0/lib\n/x/vuzereror-services/php-8.1.2/bin/linux", "8.1.2"],
  ["C:\\x\\vuzereror-services\\php-8.2.29+0\\bin\\win64", "7.4.1"],
  ["/x/vuzereror-services/php-+0/bin", "7.4.1"],
])("%j tells the PHP version %s", (text, version) => {
  put("conf/php/php-fpm.conf", text);
  put("conf/php/php.ini", "extension_dir=/x/vuzereror-services/php-7.4.1+9/bin/linux/ext");
  expect(detectPHPVersionFromRunDir(folder)).toBe(version);
});

test("the web server is told by the folder of its templates, nginx first", () => {
  put("conf/nginx", "no folder");
  expect(detectWebServerFromSitePath(folder)).toBeUndefined();
  put("conf/apache/site.conf");
  expect(detectWebServerFromSitePath(folder)).toBe("apache");
  rmSync(join(folder, "conf/nginx"));
  put("conf/nginx/site.conf");
  expect(detectWebServerFromSitePath(folder)).toBe("nginx");
});

import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { leaveOutAddresses, readMultiSite, setTablePrefix, useOwnDatabase } from "./importedWpConfig.ts";

/** Runs the code, as WordPress does, and returns what is defined afterwards. */
function run(code: string): Record<string, string> {
  const databaseNames = "'DB_NAME', 'DB_USER', 'DB_PASSWORD', 'DB_HOST'";
  const end = `\nconst NAMES = [${databaseNames}, 'WP_HOME', 'WP_SITEURL', 'COOKIE_DOMAIN', 'WP_CONTENT_DIR', 'BREAD'];`;
  const print =
    "\necho json_encode(array_filter(array_map(fn($n) => defined($n) ? constant($n) : null, array_combine(NAMES, NAMES))) + ['prefix' => $table_prefix]);";
  return JSON.parse(
    execFileSync("php", ["-d", "display_errors=1"], { input: code + end + print, encoding: "utf8" }),
  ) as Record<string, string>;
}

const own = { DB_NAME: "local", DB_USER: "root", DB_PASSWORD: "vkqz", DB_HOST: "localhost" };

test.each([
  `'it\\'s'`,
  `"a'b"`,
  `'ends with \\\\'`,
  `"\\"both' kinds\\""`,
  `getenv('DB_PASSWORD')`,
  `'a);b' . ($_ENV["DB_PASSWORD"] ?? '')`,
])("after the password %s the configuration still works, with the site's own database", (password) => {
  const code = `<?php
define( 'DB_NAME', 'bakery' );
define("DB_USER",   "baker");
define('DB_PASSWORD', ${password});
define('DB_HOST',
  'db.bakery.example:3306');
$table_prefix  = "old_";
if (!defined('WP_HOME')) define('WP_HOME', 'https://bakery.example');
define('WP_SITEURL', 'https://bakery.example'); // The shop
`;
  const changed = leaveOutAddresses(setTablePrefix(useOwnDatabase(code), "x7_"));
  expect(run(changed)).toEqual({ ...own, prefix: "x7_" });
});

test.each([
  "if (!defined('WP_HOME')) { define('WP_HOME', 'https://bakery.example'); }",
  "defined('WP_HOME') || define('WP_HOME', 'https://bakery.example');",
  "// define('WP_HOME', 'https://bakery.example'); was the old one",
  "define( 'COOKIE_DOMAIN', '.bakery.example' );",
  "define( 'WP_CONTENT_DIR', '/srv/bakery/wp-content' );",
])("without the address in %s the rest still works", (line) => {
  const changed = leaveOutAddresses(`<?php\n$table_prefix = 'wp_';\n${line}\ndefine('BREAD', 'rye');`);
  expect(run(changed)).toEqual({ BREAD: "rye", prefix: "wp_" });
});

test("constants and a mark for UTF-8 don't keep the site from its database", () => {
  const code = "\uFEFF<?php\n$table_prefix = 'wp_';\nconst DB_NAME = 'bakery';\nconst DB_PASSWORD = 'it\\'s';\n";
  expect(run(useOwnDatabase(code))).toEqual({ ...own, prefix: "wp_" });
});

test.each(["a'; evil(); '", "a`b", "a b", 'a"'])("%s can't be a prefix", (prefix) => {
  expect(() => setTablePrefix("<?php $table_prefix = 'wp_';", prefix)).toThrow("can't be the prefix");
});

test.each([
  ["define('MULTISITE', true); define( 'SUBDOMAIN_INSTALL', false );", "ms-subdir"],
  ["define('MULTISITE', true);\ndefine( \"SUBDOMAIN_INSTALL\", true );", "ms-subdomain"],
  ["// define('MULTISITE', true);\ndefine('WP_ALLOW_MULTISITE', true);", ""],
])("%s", (code, expected) => {
  expect(readMultiSite(`<?php\n${code}`)).toBe(expected);
});

test("white space without end doesn't keep the application busy", () => {
  const startedAt = performance.now();
  useOwnDatabase(`<?php define('DB_NAME',${" ".repeat(3000)}`);
  readMultiSite("\n".repeat(50_000));
  expect(performance.now() - startedAt).toBeLessThan(2000);
});

import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { addDefinitions } from "../wordpress/wpConfigEdits.ts";
import {
  leaveOutOldPlaces,
  readDefinitions,
  readMultiSite,
  setTablePrefix,
  useOwnDatabase,
} from "./importedWpConfig.ts";

/** Runs the code, as WordPress does, and returns what is defined afterwards. */
function run(code: string): Record<string, string> {
  const print = "\necho json_encode(get_defined_constants(true)['user'] + ['prefix' => $table_prefix]);";
  const output = execFileSync("php", ["-d", "display_errors=1"], { input: code + print, encoding: "utf8" });
  return JSON.parse(output) as Record<string, string>;
}

const leaveOut = (code: string) => leaveOutOldPlaces(code, (path) => path === "/core");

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
  const changed = leaveOut(setTablePrefix(useOwnDatabase(code), "x7_"));
  expect(run(changed)).toEqual({ ...own, prefix: "x7_" });
});

test.each([
  "if (!defined('WP_HOME')) { define('WP_HOME', 'https://bakery.example'); }",
  "defined('WP_HOME') || define('WP_HOME', 'https://bakery.example');",
  "define('WP_HOME', 'https://bakery.example'); define('WP_SITEURL', WP_HOME . '/shop');",
  "define( 'WP_HOME', 'https://bakery.example/shop' );",
  "const WP_HOME = 'https://bakery.example';",
  "/*\n define('WP_HOME', 'https://bakery.example');\n*/",
  "/**\n * You don't need more.\n */\ndefine('WP_HOME', 'https://bakery.example');",
  "// define('WP_HOME', 'https://bakery.example'); was the old one",
  "define( 'COOKIE_DOMAIN', '.bakery.example' );",
  "define('ADMIN_COOKIE_PATH',\n  '/shop/wp-admin');",
  "define( 'WP_CONTENT_DIR', '/srv/bakery/wp-content' );",
  "define( 'WP_PLUGIN_DIR', 'C:\\\\bakery\\\\plugins' );",
  "define( 'WP_CONTENT_URL', 'https://bakery.example/wp-content' );",
])("without the old place in %s the rest still works", (line) => {
  const changed = leaveOut(`<?php\n$table_prefix = 'wp_';\n${line} define('BREAD', 'rye');\ndefine('OVEN', 1);`);
  const bread = line.startsWith("//") ? {} : { BREAD: "rye" };
  expect(run(changed)).toEqual({ ...bread, OVEN: 1, prefix: "wp_" });
});

test.each([
  ["define( 'WP_SITEURL', 'https://bakery.example/core' );", { WP_SITEURL: "https://bakery.example/core" }],
  ["define( 'WP_CONTENT_DIR', __DIR__ . '/content' );", { WP_CONTENT_DIR: expect.stringMatching(/.\/content$/) }],
  ["define( 'COOKIEPATH', '/' );", { COOKIEPATH: "/" }],
  ["define( 'RECIPES', '/srv/recipes' );", { RECIPES: "/srv/recipes" }],
])("%s is still right", (line, expected) => {
  expect(run(leaveOut(`<?php\n$table_prefix = 'wp_';\n${line}`))).toEqual({ ...expected, prefix: "wp_" });
});

test("what people have defined outlives a configuration that can't be used", () => {
  const old = `<?php
define( 'DB_NAME', 'bakery' );
define('DB_CHARSET', 'latin1');
define('LOGGED_IN_KEY', '$1 a key by which plugins encrypt');
if ( ! defined( 'WP_DEBUG' ) ) { define( 'WP_DEBUG', true ); }
define('WP_DEBUG', false);
const BREAD = 'it\\'s "rye"';
define("WP_MEMORY_LIMIT", 64 * 4 . "M");
define('MULTISITE', true);
define('KEY', get_key());
define('TEXT', "$key");
// define('OVEN', 'cold');
require '/srv/bakery/missing.php';`;
  const fresh = `<?php
$table_prefix = 'wp_';
define( 'DB_NAME', 'local' );
define( 'DB_CHARSET', 'utf8' );
define( 'LOGGED_IN_KEY', 'new' );`;
  const code = addDefinitions(fresh, readDefinitions(old));
  expect(run(code)).toEqual({
    DB_NAME: "local",
    DB_CHARSET: "latin1",
    LOGGED_IN_KEY: "$1 a key by which plugins encrypt",
    WP_DEBUG: true,
    BREAD: 'it\'s "rye"',
    WP_MEMORY_LIMIT: "256M",
    prefix: "wp_",
  });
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
  ["/* No network any more:\ndefine('MULTISITE', true);\n*/", ""],
])("%s", (code, expected) => {
  expect(readMultiSite(`<?php\n${code}`)).toBe(expected);
});

test("white space without end doesn't keep the application busy", () => {
  const startedAt = performance.now();
  useOwnDatabase(`<?php define('DB_NAME',${" ".repeat(3000)}`);
  readMultiSite("\n".repeat(50_000));
  readDefinitions(`<?php define('DB_NAME',${" ".repeat(3000)} const A =${" ".repeat(3000)}`);
  expect(performance.now() - startedAt).toBeLessThan(2000);
});

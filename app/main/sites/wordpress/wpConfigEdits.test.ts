/*
 * Checks the edits to the text of `wp-config.php`: adding definitions that are missing, writing
 * those of a network, and moving addresses to another domain. The functions take code and return
 * code, so whole texts are compared, including spaces and line breaks.
 */
import { expect, test } from "vitest";
import { addDatabaseDefinitions, addMultiSiteDefinitions, changeDomain } from "./wpConfigEdits.ts";

/**
 * Quotes and spacing differ from line to line on purpose of the check: each form has to count as
 * present, as does the empty password.
 */
const complete = `<?php
define('DB_NAME', "x");
define( "DB_USER", 'x' );
define( 'DB_PASSWORD', '' );
define( 'DB_HOST',    'x' );
$table_prefix='x_';`;

// Renaming one name in the complete code makes just that definition missing. `'HOST'` must not
// pass for `'DB_HOST'`.
test.each([
  ["all is there", complete, ""],
  ["only the host is missing", complete.replace("DB_HOST", "HOST"), "define( 'DB_HOST', 'localhost' );\n"],
  ["only the prefix is missing", complete.replace("$table_prefix", "$prefix"), "$table_prefix = 'wp_';\n"],
])("what is missing to reach the database is added: %s", (_, code, added) => {
  const comment = "\n/* Database Config\n *\n * Inserted by Orvel\n */\n";
  expect(addDatabaseDefinitions(code)).toBe(added ? code.replace("<?php", `<?php\n${comment}${added}`) : code);
});

test("a network's settings stand in code as texts and numbers, whatever an archive says", () => {
  // The values break the declared types, as parsed data can. `1);exit(` is no number, so the
  // site's ID falls back to 1.
  const info = { multisite: true, subdomains: true, domain: "a'.exit().'", path: "\\", siteID: "1);exit(", blogID: 3 };
  const code = addMultiSiteDefinitions("<?php\nx", info as unknown as { multisite: true });
  // The six lines skipped are the PHP tag, an empty line and the comment's four lines.
  expect(code.split("\n").slice(6)).toEqual([
    "define( 'WP_ALLOW_MULTISITE', true );",
    "define( 'MULTISITE', true );",
    "define( 'SUBDOMAIN_INSTALL', true );",
    "$base = '\\\\';",
    "define( 'DOMAIN_CURRENT_SITE', 'a\\'.exit().\\'' );",
    "define( 'PATH_CURRENT_SITE', '\\\\' );",
    "define( 'SITE_ID_CURRENT_SITE', 1 );",
    "define( 'BLOG_ID_CURRENT_SITE', 3 );",
    "",
    "x",
  ]);
  // An empty path counts as the root.
  expect(addMultiSiteDefinitions("<?php", { multisite: true, path: "" })).toContain("$base = '/';");
  expect(() => addMultiSiteDefinitions("<html>", info as unknown as { multisite: true })).toThrow(
    "does not begin with PHP",
  );
});

// The port goes along with the old host, while the path stays: `one.test:8080/x` becomes
// `two.test/x`.
test.each([
  [`define('WP_HOME','http://one.test:8080/x');`, `define( 'WP_HOME', 'http://two.test/x' );`],
  [`define( "WP_SITEURL" , "https://one.test" ) ;`, `define( 'WP_SITEURL', 'https://two.test' );`],
  [`define('DOMAIN_CURRENT_SITE', 'one.test');`, `define( 'DOMAIN_CURRENT_SITE', 'two.test' );`],
])("the new domain comes into %s", (code, expected) => {
  expect(changeDomain(code, "two.test")).toBe(expected);
});

// Only a plain text as the whole value is replaced. Joined texts, variables in double quotes,
// function calls and other constants are left alone.
test.each([
  `define('WP_HOME', 'http://' . $_SERVER['HTTP_HOST']);`,
  `define('WP_SITEURL', 'http://one.test/' . $folder);`,
  `define('WP_HOME', "http://$domain");`,
  `define('DOMAIN_CURRENT_SITE', getenv('DOMAIN'));`,
  `define('OTHER', 'http://one.test');`,
])("%s stays as it is", (code) => {
  expect(changeDomain(code, "two.test")).toBe(code);
});

test("each address keeps its own protocol and path, unless one protocol is wanted", () => {
  // A definition that is commented out moves too, since the pattern does not look at what stands
  // before `define`.
  const code = `// define('WP_HOME', 'https://example.test/old');\ndefine('WP_HOME', 'http://one.test');`;
  const moved = `// define( 'WP_HOME', 'https://two.test/old' );\ndefine( 'WP_HOME', 'http://two.test' );`;
  expect(changeDomain(code, "two.test")).toBe(moved);
  expect(changeDomain(code, "two.test", "http")).toBe(moved.replace("https:", "http:"));
});

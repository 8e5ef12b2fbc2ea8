import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { renameTablePrefix } from "./renameTablePrefix.ts";

const definition = (name: string, referenced: string) => `CREATE TABLE \`${name}\` (
  \`wp_flag\` int(11) DEFAULT 0,
  PRIMARY KEY (\`wp_flag\`),
  KEY \`wp_index\` (\`wp_flag\`),
  CONSTRAINT \`wp_own\` FOREIGN KEY (\`wp_flag\`) REFERENCES \`${referenced}\` (\`wp_flag\`)
) ENGINE=InnoDB;
`;
const view = (name: string) =>
  `/*!50001 VIEW \`${name}list\` AS select \`${name}posts\`.\`wp_flag\` AS \`wp_flag\` from \`${name}posts\` */;\n`;
const row = (table: string, values: string) => `INSERT INTO \`${table}\` VALUES (${values});\n`;

test.each([
  [definition("wp_orders", "wp_posts"), definition("shop$_orders", "shop$_posts")],
  [definition("other", "wp_posts"), definition("other", "shop$_posts")],
  [view("wp_"), view("shop$_")],
  [
    "INSERT INTO `wp_posts` VALUES (1,'In `wp_posts`: é',2);",
    "INSERT INTO `shop$_posts` VALUES (1,'In `wp_posts`: é',2);",
  ],
  [row("wp_options", "7,'wp_user_roles','a:1',1"), row("shop$_options", "7,'shop$_user_roles','a:1',1")],
  [row("wp_usermeta", "8,3,'wp_capabilities',''"), row("shop$_usermeta", "8,3,'shop$_capabilities',''")],
  [
    "INSERT INTO `wp_usermeta` (`umeta_id`, `user_id`, `meta_key`) VALUES (8,3,'wp_capabilities');",
    "INSERT INTO `shop$_usermeta` (`umeta_id`, `user_id`, `meta_key`) VALUES (8,3,'shop$_capabilities');",
  ],
  // Somebody has changed the prefix before, and the old roles have stayed.
  [
    row("wp_options", "7,'shop$_user_roles','old',1") + row("wp_options", "8,'wp_user_roles','new',1"),
    row("shop$_options", "7,'wp_user_roles','old',1") + row("shop$_options", "8,'shop$_user_roles','new',1"),
  ],
  // These have their names from WordPress and its plugins, not from the prefix.
  ...[
    ["options", "7,'wp_page_for_privacy_policy','3','yes'"],
    ["options", "7,'wp_mail_smtp','a:1','yes'"],
    ["options", "7,'siteurl','wp_',1"],
    ["term_taxonomy", "5,5,'wp_pattern_category','',0,1"],
    ["postmeta", "5,5,'wp_price','3'"],
  ].map(([table, values]) => [row(`wp_${table}`, values!), row(`shop$_${table}`, values!)]),
  // An older site in the same database has the new prefix already.
  [
    "INSERT INTO `shop$_posts` VALUES (1,'Old'); INSERT INTO `wp_posts` VALUES (1,'New')",
    "INSERT INTO `wp_posts` VALUES (1,'Old'); INSERT INTO `shop$_posts` VALUES (1,'New')",
  ],
  // Of another site in the same database.
  ["INSERT INTO `wp_2_options` VALUES (7,'wp_2_user_roles','a',1)"],
])("%s", async (dump, expected = dump) => {
  const folder = await mkdtemp(join(tmpdir(), "orvel-prefix-"));
  const file = join(folder, "dump.sql");
  await writeFile(file, dump);
  await renameTablePrefix(file, { oldPrefix: "wp_", newPrefix: "shop$_", prefixes: ["wp_", "wp_2_", "shop$_"] });
  expect(await readFile(file, "utf8")).toBe(expected);
  await rm(folder, { recursive: true });
});

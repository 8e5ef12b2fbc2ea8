import { chmod, mkdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { execOutputs, type ExecError } from "../../app/node/commands/execPromise.ts";
import { env } from "../../app/main/platform/env.ts";
import { helperWpCli } from "../../app/main/sites/wordpress/helperWpCli.ts";
import { TestSite } from "../../app/main/sites/wordpress/testing/TestSite.ts";
import { unpackRelease } from "../../app/main/sites/wordpress/unpackRelease.ts";
import { findResource } from "../../app/node/findResource.ts";

let shop: TestSite;

/** Returns what a command prints, and its exit code. */
const wp = async (...args: string[]) => {
  const { command, cwd, env, args: line } = helperWpCli.buildSpawnDescriptor(shop.site, args);
  const { stdout, stderr, code } = await execOutputs(command, line, { cwd, env }).then(
    (outputs) => ({ ...outputs, code: 0 }),
    (error: ExecError) => error,
  );
  return { stdout: stdout.trim(), stderr: stderr.trim(), code };
};
const succeedsWith = (stdout: unknown) => ({ code: 0, stdout, stderr: "" });
const failsWith = (stderr: unknown) => ({ code: 1, stdout: "", stderr });

/** The results of the commands that turn a folder of files into a site. */
const answers: Record<string, Awaited<ReturnType<typeof wp>>> = {};
beforeAll(async () => {
  shop = await TestSite.start();
  const { webRoot } = shop.site.paths;
  await unpackRelease(findResource("wordpress.tar.gz"), webRoot, { language: "en_US", includeDefaultContent: true });
  answers.withoutConfig = await wp("core", "is-installed");
  answers.config = await wp("core", "config", "--dbname=local", "--dbuser=root", "--dbpass=vkqz");
  answers.withoutTables = await wp("core", "is-installed");
  answers.optionWithoutTables = await wp("option", "get", "home");
  const administrator = ["--admin_user=ann", "--admin_email=ann@example.test"];
  answers.install = await wp("core", "install", "--url=http://shop.test", "--title=Shop", ...administrator);
});
afterAll(() => shop[Symbol.asyncDispose]());

test("a folder with the files of WordPress becomes a site", () => {
  expect(answers).toEqual({
    withoutConfig: failsWith(expect.stringContaining("'wp-config.php' not found.")),
    config: succeedsWith("Success: Generated 'wp-config.php' file."),
    withoutTables: failsWith(""),
    optionWithoutTables: failsWith(expect.stringContaining("is not installed")),
    install: succeedsWith(expect.stringMatching(/^Admin password: \w+\nSuccess: WordPress installed successfully.$/)),
  });
});

test.each([
  ["core is-installed", ""],
  ["core version", env.includedWpVersion],
  ["core update --version=5.0", "Success: WordPress is up to date."],
  ["core update-db", expect.stringContaining("already at latest db version")],
  ["option get home", "http://shop.test"],
  ["config get DB_NAME", "local"],
  ["config get --global=table_prefix", "wp_"],
  ["rewrite flush --hard", "Success: Rewrite rules flushed."],
  ["language core install en_US", expect.stringContaining("already installed")],
  ["eval echo(is_plugin_active('none')?1:2);", "2"],
  ["plugin list", expect.stringMatching(/^name\tstatus\tversion\nakismet\tinactive\t\d/)],
  [
    "theme list --format=json --fields=name,title,version,status",
    expect.stringMatching(
      /^\[.*{"name":"twenty\w+","title":"Twenty Twenty-\w+","version":"[\d.]+","status":"active"}.*]$/,
    ),
  ],
  ["user get ann --format=json --fields=ID,display_name", '{"ID":1,"display_name":"ann"}'],
  ["user list --role=administrator --format=json", expect.stringMatching(/^\[\{"ID":1,"user_login":"ann",/)],
  ["user list --format=csv --fields=ID,user_login", "ID,user_login\n1,ann"],
])("wp %s", async (line, stdout) => {
  expect(await wp(...line.split(" "))).toEqual(succeedsWith(stdout));
});

test.each([
  ["core config --dbname=local --dbuser=root --skip-check", "Error: The 'wp-config.php' file already exists."],
  ["core is-installed --network", ""],
  ["core update --version=../7", "Error: Invalid version: ../7"],
  ["config get NOTHING", expect.stringContaining("'NOTHING' is not defined")],
  ["option get nothing", "Error: Could not get 'nothing' option. Does it exist?"],
  ["option get", "Error: usage: wp option get <name>"],
  ["option get home siteurl", "Error: Too many positional arguments: siteurl"],
  ["site list --field=url", "Error: This is not a multisite installation."],
  ["site switch-language xx_XX", "Error: Language not installed."],
  ["user get nobody", "Error: Invalid user ID, email or login: 'nobody'"],
  ["plugin list --format=yaml", expect.stringContaining("'yaml' is not available")],
  ["search-replace a b --dry-run", "Error: Parameter errors:\n unknown --dry-run parameter"],
  ["option get home --skip-plugins=akismet", expect.stringContaining("--skip-plugins parameter takes no value")],
  ["post delete 1", expect.stringContaining("'post delete 1' is not available")],
])("wp %s fails", async (line, stderr) => {
  expect(await wp(...line.split(" "))).toEqual(failsWith(stderr));
});

test("a constant is set where it takes effect, and the file keeps its rights", async () => {
  const file = join(shop.site.paths.webRoot, "wp-config.php");
  const code = await readFile(file, "utf8");
  await writeFile(
    file,
    code.replace("<?php", "<?php\n// define( 'KIND', 'old' );\n/*\ndefine( 'KIND', 'older' );\n*/"),
  );
  await chmod(file, 0o640);
  for (const value of ["it's", "C:\\bread", "plain"]) {
    expect(await wp("config", "set", "KIND", value)).toMatchObject({ code: 0 });
    expect(await wp("config", "get", "KIND")).toEqual(succeedsWith(value));
  }
  expect((await stat(file)).mode & 0o777).toBe(0o640);
  expect(await readFile(file, "utf8")).toContain("// define( 'KIND', 'old' );\n/*\ndefine( 'KIND', 'older' );");
});

test("a configuration that ends the program is a failure, whatever it answers", async () => {
  const file = join(shop.site.paths.webRoot, "wp-config.php");
  const code = await readFile(file, "utf8");
  await writeFile(file, code.replace("<?php", "<?php exit(0);"));
  expect(await wp("core", "is-installed")).toEqual(failsWith("Error: WordPress ended while it was loading."));
  await writeFile(file, code);
});

test("in a site's shell too, nothing but the answer reaches the output", async () => {
  const folder = join(shop.site.paths.webRoot, "wp-content", "mu-plugins");
  await mkdir(folder);
  await writeFile(join(folder, "old.php"), "<?php trigger_error('old', E_USER_DEPRECATED); trigger_error('odd');");
  const { command, cwd, env, args } = helperWpCli.buildSpawnDescriptor(shop.site, ["option", "get", "home"]);
  const line = args.filter((argument) => !argument.startsWith("--require"));
  const run = async (setting: string) => {
    const { stdout, stderr } = await execOutputs(command, ["-d", setting, ...line], { cwd, env });
    return [stdout, stderr];
  };
  const answer = "http://shop.test\n";
  expect(await run("display_errors=1")).toEqual([answer, expect.stringMatching(/^(?!.*: old in).*: odd in/s)]);
  // Whoever wants to see less has said so in the site's settings for PHP.
  for (const setting of ["display_errors=Off", "error_reporting=1"]) expect(await run(setting)).toEqual([answer, ""]);
  await rm(folder, { recursive: true });
});

test.each([
  ["http://shop.test", "https://the-longest-bakery.example.test"],
  ["https://the-longest-bakery.example.test", "http://b.test"],
  ["http://b.test", "http://shop.test"],
])("%s becomes %s in all values, and serialized ones stay whole", async (old, address) => {
  const store = `class Cart { public $link = '${old}'; }
    update_option('bread', [
      '${old}' => '${old}/brötchen 🍞',
      'text' => serialize(['deep' => ['${old}', 1.5, null, true]]),
      'broken' => 'a:1:{s:3:"${old}',
      'plain' => (object) ['link' => '${old}'],
      'cart' => new Cart,
      'list' => new ArrayObject(['${old}']),
      'last' => '${old}',
    ]);
    update_option('words', 'ä ${old} ${old}');`;
  expect(await wp("eval", store)).toEqual(succeedsWith(""));
  const { stdout, code } = await wp("search-replace", "--all-tables-with-prefix", old, address);
  expect({ code, stdout }).toEqual({ code: 0, stdout: expect.stringMatching(/Success: Made \d+ replacements\.$/) });

  const read = `$bread = get_option('bread');
    $bread['text'] = unserialize($bread['text']);
    $bread['cart'] = serialize($bread['cart']);
    $bread['list'] = (array) $bread['list'];
    echo json_encode([$bread, get_option('words'), get_option('home')]);`;
  expect(JSON.parse((await wp("eval", read)).stdout)).toEqual([
    {
      [old]: `${address}/brötchen 🍞`,
      text: { deep: [address, 1.5, null, true] },
      broken: `a:1:{s:3:"${address}`,
      plain: { link: address },
      cart: `O:4:"Cart":1:{s:4:"link";s:${old.length}:"${old}";}`,
      list: [old],
      last: address,
    },
    `ä ${address} ${address}`,
    address,
  ]);
});

test("a pattern replaces within serialized values too, and only what it describes", async () => {
  const store = String.raw`update_option('rolls', ['http:\/\/a.test', 'http://a.test.au', 'x http://a.test']);`;
  expect(await wp("eval", store)).toEqual(succeedsWith(""));
  const pattern = String.raw`(http:\\?/\\?/)a\.test(?!\.?\w)`;
  const { stdout } = await wp("search-replace", "--all-tables-with-prefix", "--regex", pattern, "$1longer.test");
  expect(stdout).toContain("Made 1 replacement.");
  expect(await wp("eval", "echo implode(' ', get_option('rolls'));")).toEqual(
    succeedsWith(String.raw`http:\/\/longer.test http://a.test.au x http://longer.test`),
  );
});

test("values that are larger than the memory together are replaced, and those without room are left", async () => {
  const fill = `global $wpdb;
    $text = "REPEAT('http://old.test ', 200000)";
    for ($i = 0; $i < 15; $i++) {
      $wpdb->query("INSERT INTO wp_postmeta (post_id, meta_value) VALUES (7, $text), (7, CONCAT('a:1:{i:0;s:3200000:\\"', $text, '\\";}'))");
    }
    $wpdb->query("UPDATE wp_users SET user_url = 'http://old.test/" . str_repeat('x', 80) . "'");`;
  expect(await wp("eval", fill)).toEqual(succeedsWith(""));
  const { stdout, stderr } = await wp("search-replace", "http://old.test", "http://new.test", "wp_postmeta");
  expect({ stdout, stderr }).toEqual({ stdout: expect.stringContaining("Made 30 replacements."), stderr: "" });
  const count = `global $wpdb; echo $wpdb->get_var("SELECT SUM(meta_value LIKE '%old.test%') FROM wp_postmeta"), ' ',
    strlen(unserialize($wpdb->get_var("SELECT meta_value FROM wp_postmeta WHERE meta_value LIKE 'a:%' AND post_id = 7 LIMIT 1"))[0]);`;
  expect(await wp("eval", count)).toEqual(succeedsWith("0 3200000"));

  const longer = await wp("search-replace", "http://old.test", "http://much-older.test", "wp_users");
  expect(longer.stderr).toContain("1 values of 'wp_users.user_url' stay as they are");
});

const [releaseLine] = /^\d+\.\d+/.exec(env.includedWpVersion) ?? [];
const update = `${releaseLine}.99`;

/** Stands in for WordPress.org. */
const network = `<?php
add_filter('pre_http_request', function ($answer, $request, $url) {
  $offer = fn($version) => ['response' => 'upgrade', 'current' => $version, 'locale' => 'en_US', 'packages' => ['full' => 'https://x.test/x.zip']];
  $body = [
    'plugins' => [],
    'themes' => [],
    'no_update' => [],
    'offers' => [$offer('99.1'), $offer('99.0.3'), $offer('${update}'), $offer('${releaseLine}.98'), $offer('5.0.1')],
    'translations' => [['language' => 'xx_XX', 'version' => '1', 'package' => 'https://x.test/language.zip']],
  ];
  return ['response' => ['code' => 200], 'headers' => [], 'body' => json_encode($body)];
}, 10, 3);
add_filter('upgrader_pre_download', function ($answer, $package) {
  $files = strpos($package, 'language')
    ? ['xx_XX.mo' => '', 'xx_XX.po' => '']
    : [
      'wordpress/readme.html' => '',
      'wordpress/wp-includes/version.php' => str_replace($GLOBALS['wp_version'], '${update}', file_get_contents(ABSPATH . 'wp-includes/version.php')),
      'wordpress/wp-admin/includes/update-core.php' => file_get_contents(ABSPATH . 'wp-admin/includes/update-core.php'),
    ];
  $zip = new ZipArchive;
  $zip->open($path = wp_tempnam('new.zip'), ZipArchive::OVERWRITE);
  foreach ($files as $name => $content) $zip->addFromString($name, $content);
  $zip->close();
  return $path;
}, 10, 2);`;

test("WordPress and its languages are brought from WordPress.org", async () => {
  const folder = join(shop.site.paths.webRoot, "wp-content", "mu-plugins");
  await mkdir(folder);
  await writeFile(join(folder, "network.php"), network);
  expect(await wp("core", "check-update", "--field=version")).toEqual(succeedsWith(`${update}\n99.1`));
  expect(await wp("core", "update", `--version=${update}`)).toEqual(
    succeedsWith(expect.stringContaining("Success: WordPress updated successfully.")),
  );
  expect(await wp("core", "version")).toEqual(succeedsWith(update));
  expect(await wp("language", "core", "install", "yy_YY")).toMatchObject({ code: 1 });
  expect(await wp("language", "core", "install", "xx_XX")).toEqual(
    succeedsWith("Language 'xx_XX' installed.\nSuccess: Installed 1 of 1 languages."),
  );
  expect(await wp("site", "switch-language", "xx_XX")).toEqual(succeedsWith("Success: Language activated."));
  await rm(folder, { recursive: true });
  expect(await wp("option", "get", "WPLANG")).toEqual(succeedsWith("xx_XX"));
});

import { execFileSync } from "node:child_process";
import { appendFile, cp, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { createServer, type Server } from "node:net";
import { once } from "node:events";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { type AddedSite, addSite } from "./support/addSite.ts";
import { launchBrowser } from "./support/browser.ts";
import { importSite, readArchive } from "./support/importSite.ts";
import { openAt } from "./support/openAt.ts";
import { queryDatabase, runInShell } from "./support/runInShell.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
let shop: AddedSite;
/** Takes the place of the database server of the old sites, which nobody may reach any more. */
let oldServer: Server;
let oldServerCalls = 0;

vi.setConfig({ testTimeout: 120_000 });

beforeAll(async () => {
  oldServer = createServer((socket) => {
    oldServerCalls++;
    socket.destroy();
  }).listen(0, "127.0.0.1");
  await once(oldServer, "listening");
  orvel = await Orvel.start();
  browser = await launchBrowser();
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  shop = await addSite(orvel, "shop");
  await write(join(shop.path, "app/public/wp-content/uploads/menu.txt"), "Rye");
  await write(
    join(shop.path, "app/public/wp-content/plugins/oven.php"),
    "<?php /* Plugin Name: Oven */ add_action('wp_footer', function () { echo 'The oven is hot'; });",
  );
  runInShell(shop, "mysql local -e", fillShop);
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
  oldServer.close();
});

const fillShop = `
  UPDATE wp_posts SET post_title = 'Café crème',
    post_content = '<a href="http://shop.local/wp-content/uploads/menu.txt">Menu</a>
      <i data-json="http:\\\\/\\\\/shop.local\\\\/about"></i>' WHERE post_name = 'hello-world';
  UPDATE wp_options SET option_value = 'a:1:{i:0;s:8:"oven.php";}' WHERE option_name = 'active_plugins';
  INSERT INTO wp_users (user_login, user_pass) VALUES ('bea', 'x');`;

/** Runs a command with the site's own programs on the path. */
async function write(path: string, content: string): Promise<void> {
  await mkdir(join(path, ".."), { recursive: true });
  await writeFile(path, content);
}

/** The site has all that the shop has, at its own domain. */
async function expectShop(site: AddedSite, prefix = "wp_"): Promise<void> {
  const domain = `${site.name}.local`;
  expect(site.status).toBe("running");
  const { text } = await openAt(site.httpPort, `http://${domain}/hello-world/`);
  expect(text).toContain("<title>Café crème");
  expect(text).toContain(`<a href="http://${domain}/wp-content/uploads/menu.txt">Menu</a>`);
  expect(text).toContain(`http:\\/\\/${domain}\\/about`);
  expect(text).toContain("The oven is hot");
  expect(text).not.toContain("shop.local");
  expect((await openAt(site.httpPort, `http://${domain}/wp-content/uploads/menu.txt`)).text).toBe("Rye");
  expect(queryDatabase(site, `SELECT user_login FROM ${prefix}users`)).toBe("ann\nbea");
}

test("an export of the application becomes a second site, and the first one stays as it is", async () => {
  const archive = join(orvel.home, "shop.zip");
  const request = { site: { id: shop.id, name: "shop" }, outputPath: archive, filter: "*.zip" };
  await mainWindow.evaluate((argument) => window.desktopShell.send("exportSite", argument), request);
  await expect
    .poll(async () => (await orvel.acts()).some(({ args }) => JSON.stringify(args).includes("Successfully Exported")), {
      timeout: 60_000,
    })
    .toBe(true);
  // It may come from a machine whose web server understands other templates.
  await write(join(orvel.home, "conf/nginx/nginx.conf.hbs"), "{{#each}");
  execFileSync("zip", ["-q", archive, "conf/nginx/nginx.conf.hbs"], { cwd: orvel.home });
  const site = await importSite(orvel, mainWindow, archive, "second");
  await expectShop(site);
  expect(await readdir(join(site.path, "conf"))).toContain("nginx-imported");
  const { text } = await openAt(shop.httpPort, "http://shop.local/hello-world/");
  expect(text).toContain('<a href="http://shop.local/wp-content/uploads/menu.txt">Menu</a>');
});

/** A folder with the files of a site on another server, to be packed by the tools there. */
async function createOldSite(name: string, folder: string): Promise<{ place: string; webRoot: string }> {
  const place = join(orvel.home, "old", name);
  const webRoot = join(place, folder);
  await mkdir(webRoot, { recursive: true });
  await cp(join(shop.path, "app/public"), webRoot, { recursive: true });
  const { port } = oldServer.address() as { port: number };
  const configuration = await readFile(join(webRoot, "wp-config.php"), "utf8");
  const code = configuration
    .replace(/'DB_PASSWORD', '.*?'/, `'DB_PASSWORD', 'it\\'s "new"'`)
    .replace(/'DB_HOST', '.*?'/, `"DB_HOST",   '127.0.0.1:${port}'`);
  await writeFile(join(webRoot, "wp-config.php"), code);
  await write(join(webRoot, "wp-content/object-cache.php"), "<?php throw new Error('There is no such cache here.');");
  return { place, webRoot };
}

const dumpShop = (options = "") => runInShell(shop, `mysqldump ${options}`, "local");

test("a zip of a server with another prefix and character set becomes a site", async () => {
  const { place, webRoot } = await createOldSite("bakery", "");
  runInShell(shop, "mysql -e", `CREATE DATABASE bakery; CREATE TABLE bakery.x7_posts LIKE local.wp_posts`);
  const dump = dumpShop().replaceAll("wp_", "x7_");
  const raw = join(place, "..", "raw.sql");
  await writeFile(raw, dump);
  runInShell(shop, `mysql bakery < '${raw}' ; true`);
  runInShell(shop, "mysql bakery -e", "ALTER TABLE x7_posts CONVERT TO CHARACTER SET latin1");
  await mkdir(join(place, "backup"));
  runInShell(
    shop,
    `mysqldump --default-character-set=latin1 --result-file='${join(place, "backup/bakery.sql")}'`,
    "bakery",
  );
  const configuration = join(webRoot, "wp-config.php");
  await writeFile(configuration, (await readFile(configuration, "utf8")).replace("'wp_'", '"x7_"'));
  const archive = join(orvel.home, "bakery.zip");
  execFileSync("zip", ["-qr1", archive, "."], { cwd: place });
  await expectShop(await importSite(orvel, mainWindow, archive, "bakery"), "x7_");
  expect(oldServerCalls).toBe(0);
});

/** What hosts, plugins and people write for a WordPress in the folder `wp`. */
const rules = String.raw`
php_value upload_max_filesize 64M
RewriteEngine On
RewriteCond %{HTTPS} off [OR]
RewriteCond %{SERVER_PORT} !^443$
RewriteRule ^(.*)$ https://%{HTTP_HOST}%{REQUEST_URI} [L,R=301]
RewriteCond %{HTTP:CF-Visitor} '"scheme":"http"'

# Only one name
RewriteRule ^(.*)$ "https\:\/\/shop\.local\/$1" [L,R=301]
RewriteCond %{HTTP_HOST} !^(www\.)?shop\.local$ [NC]
RewriteRule ^(.*)$ https://shop.local/wp/$1 [L,R=301]
RewriteCond %{HTTP_HOST} !^www\. [NC]
RewriteRule ^(.*)$ https://www.%{HTTP_HOST}/wp/$1 [L,R=301]
# BEGIN WordPress
RewriteBase /wp/
RewriteRule ^index\.php$ - [L]
RewriteCond %{REQUEST_FILENAME} !-f
RewriteCond %{REQUEST_FILENAME} !-d
RewriteRule . /wp/index.php [L]
# END WordPress`;

test("a site that was in a folder of its domain moves to the domain itself, also by the rules for Apache", async () => {
  const { place, webRoot } = await createOldSite("cafe", "public_html/wp");
  await write(join(place, "public_html/index.php"), "<?php require __DIR__ . '/wp/wp-blog-header.php';");
  await write(join(webRoot, ".htaccess"), rules);
  const configuration = await readFile(join(webRoot, "wp-config.php"), "utf8");
  await write(join(webRoot, "wp-config.php"), configuration.replace("<?php", "<?php define('FORCE_SSL_ADMIN', true);"));
  const dump = dumpShop()
    .replaceAll("http://shop.local", "http://shop.local/wp")
    .replaceAll("shop.local\\\\/", "shop.local\\\\/wp\\\\/");
  await write(join(place, "database/cafe.sql"), dump);
  const archive = join(orvel.home, "cafe.tar.gz");
  execFileSync("tar", ["-I", "gzip -1", "-cf", archive, "."], { cwd: place });
  const packages = await readdir(join(orvel.userDataPath, "vuzereror-services"));
  const webServer = packages.find((name) => name.startsWith("apache-"))!.replace(/\+.*/, "");
  const site = await importSite(orvel, mainWindow, archive, "cafe", { webServer });
  await expectShop(site);
  // People sign in here as long as the domain leads nowhere.
  const login = `http://localhost:${site.httpPort}/wp-login.php`;
  const { headers, text } = await openAt(site.httpPort, login);
  expect(headers.server).toContain("Apache");
  expect(text).toContain(`action="${login}"`);
  const visit = async (protocol: string) => {
    const router = { "x-forwarded-proto": protocol };
    const { status, headers } = await openAt(site.httpPort, "http://cafe.local/hello-world/", undefined, router);
    return [status, headers.location];
  };
  expect(await visit("https")).toEqual([200, undefined]);
  expect(await visit("http")).toEqual([301, "https://cafe.local/hello-world/"]);
});

test("the content of a migration export gets a new WordPress", async () => {
  const { place, webRoot } = await createOldSite("pastry", "files");
  for (const name of await readdir(webRoot))
    if (name !== "wp-content") await rm(join(webRoot, name), { recursive: true });
  await write(join(place, "database.sql"), dumpShop());
  const record = {
    name: "Pâtisserie",
    domain: "https://shop.local",
    wpVersion: "5.0.1",
  };
  await write(join(place, "wpferrow-export.json"), JSON.stringify(record));
  const archive = join(orvel.home, "pastry.zip");
  execFileSync("zip", ["-qr1", archive, "."], { cwd: place });
  const manifest = await readArchive(mainWindow, archive);
  expect(manifest).toMatchObject({ siteName: "Pâtisserie", sitePath: "~/Orvel Sites/ptisserie" });
  await expectShop(await importSite(orvel, mainWindow, archive, "pastry"));
  await mainWindow.getByText("This site had WordPress 5.0.1, which can't be downloaded right now.").waitFor();
});

test("a backup with its description at the end becomes a site", async () => {
  const { place } = await createOldSite("tarts", "");
  const folder = "wp-content/uploads/backupbuddy_temp/k3y";
  await write(join(place, folder, "db_1.sql"), dumpShop());
  const settings = 'a:2:{s:8:"blogname";s:6:"Törte";s:7:"siteurl";s:17:"http://shop.local";}';
  const description = `<?php die(); ?>\n${Buffer.from(settings).toString("base64")}`;
  await write(join(place, folder, "backupbuddy_dat.php"), description);
  const archive = join(orvel.home, "tarts.zip");
  execFileSync("zip", ["-qr1", archive, "."], { cwd: place });
  const metadata = JSON.stringify({ dat_path: `${folder}/backupbuddy_dat.php`, db_prefix: "wp_" });
  await appendFile(archive, `MetaData:${metadata}MetaData-End:`);
  expect(await readArchive(mainWindow, archive)).toMatchObject({ siteName: "Törte", siteDomain: "shop.local" });
  await expectShop(await importSite(orvel, mainWindow, archive, "tarts"));
});

test("a broken WordPress is replaced, and its content stays", async () => {
  const { place, webRoot } = await createOldSite("rusks", "");
  await write(join(webRoot, "wp-includes/load.php"), "<?php broken(");
  await write(join(webRoot, "wp-config.php"), "<?php $table_prefix = ");
  await write(join(place, "rusks.sql"), dumpShop());
  const archive = join(orvel.home, "rusks.zip");
  execFileSync("zip", ["-qr1", archive, "."], { cwd: place });
  const site = await importSite(orvel, mainWindow, archive, "rusks");
  await expectShop(site);
  expect(await readFile(join(site.path, "app/public/wp-includes/load.php"), "utf8")).not.toContain("broken");
});

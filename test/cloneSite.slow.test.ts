import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ipcAsync as ask } from "../app/renderer/_helpers/ipcAsync.ts";
import { type AddedSite, addSite, findSite } from "./support/addSite.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { cloneSite } from "./support/cloneSite.ts";
import { findFreePorts } from "./support/findFreePorts.ts";
import { openAt } from "./support/openAt.ts";
import { queryDatabase, runInShell } from "./support/runInShell.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
let routerPort: number;
let shop: AddedSite;

beforeAll(async () => {
  const routerPorts = await findFreePorts(2);
  routerPort = routerPorts[0]!;
  const environment = { ORVEL_ROUTER_PORTS: routerPorts.join(), ORVELWP_LOG_LEVEL: "debug" };
  orvel = await Orvel.start({ environment });
  browser = await launchBrowser();
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  await orvel.answerDialogs([
    { act: "errorBox", answer: null },
    { act: "messageBox", match: "sites under other domains", answer: { response: 1 } },
  ]);
  shop = await addSite(orvel, "shop");
  await mkdir(join(shop.path, "app/public/wp-content/uploads"), { recursive: true });
  await writeFile(join(shop.path, "app/public/wp-content/uploads/menu.txt"), "Rye");
  const menu = "http://shop.local/wp-content/uploads/menu.txt";
  queryDatabase(
    shop,
    `UPDATE wp_posts SET post_content = '<a href="${menu}">Menu 🍞</a>' WHERE post_name = 'hello-world';
    INSERT INTO wp_options (option_name, option_value) VALUES
      ('menu', 'a:1:{i:0;s:${menu.length}:"${menu}";}'), ('card', 'http://localhost:${shop.httpPort}/card');
    CREATE DATABASE \`--stock\`; CREATE TABLE \`--stock\`.breads (photo BLOB);
    INSERT INTO \`--stock\`.breads VALUES (x'00ff27');
    CREATE TABLE \`--stock\`.gone (a INT); CREATE VIEW \`wp_old plugin's\` AS SELECT a FROM \`--stock\`.gone;
    CREATE USER ann IDENTIFIED BY 'it''s'; GRANT ALL ON local.* TO ann; GRANT SELECT ON \`--stock\`.gone TO ann;
    DROP TABLE \`--stock\`.gone;`,
  );
  // Some users change this, so that tools outside the site's shell can reach the database.
  const configuration = join(shop.path, "app/public/wp-config.php");
  const server = `127.0.0.1:${shop.services.find(({ name }) => name === "mariadb")!.ports.MYSQL![0]}`;
  const code = (await readFile(configuration, "utf8")).replace("'localhost'", `'${server}'`);
  await writeFile(configuration, code.replace("'root'", "'ann'").replace("'vkqz'", `"it's"`));
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

/** Opens a page through the router, like a visitor. */
const open = async (url: string) => (await openAt(routerPort, url)).text;

const clone = (source: AddedSite, newSiteName: string) => cloneSite(orvel, mainWindow, source, newSiteName);

test("a copy of a running site has all of its content, and each goes its own way", { timeout: 90_000 }, async () => {
  const name = `It's "Ann's" $(touch x) \`y\` 🍞`;
  const copy = await clone(shop, name);
  expect(copy).toMatchObject({ name, status: "running", path: join(orvel.home, "Orvel Sites", "its-anns-touch-x-y") });
  const domain = "its-anns-touch-x-y.local";
  const menu = (host: string) => `http://${host}/wp-content/uploads/menu.txt`;
  for (const [site, host] of [
    [shop, "shop.local"],
    [copy, domain],
  ] as const) {
    expect(await open(`http://${host}/hello-world/`)).toContain(`<a href="${menu(host)}">Menu 🍞</a>`);
    expect(await open(menu(host))).toBe("Rye");
    expect(queryDatabase(site, "SELECT option_value FROM wp_options WHERE option_name = 'menu'")).toBe(
      `a:1:{i:0;s:${menu(host).length}:"${menu(host)}";}`,
    );
    expect(queryDatabase(site, "SELECT HEX(photo) FROM `--stock`.breads")).toBe("00FF27");
  }
  expect(queryDatabase(copy, "SELECT option_value FROM wp_options WHERE option_name = 'card'")).toBe(
    `http://${domain}/card`,
  );

  queryDatabase(copy, "UPDATE wp_posts SET post_title = 'Cake' WHERE post_name = 'hello-world'");
  await writeFile(join(shop.path, "app/public/wp-content/uploads/menu.txt"), "Wheat");
  expect(await open("http://shop.local/hello-world/")).not.toContain("Cake");
  expect(await open(menu(domain))).toBe("Rye");
  expect(await readdir(join(orvel.userDataPath, "run", copy.id))).not.toContain("clone");
});

test("a copy of a halted site, and of a copy, runs beside it", { timeout: 90_000 }, async () => {
  await askOrvel(orvel, "mutation ($id: ID!) { stopSite(id: $id) { id } }", { id: shop.id });
  const copy = await clone(shop, "Second");
  expect((await findSite(orvel, "shop")).status).toBe("halted");
  expect(await clone(copy, "Third")).toMatchObject({ status: "running" });
  for (const host of ["second.local", "third.local"]) {
    expect(await open(`http://${host}/hello-world/`)).toContain(`http://${host}/wp-content/uploads/menu.txt`);
  }
  await askOrvel(orvel, "mutation ($id: ID!) { startSite(id: $id) { id } }", { id: shop.id });
  expect(await open("http://shop.local/hello-world/")).toContain("http://shop.local/wp-content/uploads/menu.txt");
});

test("the window shows the copy's version of WordPress, and doesn't hold up the copy with questions", async () => {
  const start = orvel.output.length;
  await clone(shop, "Shown");
  const log = orvel.output.slice(start);
  const copying = log.slice(log.indexOf("Copying files"), log.indexOf("Cloned a site"));
  expect(copying).toContain("Answered ");
  expect(copying).not.toContain("Answered wpCli:getWp");
  const version = mainWindow.locator("dl > div").filter({ hasText: "WordPress version" });
  await version.getByText(/^\d+\.\d/).waitFor();
});

test.each([
  ["would make them the same", "url VARCHAR(99), UNIQUE (url(27))"],
  ["would cut them off", "url VARCHAR(30)"],
])("a copy is whole also when a table has no room for its longer addresses and %s", async (outcome, columns) => {
  const urls = "http://shop.local/breads/rye\nhttp://shop.local/breads/wheat";
  const rows = urls.split("\n").map((url) => `('${url}')`);
  queryDatabase(shop, `CREATE TABLE visits (${columns}); INSERT INTO visits VALUES ${rows.join()}`);
  const name = `It ${outcome}`;
  const copy = await clone(shop, name);
  queryDatabase(shop, "DROP TABLE visits");
  expect(queryDatabase(copy, "SELECT url FROM visits ORDER BY url")).toBe(urls);
  const host = `${name.toLowerCase().replaceAll(" ", "-")}.local`;
  expect(await open(`http://${host}/hello-world/`)).toContain(`http://${host}/wp-content/uploads`);
});

test("a copy that can't have a database of its own goes again, and the site stays as it was", async () => {
  const configuration = join(shop.path, "app/public/wp-config.php");
  const code = await readFile(configuration, "utf8");
  await writeFile(configuration, code.replace(/127\.0\.0\.1:\d+/, "database.example"));
  await expect(clone(shop, "Fourth")).rejects.toThrow("database.example");
  await writeFile(configuration, code);
  await expect(findSite(orvel, "Fourth")).rejects.toThrow("There is no site");
  expect(await readdir(join(orvel.home, "Orvel Sites"))).not.toContain("fourth");
  expect(await open("http://shop.local/hello-world/")).toContain("Menu 🍞");
});

test(
  "the copy of a network has the sites below its domain, and takes none from the other",
  { timeout: 90_000 },
  async () => {
    const network = await addSite(orvel, "phone", { multiSite: "Subdomain" });
    const code = "foreach (['blog.phone.local', 'telephone.local'] as $name) wpmu_create_blog($name, '/', $name, 1);";
    runInShell(network, "wp eval", code);
    await mainWindow.evaluate((site) => {
      const { ipcAsync } = window.require("@gettarnwell/orvel/renderer") as { ipcAsync: typeof ask };
      return ipcAsync("multiSite:syncSubdomains", site);
    }, network);
    const copy = await clone(network, "A copy");
    for (const table of ["wp_options", "wp_2_options", "wp_3_options"]) {
      queryDatabase(copy, `UPDATE ${table} SET option_value = 'Copied' WHERE option_name = 'blogname'`);
    }
    const titles = {
      "a-copy.local": "Copied",
      "blog.a-copy.local": "Copied",
      "blog.phone.local": "blog.phone.local",
      "telephone.local": "telephone.local",
    };
    for (const [domain, title] of Object.entries(titles)) {
      await expect.poll(() => open(`http://${domain}/`)).toContain(`<title>${title}</title>`);
    }
  },
);

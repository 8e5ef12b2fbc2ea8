import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { readdir, readFile, writeFile } from "node:fs/promises";
import { request } from "node:https";
import { createServer } from "node:net";
import { join } from "node:path";
import type { TLSSocket } from "node:tls";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ipcAsync as ask } from "../app/renderer/_helpers/ipcAsync.ts";
import type { IpcEvents } from "../app/shared/ipc/messages.ts";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { type AddedSite, addSite, findSite } from "./support/addSite.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { findFreePorts } from "./support/findFreePorts.ts";
import { openAt } from "./support/openAt.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
let routerPorts: number[];
let shop: AddedSite;

/** With `home`, the application starts again in that home folder. */
async function start(home?: string): Promise<void> {
  orvel = await Orvel.start({ home, environment: { ORVEL_ROUTER_PORTS: routerPorts.join() } });
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
}

beforeAll(async () => {
  routerPorts = await findFreePorts(2);
  browser = await launchBrowser();
  await start();
  await orvel.answerDialogs([
    { act: "errorBox", answer: null },
    { act: "messageBox", match: "sites under other domains", answer: { response: 1 } },
  ]);
  shop = await addSite(orvel, "shop", { domain: "my.shop.local" });
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

/** Sends a message like the main window. */
function send<Channel extends keyof IpcEvents>(channel: Channel, ...args: IpcEvents[Channel]): Promise<void> {
  return mainWindow.evaluate(([name, values]) => window.desktopShell.send(name, ...values), [channel, args] as const);
}

/** Runs a command with the site's own programs on the path. */
function run(site: AddedSite, command: string, ...args: string[]): string {
  const script = `. ./.envrc && cd public && ${command} "$@"`;
  const env = { PATH: process.env.PATH, HOME: orvel.home };
  return execFileSync("sh", ["-c", script, "sh", ...args], {
    cwd: join(site.path, "app"),
    env,
    encoding: "utf8",
    maxBuffer: 1e9,
  }).trim();
}

const runPhp = (site: AddedSite, code: string) => run(site, "wp", "eval", code);
const readDump = (site: AddedSite) => run(site, "mysqldump local");
const listErrors = async () => (await orvel.acts()).filter(({ act }) => act === "errorBox").map(({ args }) => args);

async function readDomain({ id }: AddedSite): Promise<string> {
  return ((await orvel.readRecord("sites")) as Record<string, SiteJSON>)[id]!.domain;
}

/** Resolves when the site is running again. */
async function changeDomain(site: AddedSite, domain: string): Promise<void> {
  await send("changeSiteDomain", site, { old: await readDomain(site), new: domain });
  await isAtRest(site);
}

async function isAtRest({ name }: AddedSite): Promise<void> {
  const readStatus = async () => (await findSite(orvel, name)).status;
  await expect.poll(readStatus).toBe("provisioning");
  await expect.poll(readStatus, { timeout: 30_000 }).toBe("running");
}

/** Returns the status of a page, and the names in the certificate that the router uses for its domain. */
function readCertifiedNames(domain: string): Promise<string | undefined> {
  return new Promise((resolve, reject) => {
    const options = { host: "127.0.0.1", port: routerPorts[1], servername: domain, rejectUnauthorized: false };
    const asked = request({ ...options, headers: { host: domain } }, (response) => {
      const { subjectaltname } = (response.socket as TLSSocket).getPeerCertificate();
      response.resume();
      resolve(`${response.statusCode} ${subjectaltname}`);
    });
    asked.on("error", reject).end();
  });
}

/** Reads a page's title through the router, like a visitor. */
async function readTitle(address: string): Promise<string | undefined> {
  const { text } = await openAt(routerPorts[0]!, `http://${address}/`);
  return /<title>(.*)<\/title>/.exec(text)?.[1];
}

const readHosts = () => readFile(join(orvel.home, "hosts"), "utf8");

test(
  "a site moves with all its links to a shorter domain, and back to the longer one",
  { timeout: 90_000 },
  async () => {
    const [old, shorter] = ["my.shop.local", "shop.local"];
    runPhp(
      shop,
      `wp_insert_post(['post_title' => 'Bread', 'post_status' => 'publish', 'post_content' =>
      '<a href="http://${old}/a">a</a> <a href="https://www.${old}/b">b</a> <a href="http://localhost:${shop.httpPort}/c">c</a>']);
    update_option('oven', ['http://${old}/c', ['deep' => serialize(['https://${old}'])]]);
    update_option('page', json_encode(['picture' => 'https://${old}/d']));`,
    );
    run(shop, "wp", "config", "set", "WP_HOME", `http://${old}`);

    for (const [from, to] of [
      [old, shorter],
      [shorter, old],
    ] as const) {
      await changeDomain(shop, to);
      expect(await listErrors()).toEqual([]);
      const readPost = async () => (await openAt(routerPorts[0]!, `http://${to}/bread/`)).text;
      await expect
        .poll(readPost)
        .toContain(`<a href="http://${to}/a">a</a> <a href="https://www.${to}/b">b</a> <a href="http://${to}/c">c</a>`);
      expect(await readCertifiedNames(to)).toBe(`200 DNS:${to}, DNS:*.${to}`);
      expect(JSON.parse(runPhp(shop, "echo json_encode(get_option('oven'));"))).toEqual([
        `http://${to}/c`,
        { deep: `a:1:{i:0;s:${to.length + 8}:"https://${to}";}` },
      ]);

      await expect.poll(readHosts).toContain(` ${to} `);
      const certificates = await readdir(join(orvel.userDataPath, "run", "router", "nginx", "certs"));
      const wpConfig = await readFile(join(shop.path, "app", "public", "wp-config.php"), "utf8");
      const left = [await readHosts(), certificates.join(" "), wpConfig, readDump(shop)].map((text) =>
        text.replaceAll(to, "").includes(from),
      );
      expect(left).toEqual([false, false, false, false]);
    }
  },
);

test("a site that gets stuck half-way answers where it did, and moves at the second try", async () => {
  const wpConfig = join(shop.path, "app", "public", "wp-config.php");
  const code = await readFile(wpConfig, "utf8");
  const obstacle = `<?php if (preg_grep('#^https://#', $GLOBALS['argv'] ?? [])) exit(1);`;
  await writeFile(wpConfig, code.replace("<?php", obstacle));
  await changeDomain(shop, "my.shop.local.test");
  expect(await listErrors()).toEqual([
    ["Uh-oh! Unable to change site domain.", expect.stringContaining('The domain of "shop" is my.shop.local.')],
  ]);
  const readStatus = async (domain: string) => (await openAt(routerPorts[0]!, `http://${domain}/bread/`)).status;
  await expect.poll(() => readStatus("my.shop.local")).toBe(200);

  await writeFile(wpConfig, code);
  await changeDomain(shop, "my.shop.local.test");
  expect(await readStatus("my.shop.local.test")).toBe(200);
  expect(readDump(shop)).not.toMatch(/my\.shop\.local(?!\.test)|\.test\.test/);
  await changeDomain(shop, "my.shop.local");
});

test("when the database dies during a move, all links are back at the old domain after the next start", async () => {
  runPhp(shop, "update_option('oven', ['http://my.shop.local/oven', 'https://my.shop.local/oven']);");
  const wpConfig = join(shop.path, "app", "public", "wp-config.php");
  const code = await readFile(wpConfig, "utf8");
  const processId = join(orvel.userDataPath, "run", shop.id, "mariadb", "mysqld.pid");
  const killer = `<?php if (preg_grep('#^https://#', $GLOBALS['argv'] ?? [])) { posix_kill((int) file_get_contents('${processId}'), 9); exit(1); }`;
  await writeFile(wpConfig, code.replace("<?php", killer));
  await changeDomain(shop, "store.local");
  await writeFile(wpConfig, code);
  expect(await readDomain(shop)).toBe("my.shop.local");

  await askOrvel(orvel, `mutation { restartSite(id: "${shop.id}") { id } }`);
  const isUnfinished = () => existsSync(join(orvel.userDataPath, "unfinished-moves.json"));
  await expect.poll(isUnfinished, { timeout: 30_000 }).toBe(false);
  expect(readDump(shop)).not.toContain("store.local");
  expect(await readTitle("my.shop.local")).toBe("shop");
});

test("without the router a site is at home on its port, also on another one", { timeout: 90_000 }, async () => {
  const readLink = async (port: number, host: string) =>
    /href="(\S+)\/a"/.exec((await openAt(port, `http://${host}/bread/`)).text)?.[1];
  await send("appStateService:setState", { selectedSites: [shop.id], siteStatuses: { [shop.id]: "running" } });
  await send("useLocalhostRouting");
  await isAtRest(shop);
  const { httpPort } = shop;
  expect(await readLink(httpPort, `localhost:${httpPort}`)).toBe(`http://localhost:${httpPort}`);

  await askOrvel(orvel, `mutation { stopSite(id: "${shop.id}") { id } }`);
  const foreignServer = createServer().listen(httpPort, "127.0.0.1");
  await askOrvel(orvel, `mutation { startSite(id: "${shop.id}") { id } }`);
  foreignServer.close();
  const { httpPort: newPort } = await findSite(orvel, "shop");
  expect(newPort).not.toBe(httpPort);
  expect(await readLink(newPort, `localhost:${newPort}`)).toBe(`http://localhost:${newPort}`);

  await send("setRoutingMode", "standard");
  await send("changeSiteDomainToHost");
  await isAtRest(shop);
  expect(await readLink(routerPorts[0]!, "my.shop.local")).toBe("http://my.shop.local");
});

test.each([
  ["killed", 9, "my.shop.local", "store.local"],
  ["ended in peace", 15, "store.local", "my.shop.local"],
])(
  "a move during which the application is %s is finished at the site's next start",
  { timeout: 90_000 },
  async (_, signal, from, to) => {
    const wpConfig = join(shop.path, "app", "public", "wp-config.php");
    // Only addresses that occur are searched for, so make sure that this one does.
    runPhp(shop, `update_option('oven', 'https://${from}/oven');`);
    run(shop, "wp", "config", "set", "WP_HOME", `http://${from}`);
    const code = await readFile(wpConfig, "utf8");
    const killer = `<?php if (preg_grep('#^https://#', $GLOBALS['argv'] ?? [])) { posix_kill(${orvel.process.pid}, ${signal}); sleep(3); exit(1); }`;
    await writeFile(wpConfig, code.replace("<?php", killer));
    await send("changeSiteDomain", shop, { old: from, new: to });
    await orvel.ended();
    await writeFile(wpConfig, code);

    await start(orvel.home);
    expect(await readDomain(shop)).toBe(to);
    await askOrvel(orvel, `mutation { startSite(id: "${shop.id}") { id } }`);
    const isUnfinished = () => existsSync(join(orvel.userDataPath, "unfinished-moves.json"));
    await expect.poll(isUnfinished, { timeout: 30_000 }).toBe(false);
    expect(readDump(shop)).not.toContain(from);
    expect(await readFile(wpConfig, "utf8")).toContain(`define( 'WP_HOME', 'http://${to}' );`);
    await expect.poll(() => readTitle(to)).toBe("shop");
  },
);

test("a network moves with the sites below its domain, and with no others", { timeout: 90_000 }, async () => {
  const network = await addSite(orvel, "phone", { multiSite: "Subdomain" });
  runPhp(
    network,
    `foreach (['blog.phone.local', 'telephone.local'] as $domain) wpmu_create_blog($domain, '/', $domain, 1);`,
  );
  await mainWindow.evaluate((site) => {
    const { ipcAsync } = window.require("@gettarnwell/orvel/renderer") as { ipcAsync: typeof ask };
    return ipcAsync("multiSite:syncSubdomains", site);
  }, network);
  await expect.poll(readHosts).toContain(" blog.phone.local ");

  await changeDomain(network, "my.phone.local");
  const domains = ["my.phone.local", "blog.my.phone.local", "telephone.local"];
  expect(await Promise.all(domains.map(readTitle))).toEqual(["phone", "blog.phone.local", "telephone.local"]);
  await expect.poll(readHosts).toContain(" blog.my.phone.local ");
  expect(await readHosts()).not.toContain(" blog.phone.local ");
  const { [network.id]: record } = (await orvel.readRecord("sites")) as Record<string, SiteJSON>;
  expect(record!.multiSiteDomains).toEqual(domains.map((domain) => `http://${domain}/`));
});

test("a network of folders moves, also from where a killed move has left it", async () => {
  const network = await addSite(orvel, "street", { multiSite: "Subdir" });
  runPhp(network, "wpmu_create_blog('street.local', '/bakery/', 'Bakery', 1);");
  await changeDomain(network, "road.local");
  expect([await readTitle("road.local"), await readTitle("road.local/bakery")]).toEqual(["street", "Bakery"]);

  // A move changes these two last.
  runPhp(network, "update_option('home', 'http://street.local');");
  run(network, "wp", "config", "set", "DOMAIN_CURRENT_SITE", "street.local");
  await send("appStateService:setState", { selectedSites: [network.id], siteStatuses: { [network.id]: "running" } });
  await send("changeSiteDomainToHost");
  await isAtRest(network);
  expect(await readFile(join(network.path, "app", "public", "wp-config.php"), "utf8")).not.toContain("street.local");
});

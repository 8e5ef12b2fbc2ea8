import { execFile } from "node:child_process";
import { randomInt } from "node:crypto";
import { once } from "node:events";
import { connect } from "node:net";
import { join } from "node:path";
import { promisify } from "node:util";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from "vitest";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { listProcesses } from "../app/main/sites/siteProcesses/strayProcesses/listProcesses.ts";
import { addSite, findSite } from "./support/addSite.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { findOrdinaryUser } from "./support/findOrdinaryUser.ts";
import { openAt } from "./support/openAt.ts";
import { reachDatabase } from "./support/reachDatabase.ts";
import { Orvel } from "./support/startOrvel.ts";

const client = join(import.meta.dirname, "..", "app", "cli", "orvelwp.js");
/** Missing where the system doesn't let root become an ordinary user (user namespaces). */
const launcher = findOrdinaryUser();

let orvel: Orvel;

async function start(prompts: "refused" | "unanswered"): Promise<void> {
  // Like the web's own ports, these are for administrators.
  const port = randomInt(600, 1000);
  orvel = await Orvel.start({ launcher, environment: { ORVEL_ROUTER_PORTS: `${port},${port + 1}` } });
  await orvel.setPrompts(prompts);
}
const end = () => orvel[Symbol.asyncDispose]();

async function orvelwp(...args: string[]): Promise<string> {
  const env = { ...process.env, NODE_ENV: "test", HOME: orvel.home, XDG_CONFIG_HOME: orvel.home };
  return (await promisify(execFile)(process.execPath, [client, ...args], { env })).stdout;
}

/** Of those that wait for an answer. */
const countPrompts = async () =>
  (await listProcesses()).filter(({ commandLine }) => commandLine.includes(join(orvel.home, "bin"))).length;

describe.runIf(launcher)("while nobody answers the prompts", () => {
  beforeEach(() => start("unanswered"));
  afterEach(end);

  test("a new site runs, opens at its own port and can be stopped", { timeout: 120_000 }, async () => {
    const { id, httpPort, status } = await addSite(orvel, "shop");
    expect(status).toBe("running");
    await expect.poll(countPrompts).toBe(1);

    const browser = await launchBrowser();
    const page = await browser.newPage();
    await page.goto(`http://localhost:${httpPort}`);
    await page.getByRole("link", { name: "Sample Page" }).first().click();
    await page.getByRole("heading", { name: "Sample Page" }).waitFor();
    expect(page.url()).toBe(`http://localhost:${httpPort}/sample-page/`);
    await browser.close();

    await askOrvel(orvel, "mutation ($id: ID!) { stopSite(id: $id) { id } }", { id });
    expect((await findSite(orvel, "shop")).status).toBe("halted");

    expect(await countPrompts()).toBeGreaterThan(0);
    orvel.process.kill("SIGTERM");
    await orvel.ended();
    await expect.poll(countPrompts).toBe(0);
  });

  test("a prompt says what it is for, and closes when sites do without domains", { timeout: 120_000 }, async () => {
    const listNews = async () =>
      (await orvel.acts())
        .map(({ act, args }) => (act === "notification" ? (args[0] as { title: string }).title : act))
        .filter((title) => title !== "shop Added");
    await addSite(orvel, "shop", { skipWPInstall: true });
    await expect.poll(countPrompts).toBe(1);
    // Either of the two may come first.
    const prompts = ["Host Redirection", "Site Domains"];
    const [first, ...others] = await listNews();
    expect([prompts.includes(first!), others]).toEqual([true, []]);
    const browser = await launchBrowser();
    const page = await browser.newPage();
    await page.goto(await orvel.nextWindow());
    const setMode = (mode: string) =>
      page.evaluate((wanted) => window.desktopShell.send("setRoutingMode", wanted), mode);
    await setMode("localhost");
    await expect.poll(countPrompts).toBe(0);

    await orvel.setPrompts("refused");
    await setMode("standard");
    // Nobody was told that the first one had failed.
    await expect.poll(async () => (await listNews()).slice(1).toSorted()).toEqual([...prompts, "errorBox"]);
    await browser.close();
  });
});

describe.runIf(launcher)("whoever has refused the prompts", () => {
  beforeAll(async () => {
    await start("refused");
    await addSite(orvel, "shop");
  });
  afterAll(end);

  test("nobody is asked twice, and commands tell where the sites answer", { timeout: 120_000 }, async () => {
    await addSite(orvel, "blog", { skipWPInstall: true });
    await expect.poll(() => orvel.prompts()).toContainEqual(expect.stringContaining(join(orvel.home, "hosts")));
    await orvelwp("stop", "--all");

    const { httpPort } = await findSite(orvel, "shop");
    expect(await orvelwp("start", "shop")).toContain(
      `Site "shop" has started.\nIts domain does not lead to it yet. It answers at http://localhost:${httpPort}\n`,
    );
    expect(await orvelwp("start", "--all")).toMatch(/Started site: blog \(http:\/\/localhost:\d+\)\n/);
    expect((await fetch(`http://localhost:${httpPort}`)).status).toBe(200);

    const prompts = (await orvel.prompts()).map((prompt) => prompt.replace(/orvel-install-\w+/, ""));
    expect(prompts).toEqual([...new Set(prompts)]);
    const errors = (await orvel.acts()).filter(({ act }) => act === "errorBox");
    expect(errors.map(({ args }) => args[0])).toEqual(["Uh-oh! Could not update hosts file"]);
  });

  test("at its own port a site has links that work, and sends mails", { timeout: 120_000 }, async () => {
    const { httpPort } = await findSite(orvel, "shop");
    const main = `http://localhost:${httpPort}`;
    const { text } = await openAt(httpPort, `${main}/sample-page/`);
    expect(text).toContain(`<a href="${main}/wp-admin/">`);
    expect(text).not.toContain("shop.local");
    const { headers } = await openAt(httpPort, `${main}/wp-login.php?action=lostpassword`, { user_login: "ann" });
    expect(headers.location).toContain("checkemail=confirm");
  });

  test("what is written at a site's own port is stored with its address", { timeout: 120_000 }, async () => {
    const { httpPort, id } = await findSite(orvel, "shop");
    const records = (await orvel.readRecord("sites")) as Record<string, SiteJSON>;
    const { query } = await reachDatabase(orvel, records[id]!);
    for (const scheme of ["http", "https"]) {
      await query(`UPDATE wp_options SET option_value = '${scheme}://shop.local' WHERE option_name = 'siteurl'`);
      // Otherwise WordPress takes the second comment for a flood.
      await query("UPDATE wp_comments SET comment_date_gmt = '2020-01-01'");
      const comment = `Look at http://localhost:${httpPort}/${scheme}`;
      const form = { comment, author: "Bo", email: "bo@example.test", comment_post_ID: "1" };
      await openAt(httpPort, `http://localhost:${httpPort}/wp-comments-post.php`, form);
      expect(await query("SELECT comment_content FROM wp_comments ORDER BY comment_ID DESC LIMIT 1")).toBe(
        `Look at ${scheme}://shop.local/${scheme}`,
      );
    }
  });

  // Only root can become yet another user.
  test.runIf(process.getuid?.() === 0)("other people see a site, but can't sign in", { timeout: 120_000 }, async () => {
    const { httpPort } = await findSite(orvel, "shop");
    const visit = async (path: string, cookie = "") => {
      const request = ["curl", "-so", "/dev/null", "-w", "%{http_code}", "-b", cookie];
      const words = ["--reuid=54321", "--clear-groups", ...request, `http://localhost:${httpPort}${path}`];
      return (await promisify(execFile)("setpriv", words)).stdout;
    };
    expect([await visit("/"), await visit("/", "theme=dark")]).toEqual(["200", "200"]);
    for (const path of ["/wp-login.php", "/wp-admin/", "/xmlrpc.php"]) expect(await visit(path)).toBe("403");
    // Of the administrator, whose browser sends it to every port of the domain.
    expect(await visit("/", "wordpress_logged_in_0=ann")).toBe("403");
  });

  test("who has a port of the user's, but for another address of this machine, can't sign in", async () => {
    const { httpPort } = await findSite(orvel, "shop");
    const own = connect(httpPort, "127.0.0.1");
    await once(own, "connect");
    const signIn = async (address: string) => {
      const visitor = { "orvel-visitor": `127.0.0.1 ${own.localPort} ${address} ${httpPort}` };
      return (await openAt(httpPort, `http://localhost:${httpPort}/wp-login.php`, undefined, visitor)).status;
    };
    expect([await signIn("127.0.0.1"), await signIn("192.0.2.7")]).toEqual([200, 403]);
    own.destroy();
  });

  test("a network and its sites open at its own port too", { timeout: 120_000 }, async () => {
    const { httpPort, id, path } = await addSite(orvel, "shops", { multiSite: "Subdomain" });
    const script = `. ./.envrc && cd public && wp eval "wpmu_create_blog('rolls.shops.local', '/', 'Rolls', 1);"`;
    await promisify(execFile)("sh", ["-c", script], { cwd: join(path, "app") });
    const { query } = await reachDatabase(orvel, ((await orvel.readRecord("sites")) as Record<string, SiteJSON>)[id]!);

    const [main, rolls] = [`http://localhost:${httpPort}`, `http://rolls.localhost:${httpPort}`];
    expect((await openAt(httpPort, `${main}/sample-page/`)).text).toContain(`href="${main}/wp-json/`);
    expect((await openAt(httpPort, `${rolls}/`)).text).toContain("<title>Rolls");
    const { headers } = await openAt(httpPort, `${main}/wp-login.php`, { log: "ann", pwd: "bread" });
    expect(headers.location).toBe(`${main}/wp-admin/`);
    // With a domain, browsers would not keep them here.
    expect(String(headers["set-cookie"])).not.toContain("domain=");

    const form = { comment: `Look at ${rolls}/rye`, author: "Bo", email: "bo@example.test", comment_post_ID: "1" };
    await openAt(httpPort, `${main}/wp-comments-post.php`, form);
    const comment = "SELECT comment_content FROM wp_comments ORDER BY comment_ID DESC LIMIT 1";
    expect(await query(comment)).toBe("Look at http://rolls.shops.local/rye");
    await query("UPDATE wp_comments SET comment_approved = 1");
    const { headers: post } = await openAt(httpPort, `${main}/?p=1`);
    expect((await openAt(httpPort, String(post.location))).text).toContain(`Look at <a href="${rolls}/rye"`);
  });
});

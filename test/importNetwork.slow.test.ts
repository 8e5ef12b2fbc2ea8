import { execFileSync } from "node:child_process";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { addSite } from "./support/addSite.ts";
import { launchBrowser } from "./support/browser.ts";
import { importSite } from "./support/importSite.ts";
import { openAt } from "./support/openAt.ts";
import { runInShell } from "./support/runInShell.ts";
import { Orvel } from "./support/startOrvel.ts";

let browser: Browser;
let orvel: Orvel;
let mainWindow: Page;
let place: string;
let configuration: string;
let dump: string;
let count = 0;

vi.setConfig({ testTimeout: 120_000 });

beforeAll(async () => {
  [orvel, browser] = await Promise.all([Orvel.start(), launchBrowser()]);
  mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  await orvel.answerDialogs([{ act: "errorBox", answer: null }]);
  const network = await addSite(orvel, "network", { multiSite: "Subdir" });
  runInShell(network, "wp eval", "wpmu_create_blog('network.local', '/rolls/', 'Rolls', 1);");
  place = join(network.path, "app");
  configuration = await readFile(join(place, "public/wp-config.php"), "utf8");
  dump = runInShell(network, "mysqldump", "local");
}, 120_000);
afterAll(async () => {
  await browser.close();
  await orvel[Symbol.asyncDispose]();
});

/** `oldRolls` is where the second site of the network was. `changes` make the rest of its database fit. */
test.each([
  ["as it was", "public", "network.local/rolls", {}, "", "/rolls"],
  ["without its configuration", "public/wp-content", "network.local/rolls", {}, "", "/rolls"],
  [
    "that was in a folder",
    "public",
    "network.local/all/rolls",
    { PATH_CURRENT_SITE: "'/all/'" },
    `UPDATE wp_options SET option_value = 'http://network.local/all' WHERE option_name IN ('home', 'siteurl');
    UPDATE wp_site SET path = '/all/'; UPDATE wp_blogs SET path = CONCAT('/all', path);`,
    "/rolls",
  ],
  [
    "with subdomains beside www",
    "public",
    "rolls.network.local",
    { SUBDOMAIN_INSTALL: "true", DOMAIN_CURRENT_SITE: "'www.network.local'" },
    `UPDATE wp_options SET option_value = 'http://www.network.local' WHERE option_name IN ('home', 'siteurl');
    UPDATE wp_site SET domain = 'www.network.local'; UPDATE wp_blogs SET domain = 'www.network.local';
    UPDATE wp_blogs SET domain = 'rolls.network.local', path = '/' WHERE blog_id = 2;`,
    "rolls.",
  ],
  [
    "with a domain for each site",
    "public",
    "www.rolls.example",
    {},
    "UPDATE wp_blogs SET domain = 'www.rolls.example', path = '/' WHERE blog_id = 2;",
    "rolls-example.",
  ],
])("a network comes along with all its sites: %s", async (_case, folder, oldRolls, constants, changes, rolls) => {
  const name = `network${++count}`;
  const ownConfiguration = Object.entries(constants).reduce(
    (code, [constant, value]) => code.replace(new RegExp(`(?<='${constant}', ).*(?= \\))`), value),
    configuration,
  );
  await writeFile(join(place, "public/wp-config.php"), ownConfiguration);
  // Page builders keep addresses as JSON.
  const post = JSON.stringify(`http://${oldRolls}/menu`).replaceAll("/", "\\\\/");
  await writeFile(
    join(place, "network.sql"),
    `${dump.replaceAll("http://network.local/rolls", `http://${oldRolls}`)}
    ${changes}
    UPDATE wp_2_posts SET post_content = '${post}' WHERE ID = 1;`,
  );
  const archive = join(orvel.home, `${name}.tgz`);
  execFileSync("tar", ["-I", "gzip -1", "-cf", archive, folder, "network.sql"], { cwd: place });
  const site = await importSite(orvel, mainWindow, archive, name);
  const address = rolls.startsWith("/") ? `http://${name}.local${rolls}` : `http://${rolls}${name}.local`;
  expect((await openAt(site.httpPort, `${address}/`)).text).toContain("<title>Rolls");
  expect((await openAt(site.httpPort, `${address}/wp-includes/css/buttons.css`)).status).toBe(200);
  const { text } = await openAt(site.httpPort, `${address}/?rest_route=/wp/v2/posts/1`);
  expect(text).toContain("hello-world");
  expect(text).not.toMatch(/network\.local|rolls\.example/);
  expect((await openAt(site.httpPort, `http://${name}.local/`)).text).toContain("<title>network");
  const readHosts = () => readFile(join(orvel.home, "hosts"), "utf8");
  await expect.poll(readHosts).toContain(` ${new URL(address).host}`);
});

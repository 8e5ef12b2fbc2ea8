import { existsSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { LiveLinkSettings } from "../app/shared/types/LiveLink.ts";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { startStandIns } from "./standIns/startStandIns.ts";
import { addSite, findSite } from "./support/addSite.ts";
import { answerConsent } from "./support/answerConsent.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { launchBrowser } from "./support/browser.ts";
import { createSite } from "./support/createSite.ts";
import { startSignedIn, switchLiveLink, visitLink } from "./support/liveLinks.ts";
import { openAt } from "./support/openAt.ts";
import { Orvel } from "./support/startOrvel.ts";

/** Lets the site keep a page, as plug-ins do that make sites faster. Returns a function that reads it. */
async function addPageCache(folder: string, page: string): Promise<() => Promise<string>> {
  const isAsked = `'${page}' === ( $_SERVER['REQUEST_URI'] ?? '' )`;
  const keep = `define( 'WP_CACHE', true );
  if ( ${isAsked} ) ob_start( function ( $page ) {
    if ( ! defined( 'DONOTCACHEPAGE' ) ) file_put_contents( __DIR__ . '/wp-content/page.html', $page );
    return $page;
  } );`;
  const settings = join(folder, "wp-config.php");
  const text = await readFile(settings, "utf8");
  await writeFile(settings, text.replace("<?php", `<?php ${keep}`));
  // This one answers before WordPress does.
  const answer = `<?php $kept = __DIR__ . '/page.html'; if ( ${isAsked} && is_file( $kept ) ) exit( file_get_contents( $kept ) );`;
  await writeFile(join(folder, "wp-content/advanced-cache.php"), answer);
  return () => readFile(join(folder, "wp-content/page.html"), "utf8").catch(() => "");
}

test("a site works under its public address, and keeps nothing of it", { timeout: 120_000 }, async () => {
  await using outside = await startStandIns("hub");
  const { hub, environment } = outside;
  const killed = await startSignedIn(outside);
  const { id, path } = await addSite(killed, "shop");
  const helper = join(path, "app/public/wp-content/mu-plugins/orvel-by-tarnwell-live-link-helper.php");
  const readCache = await addPageCache(join(path, "app/public"), "/jam/");

  const settings = await switchLiveLink(killed, id, "startLiveLink");
  const visit = (place: string, more?: Parameters<typeof visitLink>[3]) =>
    visitLink(settings, hub.clusterUrl, place, more);
  const address = `https://${settings.subdomain}.${hub.clusterUrl}`;

  const page = await visit("/hello-world/");
  expect(page.text).toContain(`<link rel="canonical" href="${address}/hello-world/"`);
  // What comes back as part of an address is right as it is.
  expect(page.text.replaceAll("embed?url=https%3A%2F%2Fshop.local", "")).not.toContain("shop.local");

  await writeFile(join(path, "app/public/orvel-phpinfo.php"), "<?php phpinfo();");
  const closedPages = await Promise.all(["/orvel-phpinfo.php", "/wp-admin/install.php"].map((place) => visit(place)));
  expect(closedPages.map(({ status }) => status)).toEqual([403, 403]);

  const form = { log: "ann", pwd: "bread", redirect_to: `${address}/wp-admin/post-new.php`, testcookie: "1" };
  const signIn = await visit("/wp-login.php", { content: form, headers: { cookie: "wordpress_test_cookie=1" } });
  expect([signIn.status, signIn.headers.location]).toEqual([302, `${address}/wp-admin/post-new.php`]);
  const cookie = signIn.headers["set-cookie"]!.map((line) => line.split(";")[0]).join("; ");
  const editor = await visit("/wp-admin/post-new.php", { headers: { cookie } });
  const [, nonce = ""] = /createNonceMiddleware\( "(\w+)" \)/.exec(editor.text) ?? [];
  const post = JSON.stringify({ title: "Jam", status: "publish", content: `<img src="${address}/jam.jpg">` });
  const saved = await visit("/wp-json/wp/v2/posts", { content: post, headers: { cookie, "x-wp-nonce": nonce } });
  expect(saved.status).toBe(201);
  expect(JSON.parse(saved.text)).toMatchObject({ content: { raw: `<img src="${address}/jam.jpg">` } });

  const installer = `<?php add_action( 'load-update.php', function () {
    header( 'Content-Type: text/html' );
    // WordPress does so to show at once how an installation goes on.
    wp_ob_end_flush_all();
    exit( home_url( '/jam/' ) );
  }, 20 );`;
  await writeFile(join(path, "app/public/wp-content/mu-plugins/slow-installer.php"), installer);
  expect((await visit("/wp-admin/update.php", { headers: { cookie } })).text).toBe(`${address}/jam/`);

  killed.process.kill("SIGKILL");
  await killed.ended();
  expect((await visit("/")).status).toBe(404);
  expect(existsSync(helper)).toBe(true);

  await using next = await Orvel.start({ home: killed.home, environment });
  await askOrvel(next, "mutation ($id: ID!) { startSite(id: $id) { id } }", { id });
  expect(existsSync(helper)).toBe(false);
  expect(await switchLiveLink(next, id, "startLiveLink")).toEqual(settings);
  expect((await visit("/jam/")).text).toContain(`${address}/jam.jpg`);
  expect(await readCache()).toBe("");
  const { httpPort } = await findSite(next, "shop");
  expect((await openAt(httpPort, "http://shop.local/jam/")).text).toContain("http://shop.local/jam.jpg");
  expect(await readCache()).toContain("http://shop.local/jam.jpg");
  expect((await visit("/jam/")).text).toContain(`${address}/jam.jpg`);
  await switchLiveLink(next, id, "stopLiveLink");
  expect((await visit("/jam/")).status).toBe(404);
  expect(existsSync(helper)).toBe(false);
});

test("people open a link for a stopped site, and change what visitors need", async () => {
  await using outside = await startStandIns("hub");
  await using orvel = await startSignedIn(outside);
  const address = await orvel.nextWindow();
  await answerConsent(orvel);
  await orvel.answerDialogs([{ act: "openExternal", answer: null }]);
  await createSite(orvel, "shop", { "index.php": "Fresh bread" });
  await using browser = await launchBrowser();
  const page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  await page.goto(address);
  await page.evaluate(() => {
    window.desktopShell.emit("selectSite", "shop", true, true);
    window.desktopShell.send("orvelHubAPI:getMe");
  });
  const visit = async (changes?: Partial<LiveLinkSettings>) => {
    const { shop } = (await orvel.readRecord("sites")) as Record<string, SiteJSON>;
    return await visitLink({ ...shop!.liveLinkSettings!, ...changes }, outside.hub.clusterUrl, "/");
  };
  const button = (name: string) => page.getByRole("button", { name, exact: true });

  await button("Enable").click();
  await button("Live Link").click();
  expect((await visit()).text).toBe("Fresh bread");
  await page.getByRole("dialog").getByRole("link").click();
  const opened = async () => (await orvel.acts()).find(({ act }) => act === "openExternal")?.args[0];
  await expect.poll(opened).toMatch(/^https:\/\/quiet-oven-\d+\.localhost/);

  await button("Edit details").click();
  const field = page.getByRole("textbox", { name: "Username" });
  expect(await field.isDisabled()).toBe(true);
  await page.getByRole("switch", { name: "Live Links" }).click();
  await field.fill("spring_");
  expect(await button("Save changes").isDisabled()).toBe(true);
  await field.fill("spring");
  await button("Save changes").click();
  await page.getByText("Live Links details updated.").waitFor();
  const { status } = await visit();
  expect(status).toBe(404);
  await page.getByRole("switch", { name: "Live Links" }).click();
  await button("Live Link").waitFor();
  expect((await visit({ basicAuthUsername: "spring" })).text).toBe("Fresh bread");
  expect((await visit({ basicAuthUsername: "guest" })).status).toBe(401);

  // Otherwise, the link would be back with the network.
  await page.evaluate(() => window.dispatchEvent(new Event("offline")));
  await page.getByRole("switch", { name: "Live Links" }).click();
  await expect.poll(async () => (await visit()).status).toBe(404);
});

/*
 * Compares a copy of a site made by the application with the same copy made by separate programs:
 * dump, `cp`, import and `search-replace`. One full site is the source for both. The application
 * makes a new site in each of its turns, while the manual way reuses the place of one earlier
 * copy, which is emptied before each turn. Both times run until the copied site has been opened;
 * stopping and cleaning up stay outside of them.
 */
import type { ChildProcess } from "node:child_process";
import { randomBytes } from "node:crypto";
import { closeSync, openSync } from "node:fs";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { type AddedSite, addSite } from "../test/support/addSite.ts";
import { askOrvel } from "../test/support/askOrvel.ts";
import { launchBrowser } from "../test/support/browser.ts";
import { cloneSite as cloneInApplication } from "../test/support/cloneSite.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { endServers, openSite, run, runClient, runWpCli, startServers } from "./byHand.ts";
import { compareByTurns, timed, type Measurement } from "./Measurement.ts";

/** About 50 MB. */
const content = `
  INSERT INTO wp_posts (post_author, post_content, post_title, post_excerpt, post_status, to_ping, pinged, post_content_filtered)
    SELECT 1, REPEAT(CONCAT('<p>It''s the ', seq, 'th <a href="http://shop.local/">post</a>.</p>\\n'), 60), seq, '', 'publish', '', '', ''
    FROM seq_1_to_10000;
  INSERT INTO wp_postmeta (post_id, meta_key, meta_value)
    SELECT seq DIV 10, '_wp_attachment_metadata', REPEAT(seq, 10) FROM seq_1_to_100000;`;

/** A running site with 100 MB of uploads. */
async function addFullSite(orvel: Orvel): Promise<AddedSite> {
  const shop = await addSite(orvel, "shop");
  const uploads = join(shop.path, "app", "public", "wp-content", "uploads");
  await mkdir(uploads, { recursive: true });
  // 400 files of 250,000 bytes make 100 MB. Random bytes can't be compressed, much like real
  // pictures.
  for (let count = 0; count < 400; count++) await writeFile(join(uploads, `${count}.jpg`), randomBytes(250_000));
  runClient(orvel, shop, "mysql", ["local", "-e", content]);
  return shop;
}

/** Copies the site in place of a copy that has ended, with the steps one would take in a terminal. */
async function cloneByHand(orvel: Orvel, shop: AddedSite, place: AddedSite): Promise<ChildProcess[]> {
  const dump = join(orvel.home, "by-hand.sql");
  const output = openSync(dump, "w");
  // The descriptor becomes the standard output of the dump program. It can be closed on the next
  // line only because `runClient` is not awaited and has to be done when it returns.
  runClient(orvel, shop, "mysqldump", ["--single-transaction", "local"], ["ignore", output]);
  closeSync(output);
  await run("cp", ["-R", shop.path, place.path]);
  // The import needs a running database server, and the server has to start on the copied files,
  // so this comes after `cp` and before the client.
  const servers = await startServers(orvel, place);
  const input = openSync(dump, "r");
  runClient(orvel, place, "mysql", ["local"], [input]);
  closeSync(input);
  // The imported rows still contain the address of the source. This comes last, because it
  // rewrites what the import has just written.
  await runWpCli(
    orvel,
    place,
    "search-replace",
    "--all-tables-with-prefix",
    "http://shop.local",
    `http://${place.name}.local`,
  );
  return servers;
}

export const cloneSite: Measurement = {
  name: "A copy of a site with 100 MB of uploads and 50 MB of data, against the same steps by hand",
  unit: "ms",
  limit: 1.15,
  async measure() {
    await using orvel = await Orvel.start({ environment: { ORVELWP_LOG_LEVEL: "warn" } });
    await using browser = await launchBrowser();
    const mainWindow = await browser.newPage();
    await mainWindow.goto(await orvel.nextWindow());
    const shop = await addFullSite(orvel);
    const clone = (name: string) => cloneInApplication(orvel, mainWindow, shop, name);
    const stop = ({ id }: AddedSite) => askOrvel(orvel, "mutation ($id: ID!) { stopSite(id: $id) { id } }", { id });
    // The application creates this copy once, so that the manual way finds a site that is already
    // set up. It is stopped because its files are about to be replaced.
    const place = await clone("by-hand");
    await stop(place);
    let count = 0;
    return await compareByTurns(
      3,
      async () => {
        let copy = place;
        const tookMs = await timed(async () => {
          // The names count up from `copy0`, so no copy meets the site of an earlier turn.
          copy = await clone(`copy${count++}`);
          await openSite(copy);
        });
        await stop(copy);
        return tookMs;
      },
      async () => {
        const databaseFolder = join(orvel.userDataPath, "run", place.id, "mysql");
        // `cp -R` would put the copy inside `place.path` if that folder still existed. The
        // database folder goes too, so that each turn starts without old data.
        for (const folder of [databaseFolder, place.path]) await rm(folder, { recursive: true });
        await mkdir(databaseFolder);
        // Declared outside of the timed function, so that the servers can be ended once the clock
        // has stopped.
        let servers: ChildProcess[] = [];
        const tookMs = await timed(async () => {
          servers = await cloneByHand(orvel, shop, place);
          await openSite(place);
        });
        await endServers(servers);
        return tookMs;
      },
    );
  },
};

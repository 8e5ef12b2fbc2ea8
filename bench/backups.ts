/*
 * Compares the application's backup and restore of a site with the same work done by database
 * clients and restic. `startWithBackup` starts the storage, the application, a site and a browser
 * page that sends the requests, and makes a first backup so that a repository exists. Both
 * measurements then fill the site with files and rows and let `compareByTurns` alternate the two
 * ways. The work by hand uses the application's own repository and password.
 */
import { randomBytes } from "node:crypto";
import { closeSync, openSync } from "node:fs";
import { cp, mkdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { DEFAULT_RESTIC_PASSWORD } from "../app/shared/constants/backup.ts";
import { dumpPath } from "../app/main/features/backups/backupContent.ts";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { type AddedSite, addSite } from "../test/support/addSite.ts";
import { launchBrowser } from "../test/support/browser.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { askLikeWindow, connectStorage, startStorage } from "../test/support/storage.ts";
import { run, runClient } from "./byHand.ts";
import { compareByTurns, timed, type Measurement } from "./Measurement.ts";

/** About 100 MB. */
const content = `
  INSERT INTO wp_posts (post_author, post_content, post_title, post_excerpt, post_status, to_ping, pinged, post_content_filtered)
    SELECT 1, REPEAT(CONCAT('<p>It''s the ', seq, 'th post.</p>\\n'), 100), seq, '', 'publish', '', '', ''
    FROM seq_1_to_25000;
  INSERT INTO wp_postmeta (post_id, meta_key, meta_value)
    SELECT seq DIV 10, '_wp_attachment_metadata', REPEAT(seq, 10) FROM seq_1_to_250000;`;

/** 1 GB. */
async function addUploads({ path }: AddedSite): Promise<void> {
  const uploads = join(path, "app", "public", "wp-content", "uploads");
  await mkdir(uploads, { recursive: true });
  // 4000 files of 250,000 bytes make 1 GB. Random bytes hardly compress and don't repeat, so
  // restic can't save work on them.
  for (let count = 0; count < 4000; count++) await writeFile(join(uploads, `${count}.jpg`), randomBytes(250_000));
}

async function startWithBackup() {
  const storage = await startStorage();
  const orvel = await Orvel.start({ environment: { ...storage.environment, ORVELWP_LOG_LEVEL: "warn" } });
  const browser = await launchBrowser();
  const page = await browser.newPage();
  await page.goto(await orvel.nextWindow());
  const request = { provider: "dropbox", accountId: await connectStorage(orvel, page) } as const;
  const shop = await addSite(orvel, "shop");
  await askLikeWindow(page, "backup:createBackup", { site: shop, ...request });
  // The first backup has to come before this, because the repository id is taken from the site's
  // stored record.
  const { [shop.id]: record } = (await orvel.readRecord("sites")) as Record<string, SiteJSON>;
  const repository = record!.remoteBackups!.resticRepoId!;
  const passwordFile = join(orvel.home, "password");
  await writeFile(passwordFile, DEFAULT_RESTIC_PASSWORD);
  const options = ["--quiet", "--repo", `rclone:dropbox:${repository}`, "--password-file", passwordFile];
  return {
    orvel,
    shop,
    storage: storage.folder,
    createBackup: () => askLikeWindow(page, "backup:createBackup", { site: shop, ...request }),
    restoreBackup: async () => {
      // The list is fetched before the clock starts, so only the restore counts. The first backup
      // listed is the one restored.
      const [backup] = await askLikeWindow(page, "backup:listBackups", { site: shop, ...request });
      return await timed(() => askLikeWindow(page, "backup:restoreBackup", { site: shop, ...backup! }));
    },
    restic: (...args: string[]) => run("restic", [...args, ...options], { ...process.env, ...storage.environment }),
    // Ends the users of the storage before the storage itself.
    async [Symbol.asyncDispose]() {
      await browser.close();
      await orvel[Symbol.asyncDispose]();
      await storage[Symbol.asyncDispose]();
    },
  };
}

/**
 * Writes the dump into the site's folder, so that `restic backup` picks it up with the files.
 * `runClient` waits for the program, so the file can be closed right after.
 */
function dump(orvel: Orvel, shop: AddedSite): void {
  const output = openSync(join(shop.path, dumpPath), "w");
  runClient(orvel, shop, "mysqldump", ["--single-transaction", "local"], ["ignore", output]);
  closeSync(output);
}

const create: Measurement = {
  name: "A backup of a site with 1 GB of files and 100 MB of data, against the bare dump and restic",
  unit: "ms",
  limit: 1.15,
  async measure() {
    await using full = await startWithBackup();
    const { orvel, shop, storage, createBackup, restic } = full;
    const empty = `${storage}-empty`;
    // Copied before the uploads and rows exist, so it holds a usable repository with only the
    // first small backup.
    await cp(storage, empty, { recursive: true });
    await addUploads(shop);
    runClient(orvel, shop, "mysql", ["local", "-e", content]);
    /** Each time, all has to be stored anew. */
    const measure = async (task: () => unknown) => {
      // The reset stays outside the timed part. Without it, restic would find the previous turn's
      // data and store almost nothing.
      await rm(storage, { recursive: true });
      await cp(empty, storage, { recursive: true });
      return await timed(task);
    };
    try {
      // With the turn that doesn't count, each side runs four times, and the result is the middle
      // of three times.
      return await compareByTurns(
        3,
        () => measure(createBackup),
        () =>
          measure(async () => {
            dump(orvel, shop);
            await restic("backup", shop.path);
          }),
      );
    } finally {
      await rm(empty, { recursive: true });
    }
  },
};

const restore: Measurement = {
  name: "The restore of a site with 1 GB of files and 100 MB of data, against the bare dump, restic and import",
  unit: "ms",
  limit: 1.25,
  async measure() {
    await using full = await startWithBackup();
    const { orvel, shop, createBackup, restoreBackup, restic } = full;
    await addUploads(shop);
    runClient(orvel, shop, "mysql", ["local", "-e", content]);
    await createBackup();
    const target = join(orvel.home, "by-hand");
    return await compareByTurns(3, restoreBackup, async () => {
      // The first turn finds no folder, which `force` tolerates. Later turns clear the previous
      // files before the clock starts.
      await rm(target, { recursive: true, force: true });
      return await timed(async () => {
        await restic("restore", "latest", "--target", target);
        dump(orvel, shop);
        const input = openSync(join(target, dumpPath), "r");
        runClient(orvel, shop, "mysql", ["local"], [input]);
        closeSync(input);
      });
    });
  },
};

export const backups = [create, restore];

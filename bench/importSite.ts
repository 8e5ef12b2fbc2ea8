/*
 * Measures the import of a large zip archive in three ways: its duration against `unzip`, bare
 * servers and the bare client, the memory it adds to the main process, and the longest wait for an
 * answer meanwhile. `prepare` builds the archive from a real site, stops that site and returns
 * functions that import the archive and delete a site again. Each measurement prepares its own
 * application, which is closed when `prepared` is disposed of. An import leaves a site and a
 * folder behind, so repeated ones are removed between the runs, outside of the measured time.
 */
import { type ChildProcess, spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { closeSync, openSync } from "node:fs";
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { addSite } from "../test/support/addSite.ts";
import { askOrvel } from "../test/support/askOrvel.ts";
import { launchBrowser } from "../test/support/browser.ts";
import { importSite as importInApplication } from "../test/support/importSite.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { endServers, run, startServers } from "./byHand.ts";
import { compareByTurns, median, timed, type Measurement } from "./Measurement.ts";
import { findPrograms } from "./sites.ts";

/** About 100 MB. */
const fillDatabase = `
  INSERT INTO wp_posts (post_author, post_content, post_title, post_excerpt, post_status, to_ping, pinged, post_content_filtered)
    SELECT 1, REPEAT(CONCAT('<p>It''s the ', seq, 'th post.</p>\\n'), 100), seq, '', 'publish', '', '', ''
    FROM seq_1_to_25000;`;

/** A running application, and an archive of 1 GB in 20,000 files, half of them pictures. */
async function prepare() {
  const orvel = await Orvel.start({ environment: { ORVELWP_LOG_LEVEL: "warn" } });
  const browser = await launchBrowser();
  const mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  const shop = await addSite(orvel, "shop");
  const webRoot = join(shop.path, "app", "public");
  const code = await readFile(join(webRoot, "wp-includes", "functions.php"));
  // 160 folders with 50 pairs make 16,000 files: 8000 pictures with 560 MB and 8000 texts with up
  // to 280 MB. The files of WordPress itself come on top.
  for (let folder = 0; folder < 160; folder++) {
    const uploads = join(webRoot, "wp-content", "uploads", String(folder));
    await mkdir(uploads, { recursive: true });
    for (let file = 0; file < 50; file++) {
      await writeFile(join(uploads, `${file}.jpg`), randomBytes(70_000));
      // Each text is a window of 35,000 bytes that moves on by 1000, so the texts in a folder
      // differ but compress like code. File 49 starts at byte 49,000; `subarray` stops at the end
      // of the source if that comes first.
      await writeFile(join(uploads, `${file}.txt`), code.subarray(file * 1000, file * 1000 + 35_000));
    }
  }
  // The client looks for its `my.cnf` in this folder, which leads it to the server of this site.
  const env = { MYSQL_HOME: join(orvel.userDataPath, "run", shop.id, "conf", "mariadb") };
  const programs = findPrograms(orvel, "mariadb");
  // `files` holds the standard input and output, and what is left out is ignored. A program that
  // can't be started has the status null, which also throws.
  const runClient = (program: string, args: string[], files: (number | "ignore")[] = []) => {
    const stdio = [files[0] ?? "ignore", files[1] ?? "ignore", "inherit"] as const;
    if (spawnSync(join(programs, program), args, { env, stdio: [...stdio] }).status !== 0) throw new Error(program);
  };
  runClient("mysql", ["local", "-e", fillDatabase]);
  // Next to `public`, so that both lie at the top of the archive.
  const dump = join(shop.path, "app", "shop.sql");
  const output = openSync(dump, "w");
  runClient("mysqldump", ["local"], ["ignore", output]);
  closeSync(output);
  const archive = join(orvel.home, "shop.zip");
  // The working directory keeps the paths in the archive relative. Level 1 compresses fastest,
  // which shortens the preparation.
  const packed = spawnSync("zip", ["-qr1", archive, "public", "shop.sql"], { cwd: join(shop.path, "app") });
  if (packed.status !== 0) throw new Error("The archive could not be made.");
  // The source is no longer needed once it is packed, and its servers would only add load to the
  // measurements.
  await askOrvel(orvel, "mutation ($id: ID!) { stopSite(id: $id) { id } }", { id: shop.id });
  let count = 0;
  const importArchive = async () => await importInApplication(orvel, mainWindow, archive, `copy${count++}`);
  const deleteSite = (id: string) => removeSite(orvel, mainWindow, id);
  const close = async () => {
    await browser.close();
    await orvel[Symbol.asyncDispose]();
  };
  return { orvel, mainWindow, shop, archive, importArchive, deleteSite, [Symbol.asyncDispose]: close };
}

/**
 * Deletes a site from the application and waits until the list no longer contains it, since `send`
 * doesn't tell when that is done. `trashFiles` is false, so callers remove the folder themselves.
 */
async function removeSite(orvel: Orvel, mainWindow: Page, id: string): Promise<void> {
  const request = { site: { id }, trashFiles: false };
  await mainWindow.evaluate((argument) => window.desktopShell.send("deleteSite", argument), request);
  const list = () => askOrvel<{ sites: { id: string }[] }>(orvel, "{ sites { id } }");
  while ((await list()).sites.some((site) => site.id === id)) await new Promise((resolve) => setTimeout(resolve, 100));
}

const speed: Measurement = {
  name: "Import of an archive of 1 GB in 20,000 files, against `unzip` and the bare servers and client",
  unit: "ms",
  limit: 1.25,
  async measure() {
    await using prepared = await prepare();
    const { orvel, archive, importArchive, deleteSite } = prepared;
    // Imported once outside of the comparison: it gives the manual way a configured site whose
    // servers can be started. It has to be stopped before its database folder is replaced.
    const place = await importArchive();
    await askOrvel(orvel, "mutation ($id: ID!) { stopSite(id: $id) { id } }", { id: place.id });
    const unpacked = join(orvel.home, "by-hand");
    return await compareByTurns(
      3,
      async () => {
        let id = "";
        let path = "";
        // The time is the result of `timed`, so the site's `id` and `path` leave through the outer
        // variables.
        const tookMs = await timed(async () => ({ id, path } = await importArchive()));
        await deleteSite(id);
        await rm(path, { recursive: true });
        return tookMs;
      },
      async () => {
        const databaseFolder = join(orvel.userDataPath, "run", place.id, "mysql");
        // The servers of the previous turn have ended by now. An empty folder makes each turn
        // import into a new database.
        await rm(databaseFolder, { recursive: true });
        await mkdir(databaseFolder);
        let servers: ChildProcess[] = [];
        const tookMs = await timed(async () => {
          await run("unzip", ["-q", archive, "-d", unpacked]);
          // The client needs a running server, so the import can't start before this.
          servers = await startServers(orvel, place);
          const input = openSync(join(unpacked, "shop.sql"), "r");
          const env = { MYSQL_HOME: join(orvel.userDataPath, "run", place.id, "conf", "mariadb") };
          spawnSync(join(findPrograms(orvel, "mariadb"), "mysql"), ["local"], {
            env,
            stdio: [input, "ignore", "inherit"],
          });
          closeSync(input);
        });
        await endServers(servers);
        // Otherwise `unzip` would find the files of this turn in the next one and ask whether to
        // replace them.
        await rm(unpacked, { recursive: true });
        return tookMs;
      },
    );
  },
};

/**
 * The memory held at this moment, not the peak, which is why the caller has to read it again and
 * again. The kernel gives kB: 102,400 become 100.
 */
const readMemory = async ({ process }: Orvel) =>
  Number(/VmRSS:\s+(\d+)/.exec(await readFile(`/proc/${process.pid}/status`, "utf8"))?.[1]) / 1024;

const memory: Measurement = {
  name: "Memory that this import takes in the main process, against the 150 MB it may",
  unit: "MB",
  limit: 1,
  async measure() {
    await using prepared = await prepare();
    const { orvel, importArchive } = prepared;
    const before = await readMemory(orvel);
    let most = before;
    let isDone = false;
    // `finally` sets the flag on success and failure alike, since the loop below depends on it
    // alone.
    const importing = importArchive().finally(() => (isDone = true));
    while (!isDone) {
      most = Math.max(most, await readMemory(orvel));
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    await importing;
    // Only the growth counts: 180 MB before and 290 MB at most give 110.
    return { ours: most - before, bare: 150 };
  },
};

/** One long wait in a whole import is what people notice, but on a busy disk each import has another one. */
const answersMeanwhile: Measurement = {
  name: "Longest wait for an answer during this import, against the 200 ms it may take",
  unit: "ms",
  limit: 1,
  async measure() {
    await using prepared = await prepare();
    const { orvel, importArchive, deleteSite } = prepared;
    const longestMs: number[] = [];
    for (let run = 0; run < 3; run++) {
      let isDone = false;
      const importing = importArchive().finally(() => (isDone = true));
      let waitMs = 0;
      // Each question is sent after the previous answer, so an application that is blocked shows
      // up as one long wait. The smallest possible query keeps its own cost out of the result.
      while (!isDone) waitMs = Math.max(waitMs, await timed(() => askOrvel(orvel, "{ _empty }")));
      const { id, path } = await importing;
      longestMs.push(waitMs);
      await deleteSite(id);
      await rm(path, { recursive: true });
    }
    // The median of the three longest waits: 120, 450 and 140 ms give 140, so one slow run alone
    // doesn't decide.
    return { ours: median(longestMs), bare: 200 };
  },
};

export const importSite = [speed, memory, answersMeanwhile];

/*
 * Measures how long the application takes to export a large site to a zip file, and how much
 * memory its worker process takes meanwhile. Both measurements build the same site through
 * `startWithFullSite`, whose result also ends the browser and the application when it is disposed
 * of. The export is requested through the window and gives no direct answer, so its end is
 * recognised by a new notification or error box. The manual way writes a dump into the site's
 * folder and then zips that folder.
 */
import { randomBytes } from "node:crypto";
import { closeSync, openSync } from "node:fs";
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "playwright-core";
import { type AddedSite, addSite } from "../test/support/addSite.ts";
import { launchBrowser } from "../test/support/browser.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { run, runClient } from "./byHand.ts";
import { compareByTurns, timed, type Measurement } from "./Measurement.ts";

const fileCount = 4000;

/** About 200 MB: a tenth of the files are pictures, the others are code. */
async function addUploads({ path }: AddedSite): Promise<void> {
  // 4000 bytes give 8000 hexadecimal digits, cut into 2000 names of four.
  const names = randomBytes(4000).toString("hex").match(/.{4}/g)!;
  for (let index = 0; index < fileCount; index++) {
    const folder = join(path, "app", "public", "wp-content", "uploads", String(index % 100));
    await mkdir(folder, { recursive: true });
    const lines = names.map((name, line) => `$${name} = find_${names[(line * index) % names.length]}(${line});\n`);
    // 400 pictures of 350,000 bytes make 140 MB. The other 3600 files get between 100 and 999
    // lines: file 1234 gets 100 + 334 = 434.
    if (index % 10 === 0) await writeFile(join(folder, `${index}.jpg`), randomBytes(350_000));
    else await writeFile(join(folder, `${index}.php`), lines.slice(0, 100 + (index % 900)).join(""));
  }
}

async function startWithFullSite() {
  const orvel = await Orvel.start({ environment: { ORVELWP_LOG_LEVEL: "warn" } });
  const browser = await launchBrowser();
  const mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  const shop = await addSite(orvel, "shop");
  await addUploads(shop);
  const archive = join(orvel.home, "ours.zip");
  return {
    orvel,
    shop,
    exportShop: () => exportInApplication(orvel, mainWindow, shop, archive),
    async [Symbol.asyncDispose]() {
      await browser.close();
      await orvel[Symbol.asyncDispose]();
    },
  };
}

async function exportInApplication(
  orvel: Orvel,
  mainWindow: Page,
  { id, name }: AddedSite,
  outputPath: string,
): Promise<void> {
  const countEnds = async () => (await orvel.acts()).filter(({ act }) => /notification|errorBox/.test(act)).length;
  // Counted before the request is sent. Counted afterwards, a fast export could already be
  // included, and the loop below would wait forever.
  const endCount = await countEnds();
  const request = { site: { id, name }, outputPath, filter: "" };
  await mainWindow.evaluate((argument) => window.desktopShell.send("exportSite", argument), request);
  while ((await countEnds()) === endCount) await delay(10);
  // An error box ends the wait as well, so the last act decides whether the export has worked.
  const { args } = (await orvel.acts()).findLast(({ act }) => /notification|errorBox/.test(act))!;
  if (!JSON.stringify(args).includes("Successfully")) throw new Error(args.join(" "));
}

function dumpByHand(orvel: Orvel, shop: AddedSite): void {
  // The dump lies inside the site's folder, so that `zip` packs it along with the files. Opening
  // it with `w` empties the one from the turn before.
  const output = openSync(join(shop.path, "app", "by-hand.sql"), "w");
  runClient(orvel, shop, "mysqldump", ["--extended-insert=FALSE", "local"], ["ignore", output]);
  closeSync(output);
}

const time: Measurement = {
  name: "An export of a site with 200 MB in 7000 files, against the bare dump and zip",
  unit: "ms",
  limit: 1.2,
  async measure() {
    await using full = await startWithFullSite();
    const { orvel, shop, exportShop } = full;
    const archive = join(orvel.home, "by-hand.zip");
    return await compareByTurns(
      3,
      () => timed(exportShop),
      async () => {
        // `zip` would update an existing archive instead of writing a new one. Removing it is not
        // part of the time.
        await rm(archive, { force: true });
        return await timed(async () => {
          dumpByHand(orvel, shop);
          await run("zip", ["-qr", archive, shop.path]);
        });
      },
    );
  },
};

const memory: Measurement = {
  name: "Memory of the process that exports a site, against the 150 MB it may take",
  unit: "MB",
  limit: 1,
  async measure() {
    await using full = await startWithFullSite();
    let isDone = false;
    const exporting = full.exportShop().finally(() => (isDone = true));
    let highestMB = 0;
    // The worker's figure is its own peak, so a reading needn't hit the right moment. `Math.max`
    // keeps it when later readings return 0 because the worker has ended.
    while (!isDone) highestMB = Math.max(highestMB, await readWorkerMemory(full.orvel));
    await exporting;
    return { ours: highestMB, bare: 150 };
  },
};

/** The most that it has taken so far. */
async function readWorkerMemory({ process: { pid } }: Orvel): Promise<number> {
  for (const id of await readdir("/proc")) {
    // A process can end between the listing and the reading, and some entries of `/proc` are no
    // processes. Both count as empty text.
    const read = (name: string) => readFile(join("/proc", id, name), "utf8").catch(() => "");
    if (!(await read("cmdline")).includes("exportSiteWorker")) continue;
    const status = await read("status");
    // The line break after the number keeps parent 12 from matching 123. The kernel gives the
    // value in kB: 153,600 become 150.
    if (status.includes(`PPid:\t${pid}\n`)) return Number(/VmHWM:\s*(\d+)/.exec(status)?.[1] ?? 0) / 1024;
  }
  return 0;
}

export const exportSite = [time, memory];

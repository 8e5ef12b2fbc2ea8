import { randomBytes } from "node:crypto";
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { startStandIns } from "../test/standIns/startStandIns.ts";
import { addSite } from "../test/support/addSite.ts";
import { launchBrowser } from "../test/support/browser.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { createSignedInHome, describeTransfer, transferSite } from "../test/support/transferSite.ts";
import { velExcludes } from "../app/main/features/connect/veltrane/fetchVELExcludes.ts";
import { run } from "./byHand.ts";
import { compareByTurns, timed, type Measurement } from "./Measurement.ts";

const installName = "harbourbakery";

/** 1 GB in 16,000 files, half of them pictures. */
async function writeUploads(folder: string, code: Buffer): Promise<void> {
  for (let index = 0; index < 160; index++) {
    const uploads = join(folder, String(index));
    await mkdir(uploads, { recursive: true });
    for (let file = 0; file < 50; file++) {
      await writeFile(join(uploads, `${file}.jpg`), randomBytes(90_000));
      await writeFile(join(uploads, `${file}.txt`), code.subarray(file * 1000, file * 1000 + 35_000));
    }
  }
}

/** Each transfer replaces a site with other files of the same names. */
const measure = (direction: "push" | "pull") => async () => {
  await using outside = await startStandIns("hosting", "identity");
  const { gateway } = outside.hosting;
  const home = await createSignedInHome(outside);
  const environment = { ...outside.environment, ORVELWP_LOG_LEVEL: "warn" };
  await using orvel = await Orvel.start({ home, environment });
  await using browser = await launchBrowser();
  const mainWindow = await browser.newPage();
  await mainWindow.goto(await orvel.nextWindow());
  const shop = await addSite(orvel, "shop");
  const local = join(shop.path, "app", "public");
  const remote = gateway.getPublicPath(installName);
  const code = await readFile(join(local, "wp-includes", "functions.php"));
  const [source, target] = direction === "push" ? [local, remote] : [remote, local];
  const uploads = join("wp-content", "uploads");
  await writeUploads(join(source, uploads), code);
  const oldUploads = join(home, "old-uploads");
  await writeUploads(oldUploads, code.subarray(1));
  const reset = async () => {
    await rm(join(target, uploads), { recursive: true, force: true });
    await run("cp", ["-R", oldUploads, join(target, uploads)]);
    await run("sync", []);
  };

  const request = describeTransfer(shop.id, installName, { includeSql: false });
  const transfer = async () => {
    const { isDone, banners } = await transferSite(mainWindow, direction, request);
    if (!isDone) throw new Error(banners.map(({ message }) => message).join("\n"));
  };
  // The first one registers the key, and lets the platform make a backup.
  await transfer();
  const log = `/sites/${installName}/_velprivate/by-hand.log`;
  const address = `orvel+rsync+${installName}@${installName}.ssh.veltrane.example:/sites/${installName}/`;
  const options = [
    "--recursive",
    "--delete",
    "--compress",
    "--links",
    "--times",
    ...velExcludes.map((pattern) => `--exclude=${pattern}`),
    `--rsync-path=: >| ${log} || true; exec /usr/bin/rsync --log-file=${log}`,
    "--verbose",
    "--out-format=Changed:%n",
    "-e",
    `ssh -F /dev/null -i ${join(orvel.userDataPath, "ssh", "vel-connect")}`,
  ];
  const ends = [`${local}/`, address];
  const runRsync = () => run("rsync", [...options, ...(direction === "push" ? ends : ends.toReversed())]);
  const timedAfterReset = (task: () => Promise<void>) => async () => {
    await reset();
    return await timed(task);
  };
  return await compareByTurns(3, timedAfterReset(transfer), timedAfterReset(runRsync));
};

export const transfers: Measurement[] = (["push", "pull"] as const).map((direction) => ({
  name: `A ${direction} of the files of a site with 1 GB, against the bare rsync with the same options`,
  unit: "ms",
  limit: 1.15,
  measure: measure(direction),
}));

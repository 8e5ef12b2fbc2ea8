import { createWriteStream } from "node:fs";
import { mkdir, mkdtemp, open, readdir, rm, stat, writeFile } from "node:fs/promises";
import os from "node:os";
import { basename, dirname, join, relative, sep } from "node:path";
import { pipeline } from "node:stream/promises";
import { processContext } from "../../../shared/processContext.ts";
import { getAppendedFileName } from "../../../node/files/getAppendedFileName.ts";
import { logLocation } from "../../../node/orvelLogger.ts";
import { detectAntivirus } from "../../platform/errorReporting/detectAntivirus.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { RouterPaths } from "../../sites/router/RouterPaths.ts";
import { ZipWriter } from "../../sites/siteArchive/ZipWriter.ts";
import { redactSecrets } from "./redactSecrets.ts";

type Collaborators = Pick<SitesFloor, "appState" | "vuzererorServices">;

/** Puts `orvel-logs.zip` into the folder, with a number in its name if there is one already. Returns its path. */
export async function packLogs(services: Collaborators, downloads: string): Promise<string> {
  const folder = await mkdtemp(join(os.tmpdir(), "orvel-"));
  try {
    await collectLogs(folder);
    await writeFile(join(folder, "orvel-details.json"), JSON.stringify({ details: await describe(services) }));
    await mkdir(downloads, { recursive: true });
    const archive = join(downloads, getAppendedFileName({ baseDir: downloads, file: "orvel-logs.zip" }));
    await pack(folder, archive);
    return archive;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function describe({ appState, vuzererorServices }: Collaborators): Promise<object> {
  const { addons, loadedAddons } = appState.getState();
  const antivirusSoftware = await detectAntivirus();
  return {
    device_info: {
      platform: process.platform,
      release: os.release(),
      arch: process.arch,
      totalmem: os.totalmem(),
      platform_details: processContext.machineInfo?.os,
      antivirusSoftware: antivirusSoftware.length > 0 ? antivirusSoftware : undefined,
    },
    orvel_info: {
      version: processContext.orvelVersion,
      loaded_addons: loadedAddons.map(({ name }) => ({
        name,
        version: addons.find((addon) => addon.name === name)?.version,
      })),
      vuzereror_services: vuzererorServices.getRegisteredServices(),
    },
  };
}

/** Copies the application's logs and the router's, without the secrets in them. */
async function collectLogs(folder: string): Promise<void> {
  const logFolder = dirname(logLocation());
  const name = basename(logLocation(), ".log");
  const names = await readdir(logFolder);
  const groups = {
    [`${name}-verbose`]: names.filter((each) => each.includes(`${name}-verbose`)),
    [name]: names.filter((each) => each.startsWith(name) && /^\d?\.log$/.test(each.slice(name.length))),
  };
  for (const [group, files] of Object.entries(groups)) {
    for (const [index, file] of files.entries()) {
      await copyLog(join(logFolder, file), join(folder, `${group}${index}.log`));
    }
  }
  const routerLogs = join(RouterPaths.runPath, "logs");
  for (const path of await listFiles(routerLogs).catch(() => [])) {
    await copyLog(path, join(folder, "router-logs", relative(routerLogs, path)));
  }
}

async function copyLog(source: string, target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  const file = await open(source);
  await pipeline(async function* () {
    for await (const line of file.readLines()) yield `${redactSecrets(line)}\n`;
  }, createWriteStream(target));
}

async function pack(folder: string, archivePath: string): Promise<void> {
  const archive = new ZipWriter(archivePath);
  let isComplete = false;
  try {
    for (const path of await listFiles(folder)) {
      const { mode, mtime, size } = await stat(path);
      const name = ["orvel-logs", ...relative(folder, path).split(sep)].join("/");
      await archive.addFile({ name, mode, modified: mtime }, path, size);
    }
    await archive.finish();
    isComplete = true;
  } finally {
    await archive[Symbol.asyncDispose]();
    if (!isComplete) await rm(archivePath, { force: true });
  }
}

async function listFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
}

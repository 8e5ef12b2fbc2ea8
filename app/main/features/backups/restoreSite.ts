import { existsSync, lstatSync, readdirSync, readlinkSync, rmSync, symlinkSync } from "node:fs";
import { readdir, readFile, rm } from "node:fs/promises";
import { isAbsolute, join, relative, resolve, sep } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { readSettings } from "../../../shared/constants/settings.ts";
import { MultiSite } from "../../../shared/constants/siteRecords.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { ExecError } from "../../../node/commands/execPromise.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { moveOnto } from "../../../node/files/putInPlace.ts";
import { removeFolder } from "../../../node/files/removeFolder.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { DumpImport } from "../../sites/importers/DumpImport.ts";
import { holds } from "../../sites/registry/siteFolders.ts";
import { addDirenv } from "../../sites/wordpress/addDirenv.ts";
import { keepIgnoredFiles } from "./ignoredFiles/keepIgnoredFiles.ts";
import { dumpPath, siteRecordName } from "./backupContent.ts";
import type { BackupTools } from "./BackupTools.ts";
import type { Repository, RestoreTarget } from "./programs/ResticClient.ts";

export type RestoreServices = Pick<
  SitesFloor,
  | "changeSiteDomain"
  | "desktopShell"
  | "importSQLFile"
  | "multiSite"
  | "runSiteSQLCmd"
  | "siteChanges"
  | "siteData"
  | "siteProcessManager"
  | "siteProgress"
  | "userData"
  | "vuzererorServices"
>;

/** What belongs to this computer, and what servers write into while the site runs. Backups don't have them. */
const stayingNames = ["conf", "logs"];

const retryAfterMs = 2000;

/** A lost connection is given a second chance. `place` is the folder into which the content moves afterwards, if any. */
export async function restoreWithRetry(
  { logger, resticClient }: Pick<BackupTools, "logger" | "resticClient">,
  repository: Repository,
  { snapshotId, targetDir, signal, place = targetDir }: RestoreTarget & { snapshotId: string; place?: string },
): Promise<void> {
  const earlierNames = await readdir(targetDir);
  for (let attempt = 1; ; attempt++) {
    try {
      await resticClient.restoreSnapshot(repository, snapshotId, { targetDir, signal });
      break;
    } catch (error) {
      const reason = describeReason(error);
      logger.warn(`Restore attempt ${attempt} failed: ${reason}`);
      // The reason may be in plain words, which no longer tell whether the connection has failed.
      const text = error instanceof ExecError ? error.stderr : reason;
      const isTransient = /context canceled|rclone|network|timeout|connection/i.test(text);
      if (attempt === 2 || !isTransient || signal?.aborted) {
        throw new Error(`Failed to restore backup: ${reason}`, { cause: error });
      }
      await delay(retryAfterMs);
      // restic can't write into read-only files that it has made before, such as those of every Git repository.
      const halfNames = (await readdir(targetDir)).filter((name) => !earlierNames.includes(name));
      for (const name of halfNames) await removeFolder(join(targetDir, name));
    }
  }
  requireContent(targetDir, place);
}

/**
 * Whoever keeps a site's folder `app` elsewhere has only a link to it in their backups. It may lead to the files of a site, and
 * to the dump of another backup. A link within the site's folder leads to the restored content afterwards.
 */
function requireContent(folder: string, place: string): void {
  const path = join(folder, "app");
  if (!lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const target = readlinkSync(path);
  if (!holds(place, resolve(place, target))) {
    throw new Error(`This backup has neither files nor a database: the site had them elsewhere, in ${target}.`);
  }
  if (!isAbsolute(target)) return;
  // Until the content is in its place, a full path leads to what the site has now.
  rmSync(path);
  symlinkSync(relative(place, target), path);
}

/** Gives a running site the files and the database that `newContent` holds. If that fails, it gets back what it had. */
export async function replaceContent(
  services: RestoreServices,
  site: Site,
  newContent: string,
  logger: Logger,
): Promise<void> {
  const { changeSiteDomain, multiSite, siteChanges, siteProgress, userData, vuzererorServices } = services;
  const record = await takeSiteRecord(newContent);
  // Before the site's ignored files join it: the dump of a later backup may be one of them.
  const hasDatabase = existsSync(join(newContent, dumpPath));
  const hasFiles = holdsFiles(newContent, relative(site.longPath, site.paths.webRoot).split(sep));
  // The site's own files may lie elsewhere by now. Then the link to them stays, and the dump is read where it is.
  const keepsLink = !hasFiles && lstatSync(site.paths.app, { throwIfNoEntry: false })?.isSymbolicLink();
  const isReplaced = (name: string) => !stayingNames.includes(name) && !(keepsLink && name === "app");
  const oldNames = (await readdir(site.longPath)).filter(
    (name) => isReplaced(name) && join(site.longPath, name) !== newContent,
  );
  await keepIgnoredFiles(site.longPath, oldNames, newContent, hasFiles);
  const newNames = (await readdir(newContent)).filter(isReplaced);
  const change = {
    title: "Uh-oh! Unable to restore backup.",
    replaces: [...new Set([...oldNames, ...newNames])].map((name) => join(site.longPath, name)),
    database: hasDatabase,
    oldFiles: "trash",
  } as const;
  await siteChanges.run(site, change, async () => {
    siteProgress.show(site.id, "Applying restored files");
    for (const name of newNames) await moveOnto(join(newContent, name), join(site.longPath, name));
    // That of the backup may lead people's shells to the database of another site.
    if (readSettings(userData, "direnv-support").enabled) await addDirenv(site, vuzererorServices, logger);
    if (!hasDatabase) return;
    siteProgress.show(site.id, "Restoring database");
    await new DumpImport(services, { site, logger }).run([join(keepsLink ? newContent : site.longPath, dumpPath)]);
    if (record) await becomeNetworkOrNot(services, site, record);
    // Its domain may be another one since the backup.
    await changeSiteDomain.changeSiteDomainToHost(site);
    if (site.multiSite === MultiSite.Subdomain) await multiSite.syncSubdomains(site);
  });
}

/** Whether anything lies in a folder of restored content. A link counts: it leads to its place only when it is in its own. */
function holdsFiles(parent: string, [name = "", ...names]: string[]): boolean {
  const path = join(parent, name);
  const item = lstatSync(path, { throwIfNoEntry: false });
  if (!item?.isDirectory()) return item !== undefined;
  return names.length > 0 ? holdsFiles(path, names) : readdirSync(path).length > 0;
}

/** It holds passwords, and nothing in the site needs it. */
async function takeSiteRecord(folder: string): Promise<Partial<SiteJSON> | undefined> {
  const path = join(folder, siteRecordName);
  const text = await readFile(path, "utf8").catch(() => undefined);
  await rm(path, { force: true });
  return text === undefined ? undefined : (JSON.parse(text) as Partial<SiteJSON>);
}

/** The site may have become a network after the backup, or have been one before. */
async function becomeNetworkOrNot(
  { siteData, siteProcessManager }: RestoreServices,
  site: Site,
  { multiSite }: Partial<SiteJSON>,
): Promise<void> {
  const restored = Object.values(MultiSite).find((value) => value === multiSite) ?? MultiSite.No;
  if (restored === (site.multiSite || MultiSite.No)) return;
  site.multiSite = restored;
  siteData.updateSite(site.id, { multiSite: restored, multiSiteDomains: [] });
  // The web server has to know, too.
  await siteProcessManager.startQuietly(site, false);
}

import { randomUUID } from "node:crypto";
import { rm } from "node:fs/promises";
import { hostname } from "node:os";
import { join } from "node:path";
import { BACKUP_DUMP_NAME } from "../../../shared/constants/backup.ts";
import { MultiSite } from "../../../shared/constants/siteRecords.ts";
import type { StorageAccount } from "../../../shared/ipc/backupMessages.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { BackupMetadata } from "../../../shared/types/BackupMetadata.ts";
import { writeSecureFile } from "../../../node/files/writeSecureFile.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import { UnfinishedWork } from "../../sites/registry/UnfinishedWork.ts";
import { tellLinkedContent } from "../../sites/siteArchive/tellLinkedContent.ts";
import { dumpPath, siteRecordName } from "./backupContent.ts";
import type { BackupTools } from "./BackupTools.ts";
import type { Opening } from "./passwords/RepositoryAccess.ts";
import { beginOperation } from "./programs/beginOperation.ts";
import { isWrongPasswordError } from "./programs/isWrongPasswordError.ts";
import type { BackupProgress, Repository } from "./programs/ResticClient.ts";
import { addFolders } from "./storage/addFolders.ts";
import { getAccountIds } from "./storage/getAccountIds.ts";
import { uploadMetadata, writeMetadataToOutbox } from "./storage/metadata.ts";

export type BackupServices = Pick<
  SitesFloor,
  "sendIPCEvent" | "siteChanges" | "siteData" | "siteDatabase" | "siteProgress" | "siteQueue" | "userData"
>;

type BackupRequest = StorageAccount & { note?: string | undefined };

/** Adds a backup to the repository of a running site, which the first one creates. */
export async function createBackup(
  services: BackupServices,
  tools: BackupTools,
  site: Site,
  { provider, accountId, note }: BackupRequest,
): Promise<void> {
  const { siteProgress, siteQueue } = services;
  const { access, rcloneClient } = tools;
  const resticRepoId = site.remoteBackups?.resticRepoId || randomUUID();
  tellLinkedContent(services, site);
  await using operation = await beginOperation();
  const { folder } = operation;
  const opening = { provider, accountId, resticRepoId, folder, loadingTitle: "Verifying backup repository..." };
  const { repository, snapshotId, storedSite } = await access.withResticPasswordRetry(opening, async (candidate) => {
    const create = () => addFolders(opening, () => createRepository(services, tools, site, candidate));
    const store = () => siteQueue.run(site.id, () => storeSite(services, tools, site.id, opening, candidate));
    if (!site.remoteBackups?.resticRepoId) await create();
    try {
      return await store();
    } catch (error) {
      if (isWrongPasswordError(error)) throw error;
      // The site's other backups may be in another account. To look before would take a second each time.
      const [known] = await access.findRepositories(opening, [resticRepoId]);
      if (known) throw error;
      await create();
      return await store();
    }
  });
  siteProgress.show(site.id, "Storing backup metadata");
  const { safeId } = getAccountIds(provider, accountId);
  const metadata = describeBackup(storedSite, { snapshotId, provider, accountId: safeId, resticRepoId, note });
  const path = writeMetadataToOutbox(metadata);
  const { rcloneConfigPath } = repository.configPaths;
  const place = { provider, safeAccountId: safeId, resticRepoId, rcloneClient, rcloneConfigPath };
  await access.renewingToken(opening, () => uploadMetadata(path, place));
}

async function createRepository(
  { siteData, siteProgress }: BackupServices,
  { resticClient }: BackupTools,
  site: Site,
  repository: Repository,
): Promise<void> {
  const { resticRepoId } = repository;
  siteProgress.show(site.id, "Creating remote backup folder");
  await resticClient.initRepository(repository);
  if (site.remoteBackups?.resticRepoId === resticRepoId) return;
  siteProgress.show(site.id, "Storing remote folder ID");
  siteData.updateSite(site.id, { remoteBackups: { ...site.remoteBackups, resticRepoId } });
}

/** In the site's turn: stores its files, with its database and its record beside them. */
async function storeSite(
  services: BackupServices,
  { access, logger, resticClient }: BackupTools,
  siteId: string,
  opening: Opening,
  repository: Repository,
): Promise<{ repository: Repository; snapshotId: string; storedSite: Site }> {
  const { siteChanges, siteData, siteDatabase, siteProgress } = services;
  // It may have changed while it waited for this turn, or for a password.
  const site = findSite(siteData, siteId);
  siteChanges.requireWhole(site);
  siteProgress.show(siteId, "Creating database dump");
  await siteDatabase.dump(site, join(site.longPath, dumpPath), { hasRoutines: true });

  const label = "Creating backup";
  siteProgress.show(siteId, label);
  const recordPath = join(site.longPath, siteRecordName);
  const records = noteRecords(services);
  records.note(siteId, recordPath);
  await using cleanup = new AsyncDisposableStack();
  cleanup.defer(async () => {
    try {
      await rm(recordPath, { force: true });
      records.forget(siteId);
    } catch (error) {
      logger.warn("The record of a site stays beside its files until the next start.", { siteId, error });
    }
  });
  // It holds passwords.
  writeSecureFile(recordPath, JSON.stringify(site));
  const tellProgress = ({ share }: BackupProgress) =>
    siteProgress.show(siteId, { label, stripes: true, progressText: `${Math.floor(share * 100)}%` });
  // What restic had stored before a failure, it takes up again.
  const snapshotId = await access.renewingToken(opening, () =>
    resticClient.createBackup(site, repository, tellProgress),
  );
  return { repository, snapshotId, storedSite: site };
}

/** Deletes the records of sites that lie beside their files since the application has ended during a backup. */
export async function removeLeftRecords(services: Pick<SitesFloor, "siteQueue" | "userData">): Promise<void> {
  await noteRecords(services).settle(services, (path) => rm(path, { force: true }));
}

const noteRecords = (services: Pick<SitesFloor, "userData">) =>
  new UnfinishedWork<string>(services, "unfinished-backups");

function describeBackup(
  site: Site,
  backup: Pick<BackupMetadata, "snapshotId" | "provider" | "accountId" | "resticRepoId"> & {
    note: string | undefined;
  },
): BackupMetadata {
  const { snapshotId, provider, accountId, resticRepoId, note } = backup;
  const { id, name, domain, multiSite, services, path } = site;
  return {
    snapshotId,
    siteId: id,
    siteName: name,
    siteDomain: domain,
    multiSite:
      multiSite === MultiSite.Subdir || multiSite === MultiSite.Subdomain
        ? { enabled: true, mode: multiSite }
        : { enabled: false },
    provider,
    services,
    accountId,
    resticRepoId,
    timestamp: new Date().toISOString(),
    hostname: hostname(),
    ...(note !== undefined && { note }),
    paths: { site: path, database: join(path, "sql", BACKUP_DUMP_NAME) },
  };
}

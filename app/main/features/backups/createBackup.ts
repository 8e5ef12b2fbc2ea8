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
import { duringOperation } from "./programs/duringOperation.ts";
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
  const { siteChanges, siteData, siteProgress, siteQueue } = services;
  const { access, rcloneClient, resticClient } = tools;
  const resticRepoId = site.remoteBackups?.resticRepoId || randomUUID();
  tellLinkedContent(services, site);
  await duringOperation(async (folder) => {
    const opening = { provider, accountId, resticRepoId, folder, loadingTitle: "Verifying backup repository..." };
    const store = (repository: Repository) =>
      siteQueue.run(site.id, async () => {
        // It may have changed while it waited for this turn, or for a password.
        const storedSite = findSite(siteData, site.id);
        siteChanges.requireWhole(storedSite);
        const snapshotId = await storeSite(services, storedSite, (tellProgress) =>
          // What restic had stored before a failure, it takes up again.
          access.renewingToken(opening, () => resticClient.createBackup(storedSite, repository, tellProgress)),
        );
        return { repository, storedSite, snapshotId };
      });
    const { repository, storedSite, snapshotId } = await access.withResticPasswordRetry(opening, async (candidate) => {
      const create = () => addFolders(opening, () => createRepository(services, tools, site, candidate));
      if (!site.remoteBackups?.resticRepoId) await create();
      const createAfterFailure = async (error: unknown) => {
        // The site's other backups may be in another account. To look before would take a second each time.
        const isThere = async () => (await access.findRepositories(opening, [resticRepoId])).length > 0;
        if (isWrongPasswordError(error) || (await isThere())) throw error;
        await create();
        return await store(candidate);
      };
      return await store(candidate).catch(createAfterFailure);
    });
    siteProgress.show(site.id, "Storing backup metadata");
    const { safeId } = getAccountIds(provider, accountId);
    const metadata = describeBackup(storedSite, { snapshotId, provider, accountId: safeId, resticRepoId, note });
    const path = writeMetadataToOutbox(metadata);
    const { rcloneConfigPath } = repository.configPaths;
    const place = { provider, safeAccountId: safeId, resticRepoId, rcloneClient, rcloneConfigPath };
    await access.renewingToken(opening, () => uploadMetadata(path, place));
  });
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

/** Puts the database and the record of the site beside its files while `store` runs. */
async function storeSite<Result>(
  services: BackupServices,
  site: Site,
  store: (tellProgress: (progress: BackupProgress) => void) => Promise<Result>,
): Promise<Result> {
  const { siteDatabase, siteProgress } = services;
  siteProgress.show(site.id, "Creating database dump");
  await siteDatabase.dump(site, join(site.longPath, dumpPath), { hasRoutines: true });
  const label = "Creating backup";
  siteProgress.show(site.id, label);
  const recordPath = join(site.longPath, siteRecordName);
  return await noteRecords(services).during(site.id, recordPath, async () => {
    try {
      // It holds passwords.
      writeSecureFile(recordPath, JSON.stringify(site));
      return await store(({ share }) =>
        siteProgress.show(site.id, { label, stripes: true, progressText: `${Math.floor(share * 100)}%` }),
      );
    } finally {
      await rm(recordPath, { force: true });
    }
  });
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

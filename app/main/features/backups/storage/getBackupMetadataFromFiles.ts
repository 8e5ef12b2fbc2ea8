import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { type StorageProvider, storageProviders } from "../../../../shared/constants/backup.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { BackupMetadata } from "../../../../shared/types/BackupMetadata.ts";
import { isRepoId, isSnapshotId } from "./pathHelpers.ts";

interface Account {
  provider: StorageProvider;
  safeAccountId: string;
}

/** Reads the files in all folders below this one, which have come from an account. */
export async function getBackupMetadataFromFiles(
  folder: string,
  account: Account,
  logger: Logger,
): Promise<BackupMetadata[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile() && /^snapshot-.*\.json$/.test(entry.name));
  const records = await Promise.all(
    files.map(async ({ name, parentPath }) => {
      const path = join(parentPath, name);
      try {
        return completeMetadata(JSON.parse(await readFile(path, "utf8")), account);
      } catch (error) {
        logger.warn("Failed to parse metadata file", { path, error });
        return [];
      }
    }),
  );
  return records.flat();
}

/** Others may write to the storage too, so ids are checked. Old versions left out some of the rest. */
function completeMetadata(value: unknown, { provider, safeAccountId }: Account): BackupMetadata {
  const record = Object(value) as Partial<BackupMetadata>;
  if (!isSnapshotId(record.snapshotId)) throw new Error("It has no valid id of a backup.");
  if (!isRepoId(record.resticRepoId)) throw new Error("It has no valid id of a repository.");
  if (record.provider && !storageProviders.includes(record.provider)) throw new Error("It names an unknown provider.");
  return {
    ...(record as BackupMetadata),
    siteName: toText(record.siteName),
    siteDomain: toText(record.siteDomain),
    timestamp: toText(record.timestamp),
    ...(record.note !== undefined && { note: toText(record.note) }),
    accountId: record.accountId || safeAccountId,
    provider: record.provider || provider,
  };
}

const toText = (value: unknown) => (typeof value === "string" ? value : "");

/** The newest first, and last those without a valid time. */
export function sortBackupsByTimestamp(records: BackupMetadata[]): BackupMetadata[] {
  const getTime = ({ timestamp }: BackupMetadata) => Date.parse(timestamp) || 0;
  return records.toSorted((a, b) => getTime(b) - getTime(a));
}

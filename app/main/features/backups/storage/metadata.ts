import { existsSync } from "node:fs";
import { mkdir, readdir, rm, rmdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { StorageProvider } from "../../../../shared/constants/backup.ts";
import type { Logger } from "../../../../shared/logging.ts";
import { replaceFile } from "../../../../node/files/replaceFile.ts";
import { processContext } from "../../../../shared/processContext.ts";
import type { BackupMetadata } from "../../../../shared/types/BackupMetadata.ts";
import type { RcloneClient } from "../programs/RcloneClient.ts";
import { checkRepoId, getMetadataFileName, getMetadataPath } from "./pathHelpers.ts";

interface OutboxOptions {
  provider: StorageProvider;
  safeAccountId: string;
  resticRepoId: string;
}

/** What is known of new backups waits here until it has been uploaded, also for days without a connection. */
const getOutboxFolder = ({ provider, safeAccountId, resticRepoId }: OutboxOptions) =>
  join(getOutbox(), provider, safeAccountId, checkRepoId(resticRepoId));

const getOutbox = () => join(processContext.shellPaths!.userDataPath, "backups", "metadata", "outbox");

/** Gives the path of the file. */
export async function writeMetadataToOutbox(metadata: BackupMetadata): Promise<string> {
  const folder = getOutboxFolder({ ...metadata, safeAccountId: metadata.accountId });
  const path = join(folder, getMetadataFileName(metadata.snapshotId));
  await mkdir(folder, { recursive: true });
  // A list that is loaded now uploads what lies here.
  replaceFile(path, JSON.stringify(metadata, null, 2));
  return path;
}

interface DrainOptions extends OutboxOptions {
  rcloneClient: Pick<RcloneClient, "copyFile">;
  rcloneConfigPath: string;
  logger: Logger;
}

/** Uploads what waits for a repository. What can't be uploaded now waits on. */
export async function drainOutbox({ rcloneClient, rcloneConfigPath, logger, ...options }: DrainOptions): Promise<void> {
  const folder = getOutboxFolder(options);
  if (!existsSync(folder)) return;
  const destination = `${options.provider}:${getMetadataPath(options.provider, options.resticRepoId)}`;
  for (const name of (await readdir(folder)).filter((each) => each.endsWith(".json"))) {
    const source = join(folder, name);
    try {
      await rcloneClient.copyFile({ source, destination, rcloneConfigPath });
      await rm(source, { force: true });
    } catch (error) {
      logger.warn("Failed to upload outbox metadata; will retry later", { path: source, error });
    }
  }
  await removeEmptyFolders(folder);
}

/** Up to the outbox itself. */
async function removeEmptyFolders(folder: string): Promise<void> {
  if (folder === getOutbox()) return;
  try {
    // Fails when there is still something in it, or when it has gone already.
    await rmdir(folder);
  } catch {
    return;
  }
  await removeEmptyFolders(dirname(folder));
}

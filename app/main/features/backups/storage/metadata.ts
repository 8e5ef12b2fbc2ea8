import { existsSync, mkdirSync, rmdirSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { StorageProvider } from "../../../../shared/constants/backup.ts";
import type { Logger } from "../../../../shared/logging.ts";
import { replaceFile } from "../../../../node/files/replaceFile.ts";
import { processContext } from "../../../../shared/processContext.ts";
import type { BackupMetadata } from "../../../../shared/types/BackupMetadata.ts";
import type { RcloneClient } from "../programs/RcloneClient.ts";
import { addFolders } from "./addFolders.ts";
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
export function writeMetadataToOutbox(metadata: BackupMetadata): string {
  const folder = getOutboxFolder({ ...metadata, safeAccountId: metadata.accountId });
  const path = join(folder, getMetadataFileName(metadata.snapshotId));
  // At once, since a list that is loaded now deletes empty folders. It also uploads what lies here.
  mkdirSync(folder, { recursive: true });
  replaceFile(path, JSON.stringify(metadata, null, 2));
  return path;
}

interface UploadOptions extends OutboxOptions {
  rcloneClient: Pick<RcloneClient, "copyFile">;
  rcloneConfigPath: string;
}

/** Moves a file from here to the storage, unless somebody else has done so meanwhile. */
export async function uploadMetadata(source: string, options: UploadOptions): Promise<void> {
  const { provider, safeAccountId, resticRepoId, rcloneClient, rcloneConfigPath } = options;
  const destination = `${provider}:${getMetadataPath(provider, resticRepoId)}`;
  await addFolders({ provider, accountId: safeAccountId }, async () => {
    // `rclone` deletes what it has stored if it does not find the source any more when it compares both.
    if (!existsSync(source)) return;
    await rcloneClient.copyFile({ source, destination, rcloneConfigPath });
    await rm(source, { force: true });
  });
}

/** Uploads what waits for a repository. What can't be uploaded now waits on. */
export async function drainOutbox({ logger, ...options }: UploadOptions & { logger: Logger }): Promise<void> {
  const folder = getOutboxFolder(options);
  if (!existsSync(folder)) return;
  for (const name of (await readdir(folder)).filter((each) => each.endsWith(".json"))) {
    const path = join(folder, name);
    await uploadMetadata(path, options).catch((error: unknown) =>
      logger.warn("Failed to upload outbox metadata; will retry later", { path, error }),
    );
  }
  removeEmptyFolders(folder);
}

/** Up to the outbox itself. */
function removeEmptyFolders(folder: string): void {
  if (folder === getOutbox()) return;
  try {
    // Fails when there is still something in it, or when it has gone already.
    rmdirSync(folder);
  } catch {
    return;
  }
  removeEmptyFolders(dirname(folder));
}

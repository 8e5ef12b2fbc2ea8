import type { StorageAccount } from "../../../../shared/ipc/backupMessages.ts";
import { KeyedLock } from "../../../../node/KeyedLock.ts";
import { getAccountIds } from "./getAccountIds.ts";

const accounts = new KeyedLock();

/**
 * Runs a task that may add folders to the storage, after all others that do so in the same account: on Google Drive two
 * folders can have the same name, and then one hides what is in the other.
 */
export function addFolders<Result>(
  { provider, accountId }: StorageAccount,
  task: () => Promise<Result>,
): Promise<Result> {
  return accounts.run(`${provider} ${getAccountIds(provider, accountId).safeId}`, task);
}

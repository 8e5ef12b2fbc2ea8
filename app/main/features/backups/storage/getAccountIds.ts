import type { StorageProvider } from "../../../../shared/constants/backup.ts";

const dropboxPrefix = "dbid:";

/** The same account under the id that records of backups have, and under that of the list of accounts. */
export function getAccountIds(provider: StorageProvider, accountId: string): { safeId: string; localId: string } {
  const safeId = provider === "dropbox" ? accountId.replace(dropboxPrefix, "") : accountId;
  if (!/^[\w-]+$/.test(safeId)) throw new Error(`"${accountId}" can't be the id of a storage account.`);
  return { safeId, localId: provider === "dropbox" ? dropboxPrefix + safeId : accountId };
}

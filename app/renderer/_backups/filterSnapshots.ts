/*
 * Narrows a list of snapshots down to those that match both the provider and the search text. The
 * order stays the same, and the given list isn't changed.
 */
import type { StorageProvider } from "../../shared/constants/backup.ts";
import type { BackupMetadata } from "../../shared/types/BackupMetadata.ts";

export interface SnapshotFilter {
  /** Found in the names, domains and descriptions. */
  search: string;
  /**
   * Undefined lets the snapshots of all providers through.
   */
  provider: StorageProvider | undefined;
}

export function filterSnapshots(
  snapshots: readonly BackupMetadata[],
  { search, provider }: SnapshotFilter,
): readonly BackupMetadata[] {
  // A search of nothing but spaces becomes an empty text, which matches every snapshot, even one
  // without a name. Other searches keep their outer spaces, so "Blog " looks for "blog ".
  const text = search.trim() && search.toLowerCase();
  return snapshots.filter(
    (snapshot) =>
      (!provider || snapshot.provider === provider) &&
      [snapshot.siteName, snapshot.siteDomain, snapshot.note].some((each = "") => each.toLowerCase().includes(text)),
  );
}

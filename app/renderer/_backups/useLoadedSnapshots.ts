import { useEffect } from "react";
import type { BackupMetadata } from "../../shared/types/BackupMetadata.ts";
import { useRootStores } from "../_stores/useRootStores.ts";

/** The snapshots of all accounts, which are loaded when there are none yet. Use this in an observer. */
export function useLoadedSnapshots(): readonly BackupMetadata[] {
  const { $backup } = useRootStores().$root;
  const { siteBackupsVersion } = $backup;
  useEffect(() => {
    if (!$backup.hasSnapshots && !$backup.isLoadingSnapshots) void $backup.fetchSnapshots();
  }, [$backup, siteBackupsVersion]);
  return $backup.snapshots;
}

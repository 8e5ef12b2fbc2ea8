import { observer } from "mobx-react-lite";
import { useMemo, useState } from "react";
import type { BackupMetadata } from "../../shared/types/BackupMetadata.ts";
import { BackupTime } from "../_backups/BackupTime.tsx";
import { createSiteFromBackup } from "../_backups/createSiteFromBackup.ts";
import { confirmDeleteBackup } from "../_backups/confirmDeleteBackup.tsx";
import { editBackupDescription } from "../_backups/editBackupDescription.tsx";
import { filterSnapshots, type SnapshotFilter } from "../_backups/filterSnapshots.ts";
import { LoadedTable } from "../_backups/LoadedTable.tsx";
import { NoSnapshots } from "../_backups/NoBackups.tsx";
import { SnapshotSite } from "../_backups/SnapshotSite.tsx";
import { SnapshotTools } from "../_backups/SnapshotTools.tsx";
import { useLoadedSnapshots } from "../_backups/useLoadedSnapshots.ts";
import { DownloaderItem } from "../_components/feedback/DownloaderItem.tsx";
import { DownloaderOverlay } from "../_components/feedback/DownloaderOverlay.tsx";
import { ProviderLogo } from "../_components/icons/ProviderLogo.tsx";
import { VirtualTable } from "../_components/lists/VirtualTable.tsx";
import { ContextMenu } from "../_components/menus/ContextMenu.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import styles from "./listPage.module.css";

/** The backups of all sites in all storage accounts. */
export const SnapshotList = observer(function SnapshotList() {
  const { $backup } = useRootStores().$root;
  const { isLoadingSnapshots, operationsInProgress } = $backup;
  const snapshots = useLoadedSnapshots();
  const [filter, setFilter] = useState<SnapshotFilter>({ search: "", provider: undefined });
  const shown = useMemo(() => filterSnapshots(snapshots, filter), [snapshots, filter]);

  const editDescription = async (backup: BackupMetadata) => {
    const newDescription = await editBackupDescription({
      currentDescription: backup.note,
      placeholder: "Add a description for this snapshot...",
    });
    await $backup.editSnapshotDescription({ backup, newDescription });
  };
  const remove = async (backup: BackupMetadata) => {
    await confirmDeleteBackup("snapshot");
    await $backup.deleteSnapshot(backup);
  };
  const drawCell = (key: string, backup: BackupMetadata | null) => {
    if (!backup) return null;
    switch (key) {
      case "provider":
        return <ProviderLogo provider={backup.provider} />;
      case "site":
        return <SnapshotSite {...backup} />;
      case "timestamp":
        return <BackupTime timestamp={backup.timestamp} />;
      case "actions":
        return (
          !operationsInProgress && (
            <ContextMenu
              aria-label="Backup options"
              items={[
                { label: "Create site from backup", onClick: () => createSiteFromBackup(backup, "connect_tab") },
                { label: "Edit description", onClick: () => void editDescription(backup) },
                { label: "Download zip", onClick: () => void $backup.downloadSnapshotAsZip(backup) },
                { type: "separator" },
                { label: "Delete", color: "red", onClick: () => void remove(backup) },
              ]}
            />
          )
        );
      default:
        return null;
    }
  };

  const operations = [
    { label: "Deleting snapshot", snapshots: $backup.isDeletingSnapshot },
    { label: "Downloading snapshot", snapshots: $backup.isDownloadingSnapshot },
    { label: "Updating description", snapshots: $backup.isEditingSnapshot },
  ].filter(({ snapshots }) => snapshots.size > 0);
  return (
    <div className={styles.page}>
      <div className={styles.tools}>
        <SnapshotTools dropdownId="provider-filter-dropdown" filter={filter} onFilter={setFilter} />
      </div>
      <div className={styles.list}>
        {isLoadingSnapshots || shown.length > 0 ? (
          <LoadedTable isLoading={isLoadingSnapshots}>
            <VirtualTable
              aria-label="Backups"
              data={shown}
              rowKey="snapshotId"
              rowHeight={70}
              headers={[
                { key: "provider", width: 148 },
                { key: "site", title: "Site", width: 292 },
                { key: "timestamp", title: "Date", width: 148 },
                { key: "note", title: "Backup description" },
                { key: "actions", width: 50 },
              ]}
              cellRenderer={drawCell}
            />
          </LoadedTable>
        ) : (
          <NoSnapshots title="No cloud backups created yet" />
        )}
        {operations.length > 0 && (
          <DownloaderOverlay>
            {operations.map(({ label }) => (
              <DownloaderItem key={label} label={label} stripes />
            ))}
          </DownloaderOverlay>
        )}
      </div>
    </div>
  );
});

/*
 * Shows a list of backups as rows with a time, a description and a menu. It holds no state: the
 * list, the loading flag and most of the menu's actions come from the parent, and each action is
 * handed the backup of its row. Only the creation of a new site from a backup is called directly.
 */
import type { BackupMetadata } from "../../../shared/types/BackupMetadata.ts";
import { BackupTime } from "../../_backups/BackupTime.tsx";
import { createSiteFromBackup } from "../../_backups/createSiteFromBackup.ts";
import { LoadedTable } from "../../_backups/LoadedTable.tsx";
import { NoBackups } from "../../_backups/NoBackups.tsx";
import { VirtualTable } from "../../_components/lists/VirtualTable.tsx";
import { ContextMenu } from "../../_components/menus/ContextMenu.tsx";
import { Text } from "../../_components/text/Text.tsx";

interface BackupTableProps {
  backups: readonly BackupMetadata[];
  isLoading: boolean;
  /**
   * The menu starts these and doesn't wait for them, so an action has to deal with its own
   * outcome.
   */
  actions: Record<"editDescription" | "restore" | "downloadZip" | "delete", (backup: BackupMetadata) => Promise<void>>;
}

/** The backups of one site, and what can be done with each. */
export function BackupTable({ backups, isLoading, actions }: BackupTableProps) {
  // An empty list means "no backups" only once loading is over. Until then it goes to LoadedTable
  // along with the flag.
  if (!isLoading && backups.length === 0) return <NoBackups title="You don't have any backups" />;
  return (
    <LoadedTable isLoading={isLoading}>
      <VirtualTable
        aria-label="Backups"
        data={backups}
        rowKey="snapshotId"
        rowHeight={70}
        headers={[
          { key: "timestamp", title: "Created", width: 200 },
          { key: "note", title: "Description" },
          { key: "actions", width: 50 },
        ]}
        cellRenderer={(key, backup) => {
          // A row without data gives empty cells, and the lines below can rely on a backup.
          if (!backup) return null;
          if (key === "timestamp") return <BackupTime timestamp={backup.timestamp} />;
          // With || an empty note gets the placeholder too, not just a missing one.
          if (key === "note") return backup.note || <Text dimmed>No description</Text>;
          // The key "actions" is the only one left here. A new column needs its own check above,
          // or it would show this menu.
          return (
            <ContextMenu
              aria-label="Backup options"
              items={[
                { label: "Edit description", onClick: () => void actions.editDescription(backup) },
                { label: "Create site from backup", onClick: () => createSiteFromBackup(backup, "site_backups_tab") },
                { label: "Restore", onClick: () => void actions.restore(backup) },
                { label: "Download zip", onClick: () => void actions.downloadZip(backup) },
                { type: "separator" },
                { label: "Delete", color: "red", onClick: () => void actions.delete(backup) },
              ]}
            />
          );
        }}
      />
    </LoadedTable>
  );
}

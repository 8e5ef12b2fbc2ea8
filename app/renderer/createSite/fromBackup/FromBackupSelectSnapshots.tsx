import { observer } from "mobx-react-lite";
import { useMemo, useState } from "react";
import type { RouteComponentProps } from "react-router-dom";
import { DateUtils } from "../../../shared/helpers/DateUtils.ts";
import type { BackupMetadata } from "../../../shared/types/BackupMetadata.ts";
import { BackupTime } from "../../_backups/BackupTime.tsx";
import { filterSnapshots, type SnapshotFilter } from "../../_backups/filterSnapshots.ts";
import { NoSnapshots } from "../../_backups/NoBackups.tsx";
import { SnapshotSite } from "../../_backups/SnapshotSite.tsx";
import { SnapshotTools } from "../../_backups/SnapshotTools.tsx";
import { useLoadedSnapshots } from "../../_backups/useLoadedSnapshots.ts";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { ProgressBar } from "../../_components/feedback/ProgressBar.tsx";
import { Tooltip } from "../../_components/feedback/Tooltip.tsx";
import { PlayIcon } from "../../_components/icons/icons.tsx";
import { ProviderLogo } from "../../_components/icons/ProviderLogo.tsx";
import { RadioButton } from "../../_components/inputs/RadioButton.tsx";
import { VirtualTable } from "../../_components/lists/VirtualTable.tsx";
import { EmptyArea } from "../../_components/text/EmptyArea.tsx";
import { Text } from "../../_components/text/Text.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { CreateStep } from "../CreateStep.tsx";
import styles from "./fromBackup.module.css";

type SortDirection = "none" | "desc" | "asc";

const nextDirections: Record<SortDirection, SortDirection> = { none: "desc", desc: "asc", asc: "none" };

/** Lets the user choose the backup that a new site is made from. */
export const FromBackupSelectSnapshots = observer(function FromBackupSelectSnapshots({ history }: RouteComponentProps) {
  const { $backup, $importBackup } = useRootStores().$root;
  const snapshots = useLoadedSnapshots();
  const [selected, select] = useState<BackupMetadata>();
  const [filter, setFilter] = useState<SnapshotFilter>({ search: "", provider: undefined });
  const [direction, setDirection] = useState<SortDirection>("none");
  const shown = useMemo(() => {
    const found = filterSnapshots(snapshots, filter);
    // The newest are the first already.
    return direction === "asc" ? found.toReversed() : found;
  }, [snapshots, filter, direction]);

  const proceed = () => {
    if (!selected) return;
    $importBackup.setBackupMetadata(selected, "create_site_flow");
    history.push("/main/create-site/from-backup/site-info");
  };
  const drawCell = (key: string, backup: BackupMetadata | null) => {
    if (!backup) {
      return (
        key === "timestamp" && (
          <SortButton direction={direction} onSort={() => setDirection(nextDirections[direction])} />
        )
      );
    }
    const { snapshotId, provider, siteName, timestamp, note } = backup;
    switch (key) {
      case "radioselect":
        return (
          <RadioButton
            id={`snapshotSelect-${snapshotId}`}
            name="snapshotSelect"
            value={snapshotId}
            aria-label={`${siteName}, ${DateUtils.formatShortMonthDayYear(timestamp)}`}
            checked={snapshotId === selected?.snapshotId}
            onChange={() => select(backup)}
          />
        );
      case "provider":
        return <ProviderLogo provider={provider} />;
      case "site":
        return <SnapshotSite {...backup} />;
      case "timestamp":
        if (DateUtils.formatShortMonthDayYear(timestamp)) return <BackupTime timestamp={timestamp} />;
        return <Text dimmed>{timestamp ? "Invalid Date" : "No Date"}</Text>;
      default:
        return note || <Text dimmed>No description</Text>;
    }
  };

  if ($backup.isLoadingSnapshots) {
    return (
      <EmptyArea border={false}>
        <Text>Authenticating connection and fetching backups...</Text>
        <div className={styles.progress}>
          <ProgressBar stripes />
        </div>
      </EmptyArea>
    );
  }
  return (
    <CreateStep
      title="Select a Backup"
      hasOwnScroll
      onSubmit={proceed}
      actions={
        <>
          <Tooltip content="No backups created yet" position="top-start" hideTooltip={selected !== undefined}>
            <PrimaryButton type="submit" size="large" disabled={!selected}>
              Continue
            </PrimaryButton>
          </Tooltip>
          <TextButton size="large" onClick={() => history.push("/main/create-site")}>
            Go back
          </TextButton>
        </>
      }
    >
      <div className={styles.tools}>
        <SnapshotTools
          dropdownId="createSite-fromBackup--provider-filter-dropdown"
          filter={filter}
          onFilter={setFilter}
        />
      </div>
      {shown.length > 0 ? (
        <VirtualTable
          aria-label="Backups"
          data={shown}
          rowKey="snapshotId"
          rowHeight={80}
          headerHeight={44}
          headers={[
            { key: "radioselect", width: 28 },
            { key: "provider", width: 128 },
            { key: "site", title: "Site", width: 176 },
            { key: "timestamp", width: 116 },
            { key: "note", title: "Backup description" },
          ]}
          cellRenderer={drawCell}
          rowRenderer={({ snapshotId }, row) => (
            <div className={styles.row} data-selected={snapshotId === selected?.snapshotId}>
              {row}
            </div>
          )}
          onRowClick={select}
        />
      ) : (
        <NoSnapshots title="No backups created yet" />
      )}
    </CreateStep>
  );
});

function SortButton({ direction, onSort }: { direction: SortDirection; onSort: () => void }) {
  return (
    <button
      type="button"
      className={styles.sort}
      aria-label="Sort by backup date"
      data-direction={direction}
      onClick={onSort}
    >
      Backed up <PlayIcon size={8} />
    </button>
  );
}

import { observer } from "mobx-react-lite";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { WarningIcon } from "../../_components/icons/icons.tsx";
import { capitalize } from "../../_helpers/capitalize.ts";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import styles from "./ConnectDrawer.module.css";

/** How many, if people choose them. Unknown as long as there is no list. */
export type ChangedFiles = "all" | "unknown" | { changed: number; deleted: number } | undefined;

interface LossNoteProps {
  $site: SiteStore;
  direction: ConnectDirection;
  remoteSiteName: string;
  environment: ConnectEnvironment;
  files: ChangedFiles;
  includeDatabase: boolean;
}

/** Says what the transfer overwrites, since nobody can fetch it back. */
export const LossNote = observer(function LossNote(props: LossNoteProps) {
  const { $site, direction, remoteSiteName, environment, files, includeDatabase } = props;
  const loss = describeLoss(files, includeDatabase);
  if (!loss) return null;
  const isPush = direction === "push";
  const isGrave = isPush
    ? environment === "production"
    : $site.$connect.connectHistoryEvents.every((event) => event.direction !== "pull");
  return (
    <p className={styles.loss} data-grave={isGrave}>
      {isGrave && <WarningIcon />}
      <span>
        This {loss} of <strong>{isPush ? `${remoteSiteName}, ${capitalize(environment)}` : $site.name}</strong>
        {!isPush && " on this computer"}.
      </span>
    </p>
  );
});

/** Gives nothing if all stays as it is, or if that isn't known. */
export function describeLoss(files: ChangedFiles, includeDatabase: boolean): string | undefined {
  if (files === "all") return includeDatabase ? "replaces the files and database" : "replaces the files";
  if (files === "unknown") return undefined;
  const { changed = 0, deleted = 0 } = files ?? {};
  const parts = [
    changed > 0 && `changes ${countFiles(changed)}`,
    deleted > 0 && `deletes ${countFiles(deleted)}`,
    includeDatabase && "replaces the database",
  ].filter((part) => part !== false);
  return parts.join(", ").replace(/, ([^,]+)$/, " and $1") || undefined;
}

const countFiles = (count: number) => `${count} ${count === 1 ? "file" : "files"}`;

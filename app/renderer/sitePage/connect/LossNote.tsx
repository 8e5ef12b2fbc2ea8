import { observer } from "mobx-react-lite";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { WarningIcon } from "../../_components/icons/icons.tsx";
import { capitalize } from "../../_helpers/capitalize.ts";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import styles from "./ConnectDrawer.module.css";

interface LossNoteProps {
  $site: SiteStore;
  direction: ConnectDirection;
  remoteSiteName: string;
  environment: ConnectEnvironment;
  /** How many files change, if people have chosen them. */
  files: "all" | number;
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

function describeLoss(files: "all" | number, includeDatabase: boolean): string | undefined {
  if (files === "all") return includeDatabase ? "replaces the files and database" : "replaces the files";
  if (files === 0) return includeDatabase ? "replaces the database" : undefined;
  const changes = `changes ${files} ${files === 1 ? "file" : "files"}`;
  return includeDatabase ? `${changes} and replaces the database` : changes;
}

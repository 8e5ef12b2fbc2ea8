import { observer } from "mobx-react-lite";
import { getElTrackAttrs } from "../../../../shared/analytics/trackElements.ts";
import { ConnectForceSync } from "../../../../shared/constants/connect.ts";
import { TarnSelect } from "../../../_components/menus/TarnSelect.tsx";
import { useRootStores } from "../../../_stores/useRootStores.ts";
import { ChangeCount } from "./ChangeCount.tsx";
import styles from "./DezorOzizViewer.module.css";

const { NEWER, FORCE } = ConnectForceSync;

/** Which files are listed, and how much the ticked ones are. */
export const DezorOzizViewerStatusbar = observer(function DezorOzizViewerStatusbar() {
  const { $dezorOzizViewer } = useRootStores().$root;
  const { dataSelectedAddedAndModifiedCount, dataSelectedRemovedCount, dataSelectedFileSize } = $dezorOzizViewer;
  return (
    <div className={styles.statusbar}>
      <strong>{$dezorOzizViewer.details?.connectDirection}</strong>
      <TarnSelect
        {...getElTrackAttrs("DezorOzizStatusbar")}
        quiet
        aria-label="Files to list"
        options={{ [NEWER]: "only newer files", [FORCE]: "all modified files" }}
        value={$dezorOzizViewer.forceSyncAllFiles ? FORCE : NEWER}
        onChange={(mode) => $dezorOzizViewer.onChangeForceSync(mode as ConnectForceSync)}
      />
      <p className={styles.counts}>
        <ChangeCount change="add" count={dataSelectedAddedAndModifiedCount} />
        <ChangeCount change="rm" count={dataSelectedRemovedCount} />
        <span>{dataSelectedFileSize}mb</span>
      </p>
    </div>
  );
});

import { observer } from "mobx-react-lite";
import { useEffect, useEffectEvent } from "react";
import { ConnectDirection } from "../../../../shared/constants/connect.ts";
import { LoadingDots } from "../../../_components/feedback/LoadingDots.tsx";
import { ConnectPullIcon, ConnectPushIcon, ExclamationIcon } from "../../../_components/icons/icons.tsx";
import type { SyncDetails } from "../../../_stores/connect/DezorOzizViewerStore.ts";
import { useRootStores } from "../../../_stores/useRootStores.ts";
import styles from "./DezorOzizViewer.module.css";
import { DezorOzizViewerBanner } from "./DezorOzizViewerBanner.tsx";
import { DezorOzizViewerStatusbar } from "./DezorOzizViewerStatusbar.tsx";
import { DezorOzizViewerTable } from "./DezorOzizViewerTable.tsx";

interface DezorOzizViewerProps extends SyncDetails {
  isShowing: boolean;
  hostName: string;
}

const ICON_SIZE = 48;

const loadingMessages: Record<string, string> = {
  "no-push-perms": "Push not allowed",
  "wordpress-update-local": "WordPress update required",
  "wordpress-unsupported": "Unsupported version of WordPress",
};

/** Lies beside the drawer, where its veil is otherwise. Lets people choose the files of a push or pull. */
export const DezorOzizViewer = observer(function DezorOzizViewer(props: DezorOzizViewerProps) {
  const { isShowing, hostName, ...details } = props;
  const { $site, connectDirection, remoteSite, environment } = details;
  const { $dezorOzizViewer } = useRootStores().$root;
  const { errorCode, isLoading, dataFiltered } = $dezorOzizViewer;

  const begin = useEffectEvent(() => $dezorOzizViewer.setSyncDetailsAndCreateManifest(details));
  // By their ids: the same sites come as new objects whenever they are loaded again, and the ticks would be lost.
  useEffect(() => {
    if (isShowing) begin();
  }, [isShowing, $site.id, remoteSite?.id, environment, connectDirection]);

  const drawContent = () => {
    if (!remoteSite || !environment) {
      const Direction = connectDirection === ConnectDirection.PULL ? ConnectPullIcon : ConnectPushIcon;
      return (
        <div className={styles.wait}>
          <Direction size={ICON_SIZE} />
          <div>
            <p>{remoteSite ? "Select an environment" : `Select a site from ${hostName}`}</p>
            <p>
              in order to {connectDirection}
              {remoteSite && " your site"}
            </p>
          </div>
        </div>
      );
    }
    if (dataFiltered && !isLoading) {
      return (
        <>
          <DezorOzizViewerStatusbar />
          <DezorOzizViewerTable environment={environment} />
        </>
      );
    }
    return (
      <>
        <div className={styles.wait}>{errorCode ? <ExclamationIcon size={ICON_SIZE} /> : <LoadingDots />}</div>
        <p className={styles.corner} role="status">
          {errorCode ? (loadingMessages[errorCode] ?? "Failed to access file list") : "Determining file list..."}
        </p>
      </>
    );
  };

  return (
    <section className={styles.viewer} aria-label={`Files to ${connectDirection}`} inert={!isShowing}>
      {errorCode && <DezorOzizViewerBanner errorCode={errorCode} hostName={hostName} />}
      {drawContent()}
    </section>
  );
});

import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import type { Progress } from "../../shared/helpers/withProgress.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { ProgressBar } from "../_components/feedback/ProgressBar.tsx";
import { SmallWindow } from "../_page/SmallWindow.tsx";
import styles from "./DownloadView.module.css";
import { formatRemainingTime } from "./formatRemainingTime.ts";

interface DownloadViewProps {
  progress: Progress | null;
  isProcessing: boolean;
}

export function DownloadView({ progress, isProcessing }: DownloadViewProps) {
  const [downloaded, size] = [progress?.size.transferred, progress?.size.total].map((bytes = 0) =>
    Math.round(bytes / 1_000_000),
  );
  const cancel = () => {
    sendIPCEvent("cancel-update");
    window.desktopShell.currentWindow.close();
  };
  return (
    <SmallWindow title="Update available!" heading="Downloading Update..." centered>
      <div className={styles.bar}>
        <ProgressBar aria-label="Download" progress={(progress?.percent ?? 0) * 100} stripes={isProcessing} />
      </div>
      <div className={styles.details}>
        {isProcessing && <span>Processing...</span>}
        {Boolean(downloaded && size) && (
          <span>
            {downloaded}/{size} MB
          </span>
        )}
        {progress && <span>Est. time: {formatRemainingTime(progress.time.remaining)}</span>}
        {!isProcessing && (
          <div className={styles.cancel}>
            <TextButton {...getElTrackAttrs("UpdaterCancel")} onClick={cancel}>
              Cancel
            </TextButton>
          </div>
        )}
      </div>
    </SmallWindow>
  );
}

/*
 * Lays out one job from a partial site message: its label and position, then a progress bar, then
 * details beside a cancel button. It keeps no state, and each detail appears only when its value
 * is there.
 */
import { DateUtils } from "../../../shared/helpers/DateUtils.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { SiteMessage } from "../../../shared/types/SiteMessage.ts";
import { TextButton } from "../buttons/TextButton.tsx";
import styles from "./Downloader.module.css";
import { ProgressBar } from "./ProgressBar.tsx";

interface DownloaderItemProps extends Partial<SiteMessage> {
  /** Position among the downloads, starting at 1. */
  position?: number;
  /**
   * Shown only above 1, as in "1 of 2", so pass `position` along with it.
   */
  count?: number;
  /** Called instead of sending the message's `onCancelIPCEvent`. */
  onCancel?: () => void;
}

/** One long-running job: its name, its progress, and a button to cancel it. */
export function DownloaderItem(item: DownloaderItemProps) {
  const { label, position, count, progress, progressText, downloaded, itemSize } = item;
  const { showCancel, onCancelIPCEvent, timeStamp, timeStampText } = item;
  // A given `onCancel` wins even without `showCancel`. Otherwise both `showCancel` and an event
  // are needed, or the result is falsy and no button appears.
  const cancel = item.onCancel ?? (showCancel && onCancelIPCEvent && (() => sendIPCEvent(onCancelIPCEvent)));

  // A label that already ends in a dot or an ellipsis stays as it is, while "Compressing files"
  // becomes "Compressing files…". Without `progress` the bar shows stripes, unless `stripes` says
  // otherwise.
  return (
    <div className={styles.item} role="group" aria-label={label}>
      <div className={styles.line}>
        <span className={styles.label}>{label && (/[.…]$/.test(label) ? label : `${label}…`)}</span>
        {count !== undefined && count > 1 && `${position} of ${count}`}
      </div>
      <ProgressBar progress={progress} stripes={item.stripes ?? progress === undefined} aria-label={label} />
      <div className={styles.line}>
        <div className={styles.details}>
          {progressText && <p data-truncated={item.truncateProgressText}>{progressText}</p>}
          {itemSize !== undefined && (
            <p>
              {downloaded ?? 0} of {itemSize} MB
            </p>
          )}
          {timeStampText && (
            <p>
              {timeStampText} <time>{DateUtils.formatHourMinute(timeStamp)}</time>
            </p>
          )}
        </div>
        {cancel && <TextButton onClick={cancel}>{item.cancelText ?? "Cancel"}</TextButton>}
      </div>
    </div>
  );
}

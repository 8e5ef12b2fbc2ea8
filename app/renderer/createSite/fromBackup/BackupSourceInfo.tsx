import { useState } from "react";
import { storageProviderNames } from "../../../shared/constants/backup.ts";
import { DateUtils } from "../../../shared/helpers/DateUtils.ts";
import type { BackupMetadata } from "../../../shared/types/BackupMetadata.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import styles from "./fromBackup.module.css";

/** The backup that a new site is made from. */
export function BackupSourceInfo({ backupMetadata }: { backupMetadata: BackupMetadata }) {
  const { siteName, provider, timestamp, note } = backupMetadata;
  const [showsDescription, setShowsDescription] = useState(false);
  const day = DateUtils.formatShortMonthDayYear(timestamp);
  return (
    <div className={styles.source}>
      {siteName && <strong>{siteName}</strong>}
      <p className={styles.facts}>
        <span>{storageProviderNames[provider]}</span>
        {day && (
          <time dateTime={timestamp}>
            {day} {DateUtils.formatHourMinute(timestamp)}
          </time>
        )}
        {note && (
          <TextButton inline aria-expanded={showsDescription} onClick={() => setShowsDescription(!showsDescription)}>
            {showsDescription ? "Hide description" : "Show description"}
          </TextButton>
        )}
      </p>
      {showsDescription && <p className={styles.note}>{note}</p>}
    </div>
  );
}

import { type CSSProperties, useEffect, useState } from "react";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import styles from "./AddonProgress.module.css";

interface AddonProgressProps {
  /** The add-on's name on the channel with its progress. */
  id: string;
  /** Says what is being done. */
  label: string;
}

/** How much of an add-on's package has arrived. */
export function AddonProgress({ id, label }: AddonProgressProps) {
  const [fraction, setFraction] = useState(0);
  useEffect(() => onIPCEvent(`addonInstaller.${id}.update`, setFraction), [id]);
  const percent = Math.round(fraction * 100);
  return (
    <span className={styles.progress}>
      <span
        className={styles.ring}
        style={{ "--done": `${percent}%` } as CSSProperties}
        role="progressbar"
        aria-label={label}
        aria-valuenow={percent}
      />
      {label}
    </span>
  );
}

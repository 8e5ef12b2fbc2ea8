import { useState } from "react";
import styles from "./Avatar.module.css";

interface AvatarProps {
  /** Shown if there is no picture, or if it can't be loaded. */
  initials?: string | undefined;
  url?: string | undefined;
}

/** The same initials always get the same colour. */
function chooseColor(initials = ""): "yellow" | "pink" | "purple" {
  const sum = (initials.charCodeAt(0) || 0) + (initials.charCodeAt(1) || 0);
  return (["yellow", "pink", "purple"] as const)[sum % 3]!;
}

/** Stands beside the user's name, or in a control that is named after the user. */
export function Avatar({ initials, url }: AvatarProps) {
  const [missingUrl, setMissingUrl] = useState<string>();
  return (
    <span className={styles.avatar} data-color={chooseColor(initials)}>
      {url && url !== missingUrl ? <img src={url} alt="" onError={() => setMissingUrl(url)} /> : initials}
    </span>
  );
}

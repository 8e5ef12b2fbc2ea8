import { Minus, Plus } from "lucide-react";
import { Icon } from "../../../_components/Icon.tsx";
import styles from "./DezorOzizViewer.module.css";

const marks = { add: { icon: Plus, text: "to add" }, rm: { icon: Minus, text: "to delete" } };

interface ChangeCountProps {
  change: keyof typeof marks;
  /** Without it, there is only the mark. */
  count?: number;
}

/** How many files a transfer adds or deletes. */
export function ChangeCount({ change, count }: ChangeCountProps) {
  const { icon, text } = marks[change];
  return (
    <span className={styles.change} data-change={change} role="img" aria-label={`${count ?? ""} ${text}`.trim()}>
      <Icon of={icon} size={14} />
      {count}
    </span>
  );
}

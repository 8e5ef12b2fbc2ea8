import type { Ref } from "react";
import { DragIcon } from "../../_components/icons/icons.tsx";
import styles from "./DragPreview.module.css";

interface DragPreviewProps {
  ref: Ref<HTMLElement>;
  name: string;
  /** Shown as a badge if there are several. */
  count?: number;
}

/** The picture beside the pointer during a drag. Stays hidden itself, because the browser gets a copy. */
export function DragPreview({ ref, name, count = 1 }: DragPreviewProps) {
  return (
    <span ref={ref} className={styles.picture} hidden aria-hidden>
      <DragIcon />
      <span className={styles.name}>{name}</span>
      {count > 1 && <span className={styles.count}>{count}</span>}
    </span>
  );
}

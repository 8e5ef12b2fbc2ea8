import type { ReactNode } from "react";
import { BigLoader } from "../_components/feedback/BigLoader.tsx";
import styles from "./LoadedTable.module.css";

/** Fills its column with a table. While the rows are loading, the header stays in its place. */
export function LoadedTable({ isLoading, children }: { isLoading: boolean; children: ReactNode }) {
  return (
    <div className={styles.area}>
      {children}
      {isLoading && (
        <div className={styles.loader}>
          <BigLoader />
        </div>
      )}
    </div>
  );
}

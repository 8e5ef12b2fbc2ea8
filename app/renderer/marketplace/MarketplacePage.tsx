import type { ReactNode } from "react";
import styles from "./Marketplace.module.css";

interface MarketplacePageProps {
  /** Stays in place while the rest scrolls. */
  top?: ReactNode;
  children: ReactNode;
}

export function MarketplacePage({ top, children }: MarketplacePageProps) {
  return (
    <>
      {top}
      <div className={styles.body}>{children}</div>
    </>
  );
}

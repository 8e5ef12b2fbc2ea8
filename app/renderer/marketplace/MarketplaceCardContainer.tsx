import type { ReactNode } from "react";
import styles from "./MarketplaceCard.module.css";

interface MarketplaceCardContainerProps {
  /** Rows are horizontal cards. */
  direction?: "vertical" | "horizontal";
  children: ReactNode;
}

export function MarketplaceCardContainer({ direction = "vertical", children }: MarketplaceCardContainerProps) {
  return (
    <ul className={styles.cards} data-direction={direction}>
      {children}
    </ul>
  );
}

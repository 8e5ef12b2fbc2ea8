import type { ReactNode } from "react";
import styles from "../_components/lists/cards.module.css";

interface MarketplaceCardContainerProps {
  /** Rows are horizontal cards. */
  direction?: "vertical" | "horizontal";
  children: ReactNode;
}

export function MarketplaceCardContainer({ direction = "vertical", children }: MarketplaceCardContainerProps) {
  return <ul className={direction === "vertical" ? styles.cards : undefined}>{children}</ul>;
}

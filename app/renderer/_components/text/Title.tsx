/*
 * Renders a heading, by default a large `h2`. Id, label and children reach the element through the
 * spread, so new props do too.
 */
import type { ReactNode } from "react";
import styles from "./text.module.css";

interface TitleProps {
  /** The heading level. It doesn't change the size. */
  tag?: "h1" | "h2" | "h3" | "h4" | "h5" | "h6";
  size?: "medium" | "large" | "extra-large";
  id?: string;
  "aria-label"?: string;
  children: ReactNode;
}

export function Title({ tag: Tag = "h2", size = "large", ...title }: TitleProps) {
  return <Tag {...title} className={styles.title} data-size={size} />;
}

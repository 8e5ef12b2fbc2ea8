import type { PointerEventHandler, ReactNode } from "react";
import styles from "./text.module.css";

export interface TextBaseProps {
  tag?: "span" | "p" | "div" | "strong";
  /** Small for explanations, extra small for dates and other small print. */
  size?: "default" | "small" | "extra-small";
  bold?: boolean;
  dimmed?: boolean;
  /** Keeps the text on one line and cuts it off with an ellipsis. */
  ellipsis?: boolean;
  /** For values that a user may want to copy. */
  selectable?: boolean;
  id?: string;
  onPointerEnter?: PointerEventHandler<HTMLElement>;
  children: ReactNode;
}

/** Text in one of the application's sizes and colours. */
export function TextBase(props: TextBaseProps) {
  const { tag: Tag = "span", size, bold, dimmed, ellipsis, selectable, ...text } = props;
  return (
    <Tag
      {...text}
      className={styles.text}
      data-size={size}
      data-bold={bold}
      data-dimmed={dimmed}
      data-ellipsis={ellipsis}
      data-selectable={selectable}
    />
  );
}

import type { ComponentProps } from "react";
import styles from "./buttons.module.css";

export interface ButtonProps extends Omit<ComponentProps<"button">, "className" | "style"> {
  /** Large in modals and in the steps that create a site. */
  size?: "default" | "large";
}

export function Button({ size, children, ...button }: ButtonProps) {
  return (
    <button type="button" {...button} className={styles.plain} data-size={size}>
      <span className={styles.label}>{children}</span>
    </button>
  );
}

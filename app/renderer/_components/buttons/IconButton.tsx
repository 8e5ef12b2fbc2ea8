import type { ComponentProps, ReactNode } from "react";
import styles from "./buttons.module.css";

export interface IconButtonProps extends Omit<ComponentProps<"button">, "className" | "style" | "children"> {
  icon: ReactNode;
  "aria-label": string;
}

export function IconButton({ icon, ...button }: IconButtonProps) {
  return (
    <button type="button" {...button} className={styles.icon}>
      {icon}
    </button>
  );
}

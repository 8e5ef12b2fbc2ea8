import type { LucideIcon } from "lucide-react";
import { Icon } from "../Icon.tsx";
import type { ButtonProps } from "./Button.tsx";
import styles from "./buttons.module.css";

export interface IconButtonProps extends Omit<ButtonProps, "size" | "children" | "title"> {
  icon: LucideIcon;
  "aria-label": string;
}

export function IconButton({ icon, ...button }: IconButtonProps) {
  return (
    <button type="button" title={button["aria-label"]} {...button} className={styles.icon}>
      <Icon of={icon} />
    </button>
  );
}

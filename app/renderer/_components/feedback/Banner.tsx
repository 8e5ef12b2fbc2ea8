import { CircleAlert, CircleCheck, Info, TriangleAlert, type LucideIcon } from "lucide-react";
import { createContext, use, type ReactNode } from "react";
import { Button } from "../buttons/Button.tsx";
import { Close } from "../buttons/Close.tsx";
import { Icon } from "../Icon.tsx";
import styles from "./Banner.module.css";

export interface BannerProps {
  variant?: "success" | "error" | "warning" | "neutral";
  icon?: LucideIcon;
  buttonText?: string | undefined;
  /** Without an action there is no button. */
  buttonOnClick?: (() => void) | undefined;
  /** Adds the close control. */
  onDismiss?: (() => void) | undefined;
  /** Its title is `strong`. */
  children: ReactNode;
}

/** What leads to the other banners, where there are some. */
export const BannerSteps = createContext<ReactNode>(null);

const icons = { success: CircleCheck, error: CircleAlert, warning: TriangleAlert, neutral: Info };

/** News about the whole page, at its top. */
export function Banner({ variant = "success", icon = icons[variant], children, ...banner }: BannerProps) {
  const { buttonText, buttonOnClick, onDismiss } = banner;
  return (
    <div className={styles.banner} data-variant={variant} role={variant === "error" ? "alert" : "status"}>
      <Icon of={icon} />
      <p>{children}</p>
      {use(BannerSteps)}
      {buttonText && buttonOnClick && <Button onClick={buttonOnClick}>{buttonText}</Button>}
      {onDismiss && <Close aria-label="Dismiss message" onClick={onDismiss} />}
    </div>
  );
}

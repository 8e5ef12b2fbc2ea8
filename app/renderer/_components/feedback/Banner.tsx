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
  /** The button is only shown if this is set. */
  buttonOnClick?: (() => void) | undefined;
  /** Adds a close button. */
  onDismiss?: (() => void) | undefined;
  /** Put the title into a `strong` element. */
  children: ReactNode;
}

/** The buttons that lead to the other banners, if there are any. */
export const BannerSteps = createContext<ReactNode>(null);

const icons = { success: CircleCheck, error: CircleAlert, warning: TriangleAlert, neutral: Info };

/** A message about the whole page, shown at its top. */
export function Banner({ variant = "success", icon = icons[variant], children, ...banner }: BannerProps) {
  const { buttonText, buttonOnClick, onDismiss } = banner;
  return (
    <div className={styles.banner} data-variant={variant} role={variant === "error" ? "alert" : "status"}>
      <Icon of={icon} />
      <p>{children}</p>
      {buttonText && buttonOnClick && <Button onClick={buttonOnClick}>{buttonText}</Button>}
      {/* After the button, so that it never comes to where the arrow was that somebody is clicking. */}
      {use(BannerSteps)}
      {onDismiss && <Close aria-label="Dismiss message" onClick={onDismiss} />}
    </div>
  );
}

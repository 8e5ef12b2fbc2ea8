import { useImperativeHandle, useLayoutEffect, useRef, type ComponentProps, type ReactNode } from "react";
import { SpinnerIcon } from "../icons/SpinnerIcon.tsx";
import styles from "./buttons.module.css";

interface LabelProps {
  leftIcon?: ReactNode;
  rightIcon?: ReactNode;
  children?: ReactNode;
}

export interface ButtonProps extends Omit<ComponentProps<"button">, "className" | "style" | "children">, LabelProps {
  /** Shows a spinner in place of the icon and ignores clicks. The button keeps the focus. */
  busy?: boolean;
  /** Large in modals and in the steps that create a site. */
  size?: "default" | "large" | undefined;
}

export interface LinkProps extends LabelProps, Pick<ComponentProps<"a">, "id" | "aria-label" | "onClick"> {
  href: string;
  disabled?: boolean | undefined;
}

interface Look {
  className: string | undefined;
  size?: string | undefined;
  "data-intent"?: string | undefined;
}

/** The base of all buttons with a label. */
export function LabelledButton(props: Omit<ButtonProps, "size"> & Look) {
  const { ref, size, leftIcon, rightIcon, busy, children, ...button } = props;
  const element = useRef<HTMLButtonElement>(null);
  const restWidth = useRef(0);
  useImperativeHandle(ref, () => element.current!, []);

  // "Starting" is shorter than "Start site". Keep the width, so that nothing beside the button moves.
  useLayoutEffect(() => {
    const button = element.current!;
    button.style.minWidth = busy ? `${restWidth.current}px` : "";
    if (busy) return;
    // Measuring the width here would make the browser lay out the whole page for each button.
    const observer = new ResizeObserver(([entry]) => {
      restWidth.current = entry!.borderBoxSize[0]!.inlineSize;
    });
    observer.observe(button, { box: "border-box" });
    return () => observer.disconnect();
  }, [busy]);

  return (
    <button
      type="button"
      {...button}
      ref={element}
      data-size={size}
      aria-disabled={busy || undefined}
      onClick={busy ? (event) => event.preventDefault() : button.onClick}
    >
      {busy && !rightIcon ? <SpinnerIcon /> : leftIcon}
      <span className={styles.label}>{children}</span>
      {busy && rightIcon ? <SpinnerIcon /> : rightIcon}
    </button>
  );
}

/** A link that looks like a button. */
export function LabelledLink({ size, leftIcon, rightIcon, children, href, disabled, ...link }: LinkProps & Look) {
  return (
    <a
      {...link}
      data-size={size}
      href={disabled ? undefined : href}
      role={disabled ? "link" : undefined}
      aria-disabled={disabled}
    >
      {leftIcon}
      <span className={styles.label}>{children}</span>
      {rightIcon}
    </a>
  );
}

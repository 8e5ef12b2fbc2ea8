import { useEffect, useLayoutEffect, useRef, type CSSProperties } from "react";
import styles from "./menus.module.css";
import { useBorrowedFocus } from "./useBorrowedFocus.ts";

interface GroundProps {
  isOpen: boolean;
  /** Height at the top of the window that stays clickable. */
  freeAbove?: string | undefined;
  onDismiss: () => void;
}

/** Catches clicks outside an open menu, so that they only close the menu. Render this before the menu. */
export function Ground({ isOpen, freeAbove, onDismiss }: GroundProps) {
  const ground = useRef<HTMLDivElement>(null);
  useBorrowedFocus(isOpen);
  useLayoutEffect(() => {
    ground.current?.togglePopover(isOpen);
  }, [isOpen]);

  useEffect(() => {
    if (!isOpen) return;
    window.addEventListener("blur", onDismiss);
    window.addEventListener("resize", onDismiss);
    return () => {
      window.removeEventListener("blur", onDismiss);
      window.removeEventListener("resize", onDismiss);
    };
  }, [isOpen, onDismiss]);

  return (
    <div
      ref={ground}
      popover="manual"
      className={styles.ground}
      style={{ "--free-above": freeAbove } as CSSProperties}
      onMouseDown={(event) => {
        event.preventDefault();
        onDismiss();
      }}
    />
  );
}

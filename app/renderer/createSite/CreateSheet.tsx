import { useEffect, useRef, useState, type ReactNode } from "react";
import { Close } from "../_components/buttons/Close.tsx";
import type { IconButtonProps } from "../_components/buttons/IconButton.tsx";
import { Window } from "../_page/Window.tsx";
import { useEscapeToClose } from "../_hooks/useEscapeToClose.ts";
import { useFocusTrap } from "../_hooks/useFocusTrap.ts";
import styles from "./CreateSheet.module.css";

interface CreateSheetProps {
  /** For screen readers. */
  name: string;
  /** Shown at the lower edge, usually the steps. */
  bar: ReactNode;
  closeButton?: Partial<IconButtonProps>;
  onClose: () => void;
  children: ReactNode;
}

/** A sheet above the page, for the steps that create a site. */
export function CreateSheet({ name, bar, closeButton, onClose, children }: CreateSheetProps) {
  const sheet = useRef<HTMLDivElement>(null);
  const [focusBefore] = useState(() => document.activeElement);
  // After a click, neither a ring nor a tooltip may appear when the sheet is gone.
  const [focusVisible] = useState(() => document.activeElement?.matches(":focus-visible") ?? false);
  useFocusTrap({ ref: sheet, isActive: true, coversPage: true });
  // Open menus and dialogs keep this key to themselves.
  useEscapeToClose(onClose, true);
  useEffect(() => {
    return () => {
      if (focusBefore instanceof HTMLElement) focusBefore.focus({ preventScroll: true, focusVisible });
    };
  }, [focusBefore, focusVisible]);

  return (
    <Window className={styles.veil} BackdropBlur FlexColumn FadeIn>
      <div
        ref={sheet}
        className={styles.sheet}
        role="dialog"
        aria-modal="true"
        aria-label={name}
        // A key that is still down from the step before must not answer this one.
        onKeyDownCapture={(event) => {
          if (event.key === "Enter" && event.repeat) event.preventDefault();
        }}
      >
        <div className={styles.content}>{children}</div>
        {bar && <div className={styles.bar}>{bar}</div>}
        <div className={styles.close}>
          <Close aria-label={`Close ’${name}’`} {...closeButton} onClick={onClose} />
        </div>
      </div>
    </Window>
  );
}

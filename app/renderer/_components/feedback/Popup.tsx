import { useEffect, useLayoutEffect, useRef, type ReactNode } from "react";
import { usePresence } from "../usePresence.ts";
import styles from "./Popup.module.css";
import { usePlacedPopover, type Place } from "./usePlacedPopover.ts";

interface PopupProps extends Partial<Place> {
  isOpen: boolean;
  /** Called on a click on the element, on a press elsewhere, and on Escape. */
  onToggle: (isOpen: boolean) => void;
  /** If true, clicks on the element do nothing. */
  disabled?: boolean;
  "aria-label": string;
  content: ReactNode;
  /** A single element, which the panel points to. */
  children: ReactNode;
}

/** A small panel of details about an element, with a tail that points to it. */
export function Popup(props: PopupProps) {
  const { isOpen, onToggle, disabled, position = "top", offset = [0, 10], content, children } = props;
  const around = useRef<HTMLSpanElement>(null);
  const popup = useRef<HTMLDivElement>(null);
  const tail = useRef<HTMLSpanElement>(null);
  const isPresent = usePresence(isOpen, popup);

  // Whoever is in the panel when it closes goes on from the element.
  useLayoutEffect(() => {
    const trigger = around.current?.firstElementChild;
    if (isOpen || !popup.current?.contains(document.activeElement)) return;
    if (trigger instanceof HTMLElement) trigger.focus();
  }, [isOpen]);
  usePlacedPopover(isOpen, popup, around, { position, offset }, tail);

  useLayoutEffect(() => {
    const element = around.current?.firstElementChild;
    element?.setAttribute("aria-haspopup", "dialog");
    element?.setAttribute("aria-expanded", String(isOpen));
  }, [isOpen]);

  useEffect(() => {
    if (!isOpen) return;
    const handlePress = (event: PointerEvent) => {
      if (!around.current?.contains(event.target as Node)) onToggle(false);
    };
    const handleKey = (event: KeyboardEvent) => {
      if (event.key === "Escape") onToggle(false);
    };
    window.addEventListener("pointerdown", handlePress, true);
    window.addEventListener("keydown", handleKey, true);
    return () => {
      window.removeEventListener("pointerdown", handlePress, true);
      window.removeEventListener("keydown", handleKey, true);
    };
  }, [isOpen, onToggle]);

  return (
    <span
      ref={around}
      className={styles.around}
      onClick={(event) => {
        if (!disabled && !popup.current?.contains(event.target as Node)) onToggle(!isOpen);
      }}
    >
      {children}
      {isPresent && (
        <div ref={popup} popover="manual" role="dialog" aria-label={props["aria-label"]} className={styles.popup}>
          {content}
          <span ref={tail} className={styles.tail} />
        </div>
      )}
    </span>
  );
}

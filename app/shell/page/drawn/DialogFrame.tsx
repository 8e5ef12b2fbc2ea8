import type { LucideIcon } from "lucide-react";
import { useEffect, useId, useLayoutEffect, useRef, type KeyboardEvent, type ReactNode, type RefObject } from "react";
import { Close } from "../../../renderer/_components/buttons/Close.tsx";
import { Icon } from "../../../renderer/_components/Icon.tsx";
import { usePresence } from "../../../renderer/_components/usePresence.ts";
import styles from "./DialogFrame.module.css";

interface DialogFrameProps {
  isOpen: boolean;
  /** An alert interrupts; screen readers then also read the element that `describedBy` names. */
  role?: "dialog" | "alertdialog";
  title: string;
  icon?: { of: LucideIcon; type: "info" | "question" | "warning" | "error" } | undefined;
  describedBy?: string;
  size?: "wide";
  firstFocus: RefObject<HTMLElement | null>;
  /** Escape or the close control. */
  onCancel: () => void;
  /** False where the control would do the same as the only button. */
  hasClose?: boolean;
  onGone?: () => void;
  children: ReactNode;
}

/**
 * The frame of all dialogs of the layer. As a modal `dialog` element it lies above all else in the page, makes the rest
 * inert and gives the focus back at its end.
 */
export function DialogFrame(props: DialogFrameProps) {
  const { isOpen, role = "dialog", title, icon, describedBy, size, firstFocus, onCancel, onGone } = props;
  const veil = useRef<HTMLDialogElement>(null);
  const titleId = useId();
  const isPresent = usePresence(isOpen, veil);

  useLayoutEffect(() => {
    const dialog = veil.current;
    if (!isOpen) return dialog?.close();
    if (!dialog) return;
    dialog.showModal();
    if (document.body.dataset.window === "dialog" && !dialog.parentElement?.closest("dialog")) fillWindow(dialog);
    firstFocus.current?.focus();
  }, [isOpen, firstFocus]);

  useEffect(() => {
    if (!isPresent) onGone?.();
  }, [isPresent, onGone]);

  const handleKey = (event: KeyboardEvent) => {
    // Keys that mean something here must mean nothing to the page below.
    event.stopPropagation();
    if (event.key === "Escape") {
      event.preventDefault();
      onCancel();
    } else if (event.repeat && [" ", "Enter"].includes(event.key) && event.target instanceof HTMLButtonElement) {
      // A key held down since before the dialog opened is no answer to it.
      event.preventDefault();
    } else if (event.key === "Tab" && veil.current) {
      const stops = [...veil.current.querySelectorAll<HTMLElement>("button, input, [tabindex]")].filter(
        (stop) => stop.tabIndex >= 0 && stop.checkVisibility() && !stop.matches(":disabled"),
      );
      const [from, to] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
      if (document.activeElement === from) {
        event.preventDefault();
        to?.focus();
      }
    }
  };

  if (!isPresent) return null;
  return (
    <dialog
      ref={veil}
      role={role}
      aria-labelledby={titleId}
      aria-describedby={describedBy}
      className={styles.veil}
      onKeyDown={handleKey}
      // The browser may ask for the end of a dialog too, or just end it. A dialog inside this one is not meant.
      onCancel={(event) => {
        event.preventDefault();
        if (event.target === event.currentTarget) onCancel();
      }}
      onClose={(event) => {
        if (isOpen && event.target === event.currentTarget && !event.currentTarget.open) onCancel();
      }}
      onMouseDown={(event) => {
        if (event.target === event.currentTarget) event.preventDefault();
      }}
    >
      <div className={styles.panel} data-size={size} tabIndex={-1}>
        {icon && (
          <span className={styles.icon} data-type={icon.type}>
            <Icon of={icon.of} />
          </span>
        )}
        <h2 className={styles.title} id={titleId}>
          {title}
        </h2>
        {props.hasClose !== false && (
          <div className={styles.close}>
            <Close aria-label="Close" onClick={onCancel} />
          </div>
        )}
        {props.children}
      </div>
    </dialog>
  );
}

/** In a window of its own the dialog gives the window its title and the size that it would have above a page. */
function fillWindow(dialog: HTMLDialogElement): void {
  const panel = dialog.firstElementChild!;
  dialog.style.width = dialog.style.height = "1000px";
  const { width, height } = panel.getBoundingClientRect();
  dialog.removeAttribute("style");
  dialog.dataset.fillsWindow = "";
  document.title = panel.querySelector("h2")?.textContent ?? "";
  window.resizeTo(width + window.outerWidth - window.innerWidth, height + window.outerHeight - window.innerHeight);
}

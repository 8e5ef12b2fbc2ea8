import type { LucideIcon } from "lucide-react";
import { useEffect, useId, useLayoutEffect, useRef, type KeyboardEvent, type ReactNode, type RefObject } from "react";
import { Close } from "../buttons/Close.tsx";
import { Icon } from "../Icon.tsx";
import { usePresence } from "../usePresence.ts";
import styles from "./DialogFrame.module.css";

export interface DialogFrameProps {
  isOpen: boolean;
  /** An alert interrupts; screen readers then also read the element that `describedBy` names. */
  role?: "dialog" | "alertdialog";
  title: ReactNode;
  /** Its level in the page, which says nothing about its size. */
  titleTag?: "h1" | "h2" | "h3" | undefined;
  /** The title then only names the dialog for screen readers. */
  hideTitle?: boolean | undefined;
  icon?: { of: LucideIcon; type: "info" | "question" | "warning" | "error" } | undefined;
  describedBy?: string;
  size?: "wide";
  /** Otherwise the first text field, or the last button where there is none. */
  firstFocus?: RefObject<HTMLElement | null> | undefined;
  /** By the close control, Escape or a click beside the dialog. */
  onCancel: () => void;
  /** False where the control would do the same as the only button. */
  hasClose?: boolean;
  closesOnEscape?: boolean | undefined;
  closesOnOverlayClick?: boolean | undefined;
  onGone?: (() => void) | undefined;
  children?: ReactNode;
}

const TEXT_FIELDS = "input:enabled:not([type=checkbox], [type=radio]), textarea:enabled";

/**
 * The frame of all dialogs. As a modal `dialog` element it lies above all else in the page, makes the rest inert and
 * gives the focus back at its end.
 */
export function DialogFrame(props: DialogFrameProps) {
  const { isOpen, role = "dialog", title, titleTag: Title = "h2", icon, describedBy, size, firstFocus } = props;
  const { onCancel, hasClose = true, closesOnEscape = true, closesOnOverlayClick = false, onGone } = props;
  const veil = useRef<HTMLDialogElement>(null);
  const isPressOutside = useRef(false);
  const titleId = useId();
  const isPresent = usePresence(isOpen, veil);

  useLayoutEffect(() => {
    const dialog = veil.current;
    if (!isOpen) return dialog?.close();
    if (!dialog) return;
    dialog.showModal();
    if (document.body.dataset.window === "dialog" && !dialog.parentElement?.closest("dialog")) fillWindow(dialog);
    const first = firstFocus?.current ?? dialog.querySelector<HTMLElement>(TEXT_FIELDS);
    (
      first ??
      [...dialog.querySelectorAll<HTMLElement>("button:enabled")].at(-1) ??
      dialog.querySelector<HTMLElement>("[tabindex]")
    )?.focus();
  }, [isOpen, firstFocus]);

  useEffect(() => {
    if (!isPresent) onGone?.();
  }, [isPresent, onGone]);

  const handleKey = (event: KeyboardEvent) => {
    // Keys that mean something here must mean nothing to the page below.
    event.stopPropagation();
    if (event.key === "Escape") {
      event.preventDefault();
      if (closesOnEscape) onCancel();
    } else if (event.repeat && [" ", "Enter"].includes(event.key) && event.target instanceof HTMLButtonElement) {
      // A key held down since before the dialog opened is no answer to it.
      event.preventDefault();
    } else if (event.key === "Tab" && veil.current) {
      const stops = [...veil.current.querySelectorAll<HTMLElement>("a, button, input, textarea, [tabindex]")].filter(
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
        if (event.target === event.currentTarget && closesOnEscape) onCancel();
      }}
      onClose={(event) => {
        if (isOpen && event.target === event.currentTarget && !event.currentTarget.open) onCancel();
      }}
      onMouseDown={(event) => {
        isPressOutside.current = event.target === event.currentTarget;
        if (isPressOutside.current) event.preventDefault();
      }}
      // A press that began in a field and ended beside the dialog selects text.
      onClick={(event) => {
        if (closesOnOverlayClick && isPressOutside.current && event.target === event.currentTarget) onCancel();
      }}
    >
      <div className={styles.panel} data-size={size} tabIndex={-1}>
        {icon && (
          <span className={styles.icon} data-type={icon.type}>
            <Icon of={icon.of} />
          </span>
        )}
        <Title className={styles.title} id={titleId} hidden={props.hideTitle}>
          {title}
        </Title>
        {hasClose && (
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

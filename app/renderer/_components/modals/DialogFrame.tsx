import type { LucideIcon } from "lucide-react";
import { useEffect, useId, useLayoutEffect, useRef, type KeyboardEvent, type ReactNode, type RefObject } from "react";
import { Close } from "../buttons/Close.tsx";
import { Icon } from "../Icon.tsx";
import { usePresence } from "../usePresence.ts";
import styles from "./DialogFrame.module.css";

export interface DialogFrameProps {
  isOpen: boolean;
  /** Use "alertdialog" to interrupt the user. Screen readers then also read the element that `describedBy` names. */
  role?: "dialog" | "alertdialog";
  title: ReactNode;
  /** The heading level. It doesn't change the size. */
  titleTag?: "h1" | "h2" | "h3" | undefined;
  /** Shows the title to screen readers only. */
  hideTitle?: boolean | undefined;
  icon?: { of: LucideIcon; type: "info" | "question" | "warning" | "error" } | undefined;
  describedBy?: string;
  /** Use "medium" for long texts. */
  size?: "medium" | "wide" | undefined;
  /** Gets the focus at first. By default, that is the first text field, or the last button if there is no field. */
  firstFocus?: RefObject<HTMLElement | null> | undefined;
  /** Called on the close button, on Escape, and on a click outside the dialog. */
  onCancel: () => void;
  /** Set this to false if the close button would do the same as the dialog's only button. */
  hasClose?: boolean;
  closesOnEscape?: boolean | undefined;
  closesOnOverlayClick?: boolean | undefined;
  onGone?: (() => void) | undefined;
  children?: ReactNode;
}

const TEXT_FIELDS = "input:enabled:not([type=checkbox], [type=radio]), textarea:enabled";

/**
 * The frame of all dialogs. It is a modal `dialog` element, so the browser shows it above the page, makes the page
 * inert, and restores the focus when it closes.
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
    // Keys pressed in a dialog must not reach the page below.
    event.stopPropagation();
    if (event.key === "Escape") {
      event.preventDefault();
      if (closesOnEscape) onCancel();
    } else if (event.repeat && [" ", "Enter"].includes(event.key) && event.target instanceof HTMLButtonElement) {
      // Ignore a key that was already down when the dialog opened. It is no answer.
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
      // The browser can also cancel or close a dialog by itself. Ignore events from dialogs inside this one.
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
      // Selecting text may start in a field and end outside the dialog. That must not close the dialog.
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

/** Sets the title of the dialog's own window, and gives it the size that the dialog would have above a page. */
function fillWindow(dialog: HTMLDialogElement): void {
  const panel = dialog.firstElementChild!;
  dialog.style.width = dialog.style.height = "1000px";
  const { width, height } = panel.getBoundingClientRect();
  dialog.removeAttribute("style");
  dialog.dataset.fillsWindow = "";
  document.title = panel.querySelector("h2")?.textContent ?? "";
  window.resizeTo(width + window.outerWidth - window.innerWidth, height + window.outerHeight - window.innerHeight);
}

/*
 * Keeps the window's modals in one module-level list, which `TarnModal` changes from anywhere and
 * `ModalContainer` draws. Opening first closes the modal that is open, then adds the new one under
 * a fresh id. Closing and removing are separate steps: a closed modal stays rendered with `isOpen`
 * false until its frame calls `onGone`.
 */
import { useSyncExternalStore, type ReactNode } from "react";
import { ShownBoundary } from "../ShownBoundary.tsx";
import { ShownList } from "../ShownList.ts";
import { DialogFrame, type DialogFrameProps } from "./DialogFrame.tsx";
import styles from "./TarnModal.module.css";

export interface TarnModalOptions extends Pick<
  DialogFrameProps,
  "title" | "titleTag" | "hideTitle" | "icon" | "size" | "firstFocus"
> {
  content: ReactNode;
  hideCloseIcon?: boolean;
  shouldCloseOnEsc?: boolean;
  shouldCloseOnOverlayClick?: boolean;
  /** Called once, whatever closes the modal. */
  onClose?: () => void;
}

const modals = new ShownList<TarnModalOptions>();
/**
 * Counts up and never back, so a replaced modal that is still rendered and its successor have
 * different keys, such as "1" and "2".
 */
let openedCount = 0;

function findOpen() {
  return modals.getItems().find((modal) => modal.isOpen);
}

function close(id: string, { onClose }: TarnModalOptions): void {
  // Comes before the callback, so that an `onClose` which opens another modal doesn't find this
  // one still open.
  modals.close(id);
  onClose?.();
}

function openModal(options: TarnModalOptions): void {
  const replaced = findOpen();
  if (replaced) close(replaced.id, replaced.content);
  modals.show(String(++openedCount), options);
}

function closeModal(): void {
  const open = findOpen();
  if (!open) throw new Error("No modal is open.");
  close(open.id, open.content);
}

/** The window's only modal. `open` replaces a modal that is already open. `onRequestClose` throws if none is open. */
export const TarnModal = { open: openModal, onRequestClose: closeModal };

/** Renders the modal. Use it once per window, inside all the providers that the contents of modals need. */
export function ModalContainer() {
  // Both functions are passed without their object, so they must work unbound. `getItems` has to
  // return the same array until the list changes, or React would keep rendering.
  const shown = useSyncExternalStore(modals.subscribe, modals.getItems);
  return (
    <div id="popup-container">
      {shown.map(({ id, isOpen, content: modal }) => (
        <ShownBoundary
          key={id}
          onFailure={() => {
            close(id, modal);
            // Removes the modal directly instead of waiting for `onGone` from a frame that failed.
            modals.remove(id);
          }}
        >
          <DialogFrame
            isOpen={isOpen}
            title={modal.title}
            titleTag={modal.titleTag}
            hideTitle={modal.hideTitle}
            icon={modal.icon}
            size={modal.size}
            firstFocus={modal.firstFocus}
            hasClose={!modal.hideCloseIcon}
            closesOnEscape={modal.shouldCloseOnEsc}
            closesOnOverlayClick={modal.shouldCloseOnOverlayClick ?? true}
            onCancel={() => close(id, modal)}
            onGone={() => modals.remove(id)}
          >
            <div className={styles.content}>{modal.content}</div>
          </DialogFrame>
        </ShownBoundary>
      ))}
    </div>
  );
}

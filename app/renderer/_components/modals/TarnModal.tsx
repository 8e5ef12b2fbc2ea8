import { useSyncExternalStore, type ReactNode } from "react";
import { ShownBoundary } from "../ShownBoundary.tsx";
import { ShownList } from "../ShownList.ts";
import { DialogFrame, type DialogFrameProps } from "./DialogFrame.tsx";
import styles from "./TarnModal.module.css";

export interface TarnModalOptions extends Pick<
  DialogFrameProps,
  "title" | "titleTag" | "hideTitle" | "icon" | "firstFocus"
> {
  content: ReactNode;
  hideCloseIcon?: boolean;
  shouldCloseOnEsc?: boolean;
  shouldCloseOnOverlayClick?: boolean;
  /** Once, whoever closes it. */
  onClose?: () => void;
}

const modals = new ShownList<TarnModalOptions>();
let openedCount = 0;

function findOpen() {
  return modals.getItems().find((modal) => modal.isOpen);
}

function close(id: string, { onClose }: TarnModalOptions): void {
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

/** The one modal of the window: a new one takes its place, and closing it fails when there is none. */
export const TarnModal = { open: openModal, onRequestClose: closeModal };

/** Draws the modal. Stands once in a window, within all that the contents of modals need around them. */
export function ModalContainer() {
  const shown = useSyncExternalStore(modals.subscribe, modals.getItems);
  return (
    <div id="popup-container">
      {shown.map(({ id, isOpen, content: modal }) => (
        <ShownBoundary
          key={id}
          onFailure={() => {
            close(id, modal);
            modals.remove(id);
          }}
        >
          <DialogFrame
            isOpen={isOpen}
            title={modal.title}
            titleTag={modal.titleTag}
            hideTitle={modal.hideTitle}
            icon={modal.icon}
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

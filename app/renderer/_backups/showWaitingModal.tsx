import { ProgressBar } from "../_components/feedback/ProgressBar.tsx";
import { TarnModal } from "../_components/modals/TarnModal.tsx";
import { Text } from "../_components/text/Text.tsx";

/** Shows a modal that only the returned function closes. It leaves alone any modal that has taken its place. */
export function showWaitingModal(title: string, message?: string): () => void {
  let isOpen = true;
  TarnModal.open({
    title,
    hideCloseIcon: true,
    shouldCloseOnEsc: false,
    shouldCloseOnOverlayClick: false,
    content: (
      <>
        {message && <Text dimmed>{message}</Text>}
        <ProgressBar stripes />
      </>
    ),
    onClose: () => {
      isOpen = false;
    },
  });
  return () => {
    if (isOpen) TarnModal.onRequestClose();
  };
}

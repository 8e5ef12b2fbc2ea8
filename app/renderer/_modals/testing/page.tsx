import { createRoot } from "react-dom/client";
import { ModalContainer } from "../../_components/modals/TarnModal.tsx";
import { confirm } from "../confirm.tsx";
import { invokeModal, type ModalContentProps } from "../invokeModal.tsx";
import { prompt } from "../prompt.tsx";
import { selectPrompt } from "../selectPrompt.tsx";

function Content({ onSubmit, onCancel }: ModalContentProps<string>) {
  return (
    <>
      <button onClick={() => onSubmit?.("bread")}>Buy</button>
      <button onClick={onCancel}>Leave</button>
    </>
  );
}

const modals = {
  confirm,
  prompt,
  selectPrompt,
  invokeModal: (options: object) => invokeModal({ title: "Shop", content: [<Content key="1" />, "Fresh"], ...options }),
};

declare global {
  interface Window {
    modals: typeof modals;
    /** The answers of all modals, in order. */
    answers: unknown[];
  }
}

Object.assign(window, { modals, answers: [] });
createRoot(document.getElementById("root")!).render(<ModalContainer />);

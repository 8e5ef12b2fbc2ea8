import { CircleAlert, Settings } from "lucide-react";
import { Children, cloneElement, isValidElement, type ReactElement, type ReactNode } from "react";
import { TarnModal, type TarnModalOptions } from "../_components/modals/TarnModal.tsx";

/** Props that `invokeModal` adds to the components in a modal's content. */
export interface ModalContentProps<Data = unknown> {
  /** Closes the modal and returns what the user has entered. */
  onSubmit?: (data: Data) => void;
  /** Closes the modal without an answer. */
  onCancel?: () => void;
}

export interface ModalOptions extends Omit<TarnModalOptions, "content" | "icon" | "onClose"> {
  content: ReactNode;
  topIcon?: "Exclamation" | "Gear" | undefined;
  topIconColor?: "Green" | "Red" | undefined;
}

export interface ModalAnswer<Data> {
  submitted: boolean;
  data?: Data;
}

const icons = { Exclamation: CircleAlert, Gear: Settings };

/** Shows a modal with any content, and returns how it ended. Replaces a modal that is already open. */
export function invokeModal<Data = unknown>(options: ModalOptions): Promise<ModalAnswer<Data>> {
  const { content, topIcon, topIconColor, ...modal } = options;
  const { promise, resolve } = Promise.withResolvers<ModalAnswer<Data>>();
  let answer: ModalAnswer<Data> = { submitted: false };
  let isOpen = true;
  const close = (ownAnswer: ModalAnswer<Data>) => {
    // While this modal fades out, another one may already be open. That one must stay.
    if (!isOpen) return;
    answer = ownAnswer;
    TarnModal.onRequestClose();
  };
  const contentProps: ModalContentProps<Data> = {
    onSubmit: (data) => close({ submitted: true, data }),
    onCancel: () => close({ submitted: false }),
  };

  TarnModal.open({
    ...modal,
    ...(topIcon && { icon: { of: icons[topIcon], type: topIconColor === "Red" ? "error" : "info" } }),
    content: Children.map(content, (element) => (isComponent(element) ? cloneElement(element, contentProps) : element)),
    onClose: () => {
      isOpen = false;
      resolve(answer);
    },
  });
  return promise;
}

/** Only components get `onSubmit` and `onCancel`. On a DOM element they would be event listeners. */
function isComponent(element: ReactNode): element is ReactElement<ModalContentProps<never>> {
  return isValidElement(element) && typeof element.type !== "string";
}

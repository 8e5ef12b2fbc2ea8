import { defaultImportHelpDocLink } from "../../shared/analytics/helpLinks.ts";
import type { ToastMessage, ToastRequest } from "../../shared/types/ToastRequest.ts";
import { toast } from "../_components/feedback/toast.ts";
import { formatToastMessage } from "./formatToastMessage.tsx";

const defaultMessages: Record<ToastRequest["toastTrigger"], Record<ToastRequest["toastType"], ToastMessage>> = {
  import: {
    success: "Site imported successfully!",
    error: {
      message: "Uh-oh! Unable to import site. See this help doc for more details: ",
      link: defaultImportHelpDocLink,
    },
  },
  backup: {
    success: "Backup completed successfully!",
    error: "Uh-oh! Unable to complete backup. Please try again! ",
  },
  account: {
    success: "Account connected successfully!",
    error: "Uh-oh! Unable to connect the account. Please try again!",
  },
};

/** Shows whether an import, a backup or a sign-in has succeeded. An error stays open while the pointer is on it. */
export function toastHelper({ toastTrigger, toastType, message }: ToastRequest): string {
  if (!Object.hasOwn(defaultMessages, toastTrigger)) {
    throw new Error("Please use an existing toast trigger or create a new one.");
  }
  const content = formatToastMessage(message || defaultMessages[toastTrigger][toastType]);
  return toast({ type: toastType, content, pauseOnHover: toastType === "error" });
}

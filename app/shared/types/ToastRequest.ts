/** Plain text, not markup, so that any process can create one. */
export type ToastMessage = string | { message: string; link: { url: string; text: string } };

/** A message in the main window about the end of a long operation, or of a sign-in. */
export interface ToastRequest {
  toastTrigger: "import" | "backup" | "account";
  toastType: "success" | "error";
  /** Replaces the usual text. */
  message?: ToastMessage | null;
}

/** Never markup, so that any process can make one. */
export type ToastMessage = string | { message: string; link: { url: string; text: string } };

/** Tells in the main window how something long has ended. */
export interface ToastRequest {
  toastTrigger: "import" | "backup";
  toastType: "success" | "error";
  /** In place of the usual words. */
  message?: ToastMessage | null;
}

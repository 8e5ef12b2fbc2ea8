import type { ReactNode } from "react";
import { ShownList } from "../ShownList.ts";

export interface ToastOptions {
  type: "success" | "error";
  content: ReactNode;
  /** A text button at the right end. */
  action?: ReactNode;
  /** Replaces the toast that has the same id. */
  toastId?: string;
  /** Keeps the toast open while the pointer is on it. */
  pauseOnHover?: boolean;
}

export const toasts = new ShownList<ToastOptions>();

/** Shows a message for a few seconds. Pass the returned id to `dismissToast` to close it earlier. */
export function toast(options: ToastOptions): string {
  const id = options.toastId ?? crypto.randomUUID();
  toasts.show(id, options);
  return id;
}

export function dismissToast(toastId: string): void {
  toasts.close(toastId);
}

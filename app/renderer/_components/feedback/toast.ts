import type { ReactNode } from "react";
import { ShownList } from "../ShownList.ts";

export interface ToastOptions {
  type: "success" | "error";
  content: ReactNode;
  /** A text button at the right end. */
  action?: ReactNode;
  /** A toast with the same id is replaced. */
  toastId?: string;
  /** Stays as long as the pointer is on it. */
  pauseOnHover?: boolean;
}

export const toasts = new ShownList<ToastOptions>();

/** Tells what has happened, for a few seconds. Gives the id with which it can be dismissed earlier. */
export function toast(options: ToastOptions): string {
  const id = options.toastId ?? crypto.randomUUID();
  toasts.show(id, options);
  return id;
}

export function dismissToast(toastId: string): void {
  toasts.close(toastId);
}

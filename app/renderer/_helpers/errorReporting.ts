import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";

/** Hands an error to the main process, which reports it if the user has agreed, and gives the id of the report. */
export function captureException(thrown: unknown): string {
  const eventId = crypto.randomUUID();
  const { name, message, stack } = thrown instanceof Error ? thrown : new Error(String(thrown));
  try {
    sendIPCEvent("errorReporting:capture", eventId, { name, message, stack });
  } catch {
    // Failing here would be the next error to report, without end.
  }
  return eventId;
}

/** From now on reports what nobody in this window has caught. */
export function reportWindowErrors(): void {
  window.addEventListener("error", (event) => captureException(event.error ?? event.message));
  window.addEventListener("unhandledrejection", (event) => captureException(event.reason));
}

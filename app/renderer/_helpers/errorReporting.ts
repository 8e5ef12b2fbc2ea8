import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { getLogger } from "../../shared/logging.ts";

/** Sends an error to the main process, which reports it if the user has agreed. Returns the id of the report. */
export function captureException(thrown: unknown): string {
  const eventId = crypto.randomUUID();
  const { name, message, stack } = toError(thrown);
  try {
    sendIPCEvent("errorReporting:capture", eventId, { name, message, stack });
  } catch {
    // An error thrown here would be reported in turn, in an endless loop.
  }
  return eventId;
}

/** Starts to report and log all uncaught errors in this window. */
export function reportWindowErrors(): void {
  const report = (thrown: unknown) => {
    const eventId = captureException(thrown);
    const { message, stack } = toError(thrown);
    getLogger({}).error(message, { stack, eventId });
  };
  window.addEventListener("error", (event) => report(event.error ?? event.message));
  window.addEventListener("unhandledrejection", (event) => report(event.reason));
}

function toError(thrown: unknown): Error {
  return thrown instanceof Error ? thrown : new Error(String(thrown));
}

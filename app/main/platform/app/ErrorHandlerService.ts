import { describeReason } from "../../../node/describeReason.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Logger } from "../../../shared/logging.ts";
import { DownloadError } from "../downloads/DownloadError.ts";
import { captureException } from "../errorReporting/errorReportingClient.ts";
import type { Services } from "../serviceContainer/Services.ts";

interface Failure {
  title: string;
  /** What people read. Without it they read the error's own reason. */
  text?: string;
  error: unknown;
  /** For the log. */
  info?: unknown;
}

type ErrorRecord = IpcEvents["handleError"][0];

/** The one way in which failures reach people. */
export class ErrorHandlerService {
  readonly #desktopShell: Services["desktopShell"];
  readonly #logger: Logger;
  readonly #told = new WeakSet<object>();

  constructor({ desktopShell, orvelLogger }: Pick<Services, "desktopShell" | "orvelLogger">) {
    this.#desktopShell = desktopShell;
    this.#logger = orvelLogger.child({ thread: "main", class: "ErrorHandlerService" });
  }

  listen(): void {
    this.#desktopShell.messages.on("handleError", (_event, record: ErrorRecord) => this.handleError(record));
  }

  /**
   * Shows a failure, reports it and logs it whole. What people know already is only logged, so everyone on an error's
   * way can tell it: the first one, who knows best what has failed, is heard.
   */
  tell({ title, text, error, info }: Failure): void {
    if (!this.#mustTellUser(error)) {
      this.#logger.warn(title, { error, info });
      return;
    }
    if (error instanceof Object) this.#told.add(error);
    const eventId = captureException(error);
    this.#logger.error(title, { error, info, eventId });
    this.#desktopShell.dialogs.showErrorBox(title, text ?? describeReason(error));
  }

  /** The same in the words that windows and add-ons use. `message` is for the log, as is every further member. */
  handleError({ error, dialogTitle, dialogMessage, ...info }: ErrorRecord): void {
    this.tell({ title: dialogTitle, text: dialogMessage, error, info });
  }

  /** Nobody waits for what the end of the application cuts short, and of their downloads people hear from the queue. */
  #mustTellUser(error: unknown): boolean {
    if (globalThis.quitFlags?.willQuitApp || error instanceof DownloadError) return false;
    if (!(error instanceof Object)) return true;
    return !this.#told.has(error) && (!(error instanceof Error) || !error.cause || this.#mustTellUser(error.cause));
  }
}

import { describeReason } from "../../../node/describeReason.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Logger } from "../../../shared/logging.ts";
import { DownloadError } from "../downloads/DownloadError.ts";
import { captureException } from "../errorReporting/errorReportingClient.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";

interface Failure {
  title: string;
  /** What the user reads. By default, the error's own reason. */
  text?: string;
  error: unknown;
  /** For the log. */
  info?: unknown;
}

type ErrorRecord = IpcEvents["handleError"][0];

/** Shows all errors that users see. */
export class ErrorHandlerService {
  readonly #desktopShell: PlatformFloor["desktopShell"];
  readonly #logger: Logger;
  readonly #told = new WeakSet<object>();

  constructor({ desktopShell, orvelLogger }: Pick<PlatformFloor, "desktopShell" | "orvelLogger">) {
    this.#desktopShell = desktopShell;
    this.#logger = orvelLogger.child({ thread: "main", class: "ErrorHandlerService" });
  }

  listen(): void {
    this.#desktopShell.messages.on("handleError", (_event, record: ErrorRecord) => this.handleError(record));
  }

  /**
   * Shows an error to the user, reports it and logs all its details. An error that the user already knows is only
   * logged. So every caller that passes an error on can call this; the user sees the text of the first one.
   */
  tell({ title, text, error, info }: Failure): void {
    if (!this.#mustTellUser(error)) {
      this.#logger.warn(title, { error, info });
      return;
    }
    if (error instanceof Object) this.#told.add(error);
    const eventId = captureException(error);
    this.#logger.error(title, { error, info, eventId });
    this.#desktopShell.dialogs.showErrorBox(title, describeReason(text ?? error));
  }

  /** Like `tell`, with the member names of windows and add-ons. `message` and further members only go to the log. */
  handleError({ error, dialogTitle, dialogMessage, ...info }: ErrorRecord): void {
    this.tell({ title: dialogTitle, text: dialogMessage, error, info });
  }

  /** Errors are expected while the application quits. For failed downloads, the queue has already shown a message. */
  #mustTellUser(error: unknown): boolean {
    if (globalThis.quitFlags?.willQuitApp || error instanceof DownloadError) return false;
    if (!(error instanceof Object)) return true;
    return !this.#told.has(error) && (!(error instanceof Error) || !error.cause || this.#mustTellUser(error.cause));
  }
}

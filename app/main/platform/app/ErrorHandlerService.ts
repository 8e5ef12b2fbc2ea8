import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Logger } from "../../../shared/logging.ts";
import { captureException } from "../errorReporting/errorReportingClient.ts";
import type { Services } from "../serviceContainer/Services.ts";

type ErrorRecord = IpcEvents["handleError"][0];

/** Tells the user of a failure, and keeps it for the support. */
export class ErrorHandlerService {
  readonly #desktopShell: Services["desktopShell"];
  readonly #logger: Logger;

  constructor({ desktopShell, orvelLogger }: Pick<Services, "desktopShell" | "orvelLogger">) {
    this.#desktopShell = desktopShell;
    this.#logger = orvelLogger.child({ thread: "main", class: "ErrorHandlerService" });
  }

  listen(): void {
    this.#desktopShell.messages.on("handleError", (_event, record: ErrorRecord) => this.handleError(record));
  }

  /** `message` is for the log, as is every further member. */
  handleError({ error, message, dialogTitle, dialogMessage, ...info }: ErrorRecord): void {
    this.#desktopShell.dialogs.showErrorBox(dialogTitle, dialogMessage);
    const eventId = captureException(error);
    this.#logger.error(message ?? dialogTitle, { error, info, eventId });
  }
}

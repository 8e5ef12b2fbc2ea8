import { randomUUID } from "node:crypto";
import { fileURLToPath } from "node:url";
import { getLogger } from "../../../shared/logging.ts";

export interface ErrorReport {
  eventId: string;
  timestamp: string;
  release: string;
  environment: string;
  user?: Record<string, string>;
  /** What was thrown when it was no error. */
  message?: string;
  /** The error first, then its causes. */
  exceptions: { type: string; value: string; frames: StackFrame[] }[];
}

interface StackFrame {
  function?: string;
  module: string;
  line: number;
  column: number;
}

export interface ErrorReportingSettings {
  /** The address that takes the reports, with the sender's key as its user name. */
  endpoint: string;
  release: string;
  environment: string;
  maxValueLength: number;
  /** Parts of messages that are not worth a report. */
  ignoredErrors: string[];
  /** The last look at a report. When it throws, the report stays here. */
  beforeSend(report: ErrorReport): ErrorReport;
}

const timeLimitMs = 10_000;
// An error that repeats without end must not fill the network.
const mostAtOnce = 20;
const mostCauses = 5;

function parseStack(stack = ""): StackFrame[] {
  return [...stack.matchAll(/^ +at (?:(.+) \()?(.+):(\d+):(\d+)\)?$/gm)].map(([, name, place = "", line, column]) => ({
    function: name,
    module: place.startsWith("file:") ? fileURLToPath(place) : place,
    line: Number(line),
    column: Number(column),
  }));
}

function describe(thrown: unknown): Pick<ErrorReport, "message" | "exceptions"> {
  if (!(thrown instanceof Error)) return { message: String(thrown), exceptions: [] };
  const exceptions: ErrorReport["exceptions"] = [];
  for (let error: unknown = thrown; error instanceof Error && exceptions.length <= mostCauses; error = error.cause) {
    exceptions.push({ type: error.name, value: error.message, frames: parseStack(error.stack) });
  }
  return { exceptions };
}

/** Sends errors to the maker's service. While it is not started nothing leaves this machine. */
export class ErrorReportingClient {
  readonly #logger = getLogger({ thread: "main", class: "ErrorReporting" });
  #running: { settings: ErrorReportingSettings; closed: AbortController } | undefined;
  #user: Record<string, string> | undefined;
  #sending = 0;

  /** From now on also reports what nobody in this process has caught. */
  start(settings: ErrorReportingSettings): void {
    this.close();
    this.#running = { settings, closed: new AbortController() };
    process.on("uncaughtExceptionMonitor", this.#reportUncaught);
  }

  /** Ends what is being sent, too. */
  close(): void {
    process.off("uncaughtExceptionMonitor", this.#reportUncaught);
    this.#running?.closed.abort();
    this.#running = undefined;
  }

  setUser(user: Record<string, string>): void {
    this.#user = user;
  }

  /** Gives the id of the report at once; sending goes on in the background and never fails for the caller. */
  captureException(thrown: unknown, eventId: string = randomUUID()): string {
    if (this.#running && this.#sending < mostAtOnce) {
      this.#sending++;
      this.#send(thrown, eventId, this.#running.settings, this.#running.closed.signal)
        .catch((error: unknown) => this.#logger.debug(`An error report was not sent: ${String(error)}`, { eventId }))
        .finally(() => this.#sending--);
    }
    return eventId;
  }

  readonly #reportUncaught = (error: Error): void => {
    this.captureException(error);
  };

  async #send(thrown: unknown, eventId: string, settings: ErrorReportingSettings, closed: AbortSignal): Promise<void> {
    const { message, exceptions } = describe(thrown);
    const texts = [message, ...exceptions.map(({ value }) => value)];
    if (settings.ignoredErrors.some((ignored) => texts.some((text) => text?.includes(ignored)))) return;

    const { release, environment, maxValueLength } = settings;
    const timestamp = new Date().toISOString();
    const user = this.#user;
    const report = settings.beforeSend({ eventId, timestamp, release, environment, user, message, exceptions });
    // Only now: a text cut before the last look could hide the end of a secret's quotation.
    report.message = report.message?.slice(0, maxValueLength);
    for (const exception of report.exceptions) exception.value = exception.value.slice(0, maxValueLength);

    const address = new URL(settings.endpoint);
    const key = address.username;
    address.username = "";
    const response = await fetch(address, {
      method: "POST",
      headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
      body: JSON.stringify(report),
      signal: AbortSignal.any([closed, AbortSignal.timeout(timeLimitMs)]),
    });
    await response.body?.cancel();
    if (!response.ok) throw new Error(`The service answered with status ${response.status}.`);
  }
}

export const errorReportingClient = new ErrorReportingClient();

export function captureException(error: unknown): string {
  return errorReportingClient.captureException(error);
}

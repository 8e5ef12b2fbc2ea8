import { randomUUID } from "node:crypto";
import { fileURLToPath } from "node:url";
import { getLogger } from "../../../shared/logging.ts";

export interface ErrorReport {
  eventId: string;
  timestamp: string;
  release: string;
  environment: string;
  user?: Record<string, string>;
  /** The thrown value, if it was not an `Error`. */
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
  /** The URL for the reports. Its user name is the sender's key. */
  endpoint: string;
  release: string;
  environment: string;
  maxValueLength: number;
  /** Errors whose message contains one of these texts are not reported. */
  ignoredErrors: string[];
  /** Changes a report just before it is sent. If this throws, the report is not sent. */
  beforeSend(report: ErrorReport): ErrorReport;
}

const timeLimitMs = 10_000;
// An error that repeats endlessly must not flood the network.
const mostAtOnce = 20;
const mostCauses = 5;

function parseStack(stack = ""): StackFrame[] {
  // Only frames with a function's name have brackets of their own. Others may come with the path.
  const frames = stack.matchAll(/^ +at (?:(.+?) \((?=.*\)$))?(.+):(\d+):(\d+)\)?$/gm);
  return [...frames].map(([, name, place = "", line, column]) => ({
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

/** Sends errors to our error-reporting service. Nothing leaves this machine until `start` is called. */
export class ErrorReportingClient {
  readonly #logger = getLogger({ thread: "main", class: "ErrorReporting" });
  #running: { settings: ErrorReportingSettings; closed: AbortController } | undefined;
  #user: Record<string, string> | undefined;
  #sending = 0;

  /** From now on, uncaught exceptions of this process are reported too. */
  start(settings: ErrorReportingSettings): void {
    this.close();
    this.#running = { settings, closed: new AbortController() };
    process.on("uncaughtExceptionMonitor", this.#reportUncaught);
  }

  /** Stops reporting. Also aborts reports that are being sent. */
  close(): void {
    process.off("uncaughtExceptionMonitor", this.#reportUncaught);
    this.#running?.closed.abort();
    this.#running = undefined;
  }

  setUser(user: Record<string, string>): void {
    this.#user = user;
  }

  /** Returns the report's id at once. Sends the report in the background, without errors for the caller. */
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
    // Shorten texts only after `beforeSend`: it needs both quotes around a secret to find it.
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

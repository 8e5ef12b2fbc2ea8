import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { type Logger, type LogLevel, type LogMethod, logLevels } from "../../shared/logging.ts";

/** Replaces errors with their stack as text, because their message and stack would not reach the main process. */
function plain(meta: object): Record<string, unknown> {
  const members = meta instanceof Error ? { error: meta } : meta;
  return Object.fromEntries(
    Object.entries(members).map(([name, value]: [string, unknown]) => [
      name,
      value instanceof Error ? (value.stack ?? value.message) : value,
    ]),
  );
}

/** Creates a logger that writes to the application's log through the main process. */
export function createWindowLogger(tags: Record<string, string> = {}): Logger {
  const log = (level: LogLevel, message: string | Error, meta: object = {}) => {
    // oxlint-disable-next-line no-console -- authors of add-ons look for errors there
    if (level === "error") console.error(String(message), meta);
    const error = message instanceof Error ? { stack: message.stack } : {};
    try {
      sendIPCEvent("orvelLogger:log", level, String(message), { ...tags, ...error, ...plain(meta) });
    } catch {
      // Without the main process there is no log, but writing to it must not throw.
    }
  };
  const methods = logLevels.map((level): [LogLevel, LogMethod] => [
    level,
    (message, meta) => log(level, message, meta),
  ]);
  return {
    ...(Object.fromEntries(methods) as Record<LogLevel, LogMethod>),
    log,
    child: (more) => createWindowLogger({ ...tags, ...more }),
  };
}

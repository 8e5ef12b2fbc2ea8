/** Most severe first. */
export const logLevels = ["error", "warn", "info", "http", "verbose", "debug", "silly"] as const;
export type LogLevel = (typeof logLevels)[number];

/** The members of `meta` are added to the log record. If `meta` is an error, its message and stack are added. */
export type LogMethod = (message: string | Error, meta?: object) => void;

export interface Logger extends Record<LogLevel, LogMethod> {
  log(level: LogLevel, message: string | Error, meta?: object): void;
  /** Returns a logger that adds these members to all its records, usually `thread` and `class`. */
  child(tags: Record<string, string>): Logger;
}

let rootLogger: Logger | undefined;

/** Called once in each process, as soon as its logger exists. Earlier messages are dropped. */
export function setRootLogger(logger: Logger): void {
  rootLogger = logger;
}

/** Returns a logger for a shared module. It can be created before the process has set its own logger. */
export function getLogger(tags: Record<string, string>): Logger {
  const at =
    (level: LogLevel): LogMethod =>
    (message, meta) =>
      rootLogger?.child(tags)[level](message, meta);
  return {
    error: at("error"),
    warn: at("warn"),
    info: at("info"),
    http: at("http"),
    verbose: at("verbose"),
    debug: at("debug"),
    silly: at("silly"),
    log: (level, message, meta) => at(level)(message, meta),
    child: (more) => getLogger({ ...tags, ...more }),
  };
}

/** Most severe first. */
export const logLevels = ["error", "warn", "info", "http", "verbose", "debug", "silly"] as const;
export type LogLevel = (typeof logLevels)[number];

/** `meta` is a record whose members join the log record, or an error whose message and stack do. */
export type LogMethod = (message: string | Error, meta?: object) => void;

export interface Logger extends Record<LogLevel, LogMethod> {
  log(level: LogLevel, message: string | Error, meta?: object): void;
  /** A logger whose records all carry these members, as a rule `thread` and `class`. */
  child(tags: Record<string, string>): Logger;
}

let rootLogger: Logger | undefined;

/** Called once in each process, as soon as its logger stands. What was logged before is dropped. */
export function setRootLogger(logger: Logger): void {
  rootLogger = logger;
}

/** The logger of a shared module. It may be made before the process has set its own. */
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

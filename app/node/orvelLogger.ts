import { homedir } from "node:os";
import { join } from "node:path";
import { styleText } from "node:util";
import { isOrvelBeta } from "../shared/helpers/buildChannel.ts";
import { type Logger, type LogLevel, type LogMethod, logLevels, setRootLogger } from "../shared/logging.ts";
import { processContext } from "../shared/processContext.ts";
import { errorMembers, redactedLogger } from "./redactedLogger.ts";
import { RotatingFile } from "./RotatingFile.ts";

const colours = {
  error: "red",
  warn: "yellow",
  info: "green",
  http: "magenta",
  verbose: "cyan",
  debug: "blue",
  silly: "gray",
} as const;

const { NODE_ENV, ORVELWP_LOG_LEVEL } = process.env;
/** Only for the console, where `silent` hides everything. The log files always contain what support needs to see. */
const consoleLevel =
  ORVELWP_LOG_LEVEL === "silent"
    ? undefined
    : (logLevels.find((level) => level === ORVELWP_LOG_LEVEL) ?? (NODE_ENV === "production" ? "info" : "debug"));

let files: { level: LogLevel; file: RotatingFile }[] = [];

// The program that read our output may have ended, for example when its terminal was closed.
process.stdout.on("error", () => {});

export const orvelLogger = createLogger({});
setRootLogger(orvelLogger);

/** The path of the main log file. */
export function logLocation(): string {
  return logPath("");
}

function logPath(suffix: string): string {
  const folder =
    process.platform === "darwin" ? join(homedir(), "Library", "Logs") : processContext.shellPaths!.userDataPath;
  return join(folder, `${isOrvelBeta() ? "orvel-beta" : "orvel-vuzereror"}${suffix}.log`);
}

function createLogger(tags: Record<string, string>): Logger {
  const methods = logLevels.map((level): [LogLevel, LogMethod] => [
    level,
    (message, meta) => write(level, tags, message, meta),
  ]);
  return {
    ...(Object.fromEntries(methods) as Record<LogLevel, LogMethod>),
    log: (level, message, meta) => write(level, tags, message, meta),
    child: (more) => createLogger({ ...tags, ...more }),
  };
}

function write(level: LogLevel, tags: Record<string, string>, text: string | Error, meta?: object | null): void {
  const passes = (limit?: LogLevel) => limit !== undefined && logLevels.indexOf(level) <= logLevels.indexOf(limit);
  const outputs = openFiles().filter((output) => passes(output.level));
  if (outputs.length === 0 && !passes(consoleLevel)) return;

  const about = text instanceof Error ? errorMembers(text) : { message: text };
  const details: { message?: unknown } = meta instanceof Error ? errorMembers(meta) : (meta ?? {});
  const message = [about.message, details.message].filter(Boolean).join(" ");
  const record = redactedLogger({ ...tags, ...about, ...details, level, message });

  if (passes(consoleLevel)) process.stdout.write(consoleLine(level, record));
  const line = `${JSON.stringify({ ...record, timestamp: new Date().toISOString() })}\n`;
  for (const { file } of outputs) file.append(line);
}

/** Returns no files until the process knows its folder and version, which determine the file names. */
function openFiles(): typeof files {
  if (files.length === 0 && processContext.shellPaths && processContext.orvelVersion) {
    files = [
      { level: "warn", file: new RotatingFile(logPath("")) },
      { level: "debug", file: new RotatingFile(logPath("-verbose")) },
    ];
  }
  return files;
}

function consoleLine(level: LogLevel, record: object): string {
  const { level: _, thread, class: writer, message, ...members } = record as Record<string, string | undefined>;
  const json = JSON.stringify(members);
  const parts = [
    new Date().toLocaleString(),
    `[${styleText(colours[level], level, { stream: process.stdout })}]`,
    thread && `[${thread}]`,
    writer && `${writer}:`,
    message,
    json !== "{}" && `-- ${json}`,
  ];
  return `${parts.filter(Boolean).join(" ")}\n`;
}

import { closeSync, fstatSync, openSync, readdirSync, readSync, statSync } from "node:fs";
import { join } from "node:path";
import type { VuzererorService } from "../servicePackages/VuzererorService.ts";

/** One of a site's servers is not there for the site. */
export class ServerError extends Error {
  override readonly name = "ServerError";
  /** For those who take away the folder with the log. */
  readonly messageWithoutLog: string;

  /** `lastLines` are what the program has written last. */
  constructor(
    { label, logsPath }: Pick<VuzererorService, "label" | "logsPath">,
    trouble: "does not run" | "does not answer" | "does not have its port",
    lastLines: readonly string[] = [],
  ) {
    const complaint = findComplaint(lastLines) || findLoggedErrors(logsPath);
    const complaintText = complaint && `\n\n${complaint}`;
    super(`${label} ${trouble}. Its log is in ${logsPath}.${complaintText}`);
    this.messageWithoutLog = `${label} ${trouble}.${complaintText}`;
  }
}

/**
 * People edit the servers' templates, so the most helpful line is the one that names a place in a file, or a file that they
 * may not change since somebody has started the site as root.
 */
function findComplaint(lastLines: readonly string[]): string {
  const lines = lastLines.filter((line) => !/\[(warn|note|notice)/i.test(line));
  const place = lines.findLastIndex((line) => /\bline \d|[^\s\d]:\d|permission denied/i.test(line));
  // Apache names the place in one line and the reason in the next one.
  const end = lines[place]?.endsWith(":") ? place + 2 : place + 1;
  return place === -1 ? (lines.at(-1) ?? "") : lines.slice(place, end).join("\n");
}

/** Databases write their reasons only into their log: the telling one first, then what follows from it. */
function findLoggedErrors(logsPath: string): string {
  try {
    const files = readdirSync(logsPath).map((name) => join(logsPath, name));
    const [newest = ""] = files.toSorted((one, other) => statSync(other).mtimeMs - statSync(one).mtimeMs);
    // Each start announces its process. A database that has given up may still complain about what follows from that.
    const starts = readEnd(newest).split(/ as process \d/);
    const reasons = starts.map((text) =>
      [...text.matchAll(/\[ERROR\] (.+)/g)].flatMap(([, reason = ""]) => (reason.endsWith("Aborting") ? [] : reason)),
    );
    return [...new Set(reasons.findLast(({ length }) => length > 0))].join("\n");
  } catch {
    return "";
  }
}

/** Logs can be of any size. */
function readEnd(path: string): string {
  const file = openSync(path, "r");
  try {
    const end = Buffer.alloc(10_000);
    const size = readSync(file, end, 0, end.length, Math.max(0, fstatSync(file).size - end.length));
    return end.toString("utf8", 0, size);
  } finally {
    closeSync(file);
  }
}

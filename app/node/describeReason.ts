import type { ExecFileException } from "node:child_process";
import { getProductName } from "../shared/hooks/addonCode.ts";
import { findCulprit, HookError } from "../shared/hooks/HooksMain.ts";
import { isFullDisk } from "./isFullDisk.ts";

const fullDisk = "The disk is full.";
/** As the system says it when no network, or no name server, can be reached. */
const offline = /\b(EAI_AGAIN|ENOTFOUND|ENETDOWN|ENETUNREACH)\b/;
/** As Node's two HTTP clients say that a server has hung up in the middle. */
const cut = /\bECONNRESET\b|^(other side closed|socket hang up)$/;

/**
 * Returns the text that users read about an error. If a program has failed, this is its own last message, such as
 * WP-CLI's "Error: …", without the command line. Few programs say in plain words that the disk is full. If an add-on has
 * failed, the text names it.
 */
export function describeReason(error: unknown): string {
  const failure = error instanceof HookError ? error.cause : error;
  const reason = findReason(failure);
  const fullReason =
    isFullDisk(failure) && !reason.includes(fullDisk)
      ? `${fullDisk}

${reason}`
      : reason;
  const culprit = findCulprit(failure);
  return culprit ? `The add-on ${getProductName(culprit)} has failed: ${fullReason}` : fullReason;
}

function findReason(error: unknown): string {
  if (!(error instanceof Error)) return typeof error === "string" ? error : (JSON.stringify(error) ?? "Unknown error.");
  // Of a failed request, only the innermost error says why.
  if (error instanceof AggregateError) return findReason(error.errors[0]);
  const isEmpty = error.name === "FetchError" || ["fetch failed", "terminated"].includes(error.message);
  if (isEmpty && error.cause) return findReason(error.cause);
  const { cmd } = (error.cause ?? error) as Partial<ExecFileException>;
  if (!cmd && offline.test(error.message)) return `This computer seems to be offline (${error.message})`;
  if (!cmd && cut.test(error.message)) return `The connection was lost (${error.message})`;
  if (!cmd || !error.message.includes(cmd)) return error.message;
  const output = error.message.split(cmd).at(-1)!.trim();
  return /^Error: ([^]*)/m.exec(output)?.[1] ?? (output.split("\n").at(-1) || "A program has failed without a word.");
}

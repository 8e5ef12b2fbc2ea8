import { readFileSync } from "node:fs";
import { requireInstallName } from "./installNames.ts";

export type Outcome =
  | "pushed"
  /** The new database did not work, so the old one is back. */
  | "restored"
  /** The old database could not be put back either. Only the backup has it. */
  | "broken"
  /** Nothing has been replaced. */
  | "unchanged";

/**
 * Below the folder from which a dump is sent, and below the public folder of the environment. Each transfer has a file of its
 * own: others may push and pull at the same time.
 */
export const getTransferFile = (id: string) => `_velprivate/autoload-${id}.sql`;

export interface DatabaseTask {
  installName: string;
  /** What `databaseCommands.sh` tells more about. */
  task: "back_up" | "create_dump" | "replace" | "tell_outcome";
  /** Of the transfer. */
  id: string;
  /** Further values for the task. */
  values?: Record<string, string | number>;
  args?: string[];
}

/** Gives the script with its values, on one line, as the platform gets all its commands. */
export function createDatabaseCommand({ installName, args = [], values, ...task }: DatabaseTask): string {
  const script = readFileSync(new URL("databaseCommands.sh", import.meta.url), "utf8")
    .replace(/^\s*(#.*)?\n/gm, "")
    .replace(/(\b(?:do|else|then)|[{(&|;])?\s*\n\s*/g, (_, open?: string) => (open ? `${open} ` : "; "));
  const assignments = Object.entries({ install: requireInstallName(installName), ...task, ...values });
  const front = assignments.map(([name, value]) => `${name}=${quote(String(value))}; `).join("");
  return `${front}set -- ${args.map(quote).join(" ")}; ${script}`;
}

export function readOutcome(output: string): Outcome {
  return (/^outcome=(\w+)$/m.exec(output)?.[1] as Outcome | undefined) ?? "unchanged";
}

/** Of a command that has exported a database. */
export function readTablePrefix(output: string): string {
  const prefix = /table_prefix=([^ \n]+)/.exec(output)?.[1];
  if (!prefix) throw new Error("table_prefix not found for remote site");
  return prefix;
}

const quote = (text: string) => `'${text.replaceAll("'", String.raw`'\''`)}'`;

import { execFileSync } from "node:child_process";
import { join } from "node:path";
import type { AddedSite } from "./addSite.ts";

/** Runs a command with one argument like somebody in the site's shell, in its public folder. Returns the output. */
export function runInShell({ path }: Pick<AddedSite, "path">, command: string, argument = ""): string {
  const script = `. ./.envrc && cd public && ${command} "$1"`;
  const options = { cwd: join(path, "app"), encoding: "utf8", maxBuffer: 1e9 } as const;
  return execFileSync("sh", ["-c", script, "sh", argument], options).trim();
}

/** Gives the rows of the answer, without a heading. */
export const queryDatabase = (site: Pick<AddedSite, "path">, statement: string) =>
  runInShell(site, "mysql -N local -e", statement);

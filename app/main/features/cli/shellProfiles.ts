import { appendFileSync, existsSync, mkdirSync, readFileSync, realpathSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Logger } from "../../../shared/logging.ts";
import { escapeDoubleQuoted } from "../../../node/commands/escapeDoubleQuoted.ts";
import { replaceFile } from "../../../node/files/replaceFile.ts";

const fishProfile = join(".config", "fish", "config.fish");
const allProfiles = [".zshrc", ".bash_profile", ".bashrc", ".profile", fishProfile];

/** Lets new terminals find the programs in a folder. A failure is only logged. */
export function addToShellProfile(folder: string, homePath: string, logger: Logger): void {
  for (const name of getProfiles(homePath)) {
    const path = join(homePath, name);
    const line = getPathLine(folder, name);
    try {
      if (existsSync(path) && readLines(path).includes(line)) return;
      mkdirSync(dirname(path), { recursive: true });
      appendFileSync(path, `\n${line}\n`, "latin1");
      logger.verbose(`Added Orvel CLI to PATH in ${path}`);
      return;
    } catch (error) {
      logger.warn(`Failed to add Orvel CLI to PATH in ${path}: ${String(error)}`);
    }
  }
}

/** Removes the line from all profiles, since the user may have changed shells. */
export function removeFromShellProfiles(folder: string, homePath: string, logger: Logger): void {
  for (const name of allProfiles) {
    const path = join(homePath, name);
    try {
      if (!existsSync(path)) continue;
      const lines = readLines(path);
      const remaining = removeLine(lines, getPathLine(folder, name));
      if (remaining.length === lines.length) continue;
      // Many people keep their profile elsewhere and link to it.
      const content = Buffer.from(remaining.join("\n"), "latin1");
      replaceFile(realpathSync(path), content, { mode: statSync(path).mode & 0o777 });
      logger.verbose(`Removed Orvel CLI from PATH in ${path}`);
    } catch (error) {
      logger.warn(`Failed to remove Orvel CLI from PATH in ${path}: ${String(error)}`);
    }
  }
}

/** The files in which the user's shell looks for its search path, the best one first. */
function getProfiles(homePath: string): string[] {
  const shell = process.env.SHELL ?? "";
  if (shell.endsWith("zsh")) return [".zshrc"];
  if (shell.endsWith("fish")) return [fishProfile];
  if (process.platform !== "darwin") return [".bashrc", ".profile"];
  if (!shell.endsWith("bash")) return [".zshrc"];
  // A new `.bash_profile` would keep bash from reading `.profile`.
  const hasOnlyProfile = !existsSync(join(homePath, ".bash_profile")) && existsSync(join(homePath, ".profile"));
  return [hasOnlyProfile ? ".profile" : ".bash_profile", ".bashrc"];
}

/** The line that puts a folder on the path, in the encoding of `readLines`. */
function getPathLine(folder: string, profile: string): string {
  const path = `"${escapeDoubleQuoted(folder)}"`;
  const line = profile === fishProfile ? `fish_add_path ${path}` : `export PATH=${path}:$PATH`;
  return Buffer.from(line).toString("latin1");
}

/** Each byte becomes one character, so a profile in any encoding comes back unchanged. */
function readLines(path: string): string[] {
  return readFileSync(path, "latin1").split("\n");
}

/** Also removes the empty line before it, which was added with it. */
function removeLine(lines: string[], line: string): string[] {
  return lines.filter((each, index) => each !== line && !(each === "" && lines[index + 1] === line));
}

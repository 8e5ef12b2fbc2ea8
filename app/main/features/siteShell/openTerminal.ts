import { existsSync } from "node:fs";
import { mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { runProgram } from "../../../node/commands/runProgram.ts";
import { escapeDoubleQuoted } from "../../../node/commands/escapeDoubleQuoted.ts";
import { execPromise } from "../../../node/commands/execPromise.ts";
import { hasMacOsApplication, osascriptShellEntry } from "../../../node/commands/macOsApplications.ts";
import type { EntryScripts } from "../../sites/registry/findEntryScripts.ts";

/** The preferred one first, each with the arguments that come before the program to run. */
const linuxTerminals = [
  ["gnome-terminal", "--"],
  ["xdg-terminal-exec"],
  ["x-terminal-emulator", "-e"],
  ["konsole", "-e"],
  ["xfce4-terminal", "-x"],
  ["xterm", "-e"],
] as const;

/** Runs the script in a new window. `terminal` is the name from the user's preferences. */
export async function openTerminal({ posix, batch }: EntryScripts, terminal: string): Promise<void> {
  switch (process.platform) {
    case "darwin":
      return await openOnMacOs(posix, terminal || "Terminal");
    case "win32":
      return terminal === "gitBash" ? await openGitBash(posix) : await openCommandPrompt(batch);
    case "linux":
      return await openOnLinux(posix);
    default:
      throw new Error("Unsupported OS for launching site shell.");
  }
}

/** What the user can choose besides the terminal that each system has. */
export function listTerminals(): string[] {
  if (process.platform === "win32") return findGitBash() ? ["gitBash"] : [];
  if (process.platform !== "darwin") return [];
  const isInstalled = (name: string) => hasMacOsApplication(`${name}.app`);
  return [...["iTerm 2", "iTerm"].filter(isInstalled).slice(0, 1), ...["Hyper", "Warp", "Ghostty"].filter(isInstalled)];
}

async function openOnMacOs(script: string, terminal: string): Promise<void> {
  try {
    if (terminal === "Terminal") {
      const { command, args } = osascriptShellEntry(terminal, script);
      await execPromise(command, args);
    } else {
      await execPromise("open", ["-a", terminal, await writeLauncher(script)]);
    }
  } catch (error) {
    throw new Error("Unable to launch Darwin", { cause: error });
  }
}

/**
 * For terminals that can't handle spaces in the script's own path. Nobody tells when the terminal has read the file, so
 * deleting it is left to the system, which clears its temporary folder.
 */
async function writeLauncher(script: string): Promise<string> {
  // A new folder, so nobody else can write there.
  const launcher = join(await mkdtemp(join(tmpdir(), "orvel-terminal-")), "orvel-terminal-launcher.sh");
  await writeFile(launcher, `#!/bin/zsh\nexec -l "${escapeDoubleQuoted(script)}"\n`, { mode: 0o700 });
  return launcher;
}

async function openCommandPrompt(script: string): Promise<void> {
  // The command interpreter fills in the path itself, so no part of the path is run as a command.
  const command = `Start-Process cmd.exe '/K @"%ORVEL_SITE_SHELL%"'`;
  await runProgram("powershell", ["-NoProfile", "-Command", command], { env: { ORVEL_SITE_SHELL: script } });
}

async function openGitBash(script: string): Promise<void> {
  const program = findGitBash();
  if (!program) {
    const cause = new Error("Could not find git-bash.exe in %ProgramW6432% and %ProgramFiles%");
    throw new Error("Could not launch Git Bash", { cause });
  }
  await runProgram(program, [script], { mayStay: true });
}

function findGitBash(): string | undefined {
  return [process.env.ProgramW6432, process.env.ProgramFiles]
    .flatMap((folder) => (folder ? join(folder, "Git", "git-bash.exe") : []))
    .find((path) => existsSync(path));
}

async function openOnLinux(script: string): Promise<void> {
  for (const [terminal, ...args] of linuxTerminals) {
    try {
      await runProgram(terminal, [...args, script], { mayStay: true });
      return;
    } catch (error) {
      if (!hasCode(error, "ENOENT")) throw error;
    }
  }
  throw new Error("No terminal was found. Please install one, such as GNOME Terminal, and try again.");
}

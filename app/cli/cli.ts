import { readFileSync } from "node:fs";
import { join } from "node:path";
import { commands } from "./commands.ts";
import { formatHelp } from "./help.ts";
import { printErrorLine, printLine } from "./output.ts";
import { findCommandName, parseCommandLine, UsageError } from "./parseCommandLine.ts";

/** The usual exit status after writing to a program that has ended, as in `| head`. */
const brokenPipeStatus = 141;

export async function runMain(args: string[]): Promise<void> {
  process.stdout.on("error", (error: NodeJS.ErrnoException) => {
    if (error.code === "EPIPE") process.exit(brokenPipeStatus);
    printErrorLine(`Error: ${error.message}`);
    process.exit(1);
  });
  // No `process.exit()`, since that could cut off output.
  process.exitCode = await dispatchCommand(args);
}

/** Runs one command and returns the exit status. */
async function dispatchCommand(args: string[]): Promise<number> {
  const name = findCommandName(args);
  try {
    const commandLine = parseCommandLine(args);
    const { help, version } = commandLine.options;
    const run = commands.get(name ?? "")?.run;
    if (run && !help && !version) return await run(commandLine);
    if (help || name === "help") printLine(formatHelp(help ? name : undefined));
    else printLine(version ? getVersion() : `Orvel version ${getVersion()}`);
    return 0;
  } catch (error) {
    if (!(error instanceof UsageError)) throw error;
    printErrorLine(`${formatHelp(name)}\n\n${error.message}`);
    return 1;
  }
}

/** The version of the application that this client belongs to. */
function getVersion(): string {
  try {
    const manifest = readFileSync(join(import.meta.dirname, "..", "package.json"), "utf8");
    return (JSON.parse(manifest) as { version: string }).version;
  } catch {
    return "unknown";
  }
}

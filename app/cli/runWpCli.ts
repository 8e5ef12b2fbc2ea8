import { OrvelNotRunningError } from "./errors.ts";
import { isInteractiveTerminal, sendStreamingCommand } from "./ipcClient.ts";
import { printErrorLine } from "./output.ts";
import { getAppName } from "./places.ts";

const interruptedStatus = 130;

/** Runs WP-CLI for a site on this process's own input and output, and returns its exit status. */
export async function runWpCli(site: string, words: string[]): Promise<number> {
  const separator = words.indexOf("--");
  const wpCliArgs = separator < 0 ? [] : words.slice(separator + 1);
  if (wpCliArgs.length === 0) {
    printUsageError(site, separator < 0 ? words.slice(words.indexOf(site) + 1) : []);
    return 1;
  }

  try {
    const exitCode = await runJoined([site, ...wpCliArgs]);
    return typeof exitCode === "number" ? exitCode : 0;
  } catch (error) {
    const appName = getAppName();
    const isClosed = error instanceof OrvelNotRunningError;
    const message = isClosed ? `${appName} is not running. Start ${appName} and try again.` : (error as Error).message;
    printErrorLine(`Error: ${message}`);
    return 1;
  }
}

/** While WP-CLI runs, it has the terminal to itself. */
async function runJoined(args: string[]): Promise<unknown> {
  const isRaw = isInteractiveTerminal();
  const restoreTerminal = () => {
    if (isRaw) process.stdin.setRawMode(false);
  };
  const interrupt = () => {
    restoreTerminal();
    process.exit(interruptedStatus);
  };
  process.on("SIGINT", interrupt);
  try {
    if (isRaw) await handOverTerminal();
    return await sendStreamingCommand("cli", args, process);
  } finally {
    restoreTerminal();
    process.off("SIGINT", interrupt);
  }
}

/** Ctrl-C then reaches WP-CLI, or the pager that it runs, as it would without us. */
async function handOverTerminal(): Promise<void> {
  process.stdin.setRawMode(true);
  if (process.platform === "win32") return;
  // Raw mode still turns "\n" into "\r\n", which breaks editors and pagers.
  const { spawnSync } = await import("node:child_process");
  spawnSync("stty", ["-opost"], { stdio: ["inherit", "ignore", "ignore"] });
}

function printUsageError(site: string, strayWords: string[]): void {
  if (strayWords.length === 0) {
    printErrorLine("Error: No WP-CLI command provided.");
    printErrorLine("Usage: orvelwp cli <site> -- <wp-cli-command>");
  } else {
    printErrorLine("Error: Missing the -- separator before the WP-CLI command.");
    printErrorLine(`Did you mean: orvelwp cli ${site} -- ${strayWords.join(" ")}`);
  }
}

import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { OrvelNotRunningError } from "./errors.ts";
import { sendCommand } from "./ipcClient.ts";
import { getAppName, getUserDataPath } from "./places.ts";
import { setProgressLabel } from "./spinner.ts";

const longestStartMs = 60_000;
const probePauseMs = 500;

/** Runs what needs the application, and starts the application once if it is closed. */
export async function runWithAutoLaunch<Result>(operation: () => Promise<Result>): Promise<Result> {
  const appName = getAppName();
  try {
    return await operation();
  } catch (error) {
    if (!(error instanceof OrvelNotRunningError)) throw error;
    setProgressLabel(`${appName} is not running. Starting ${appName}...`);
  }
  try {
    await launchOrvel();
    await waitForOrvel();
    return await operation();
  } catch (error) {
    if (!(error instanceof OrvelNotRunningError)) throw error;
    throw new OrvelNotRunningError(`${appName} is not running. Start ${appName} and try again.`);
  }
}

/** Whether it starts shows only when it answers: it lives on when this process ends. */
export async function launchOrvel(): Promise<void> {
  const { spawn } = await import("node:child_process");
  const application = spawn(getOrvelExecutablePath(), [join(import.meta.dirname, "..", "main", "main.ts")], {
    // The folder in which the user happens to be may be gone tomorrow.
    cwd: homedir(),
    env: getOrvelEnvironment(),
    detached: true,
    stdio: "ignore",
  });
  application.on("error", () => undefined);
  application.unref();
}

/** A shell can move settings elsewhere. Started from there, the application would open without its sites. */
function getOrvelEnvironment(): NodeJS.ProcessEnv {
  return process.platform === "linux" ? { ...process.env, XDG_CONFIG_HOME: dirname(getUserDataPath()) } : process.env;
}

/** Done when the application answers, be it with a failure. */
export async function waitForOrvel(timeoutMs = longestStartMs): Promise<void> {
  const deadline = performance.now() + timeoutMs;
  while (performance.now() < deadline) {
    try {
      await sendCommand("list");
      return;
    } catch (error) {
      if (!(error instanceof OrvelNotRunningError)) return;
    }
    await delay(probePauseMs);
  }
  const appName = getAppName();
  throw new OrvelNotRunningError(`${appName} did not finish starting. Start ${appName} and try again.`);
}

/** The launcher names it. Without one, this process runs on it. */
function getOrvelExecutablePath(): string {
  const path = process.env.ORVELWP_APP_BINARY;
  return path && existsSync(path) ? path : process.execPath;
}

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

/** Runs something that needs the application. If it is closed, starts it and tries once more. */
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

/** Doesn't wait: use `waitForOrvel` to see whether it has started. It keeps running after this process ends. */
export async function launchOrvel(): Promise<void> {
  const { spawn } = await import("node:child_process");
  const application = spawn(getOrvelExecutablePath(), [join(import.meta.dirname, "..", "main", "orvel.js")], {
    // The current folder may be deleted while the application runs.
    cwd: homedir(),
    env: getOrvelEnvironment(),
    detached: true,
    stdio: "ignore",
  });
  application.on("error", () => undefined);
  application.unref();
}

/** A shell may set another settings folder. The application would then open without its sites. */
function getOrvelEnvironment(): NodeJS.ProcessEnv {
  return process.platform === "linux" ? { ...process.env, XDG_CONFIG_HOME: dirname(getUserDataPath()) } : process.env;
}

/** Done when the application answers, even if the answer is a failure. */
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

/** The launcher sets the path. Without a launcher, this process already runs on that program. */
function getOrvelExecutablePath(): string {
  const path = process.env.ORVELWP_APP_BINARY;
  return path && existsSync(path) ? path : process.execPath;
}

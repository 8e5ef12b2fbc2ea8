import { spawn } from "node:child_process";
import { setTimeout as delay } from "node:timers/promises";

// On Linux and macOS each program that we run leads a process group of its own. What it starts belongs to the group and
// is found there even when its parent has gone.

const pollMs = 10;
/** A database has to put its data in order before it ends. */
const patienceMs = 10_000;
/** Some containers never clear away what has ended, so nobody waits for that for ever. */
const clearanceMs = 1000;

/** Ends a program with all that it has started. Windows knows no polite way for programs without a window. */
export function signalTree(pid: number, signal: "SIGTERM" | "SIGKILL"): void {
  if (process.platform === "win32") {
    const args = ["/pid", String(pid), "/T", "/F"];
    // Without a listener a failure would end the application.
    spawn("taskkill", args, { stdio: "ignore", windowsHide: true }).on("error", () => {});
  } else {
    send(-pid, signal);
  }
}

/** Asks a program and all that it has started to end, waits for them, and forces them when they take too long. */
export async function endTree(pid: number): Promise<void> {
  // No other signal follows at once: it would cut short what programs do at this one.
  signalTree(pid, "SIGTERM");
  const forcing = setTimeout(() => signalTree(pid, "SIGKILL"), patienceMs);
  const startMs = performance.now();
  while (isRunning(pid) && performance.now() - startMs < patienceMs + clearanceMs) await delay(pollMs);
  clearTimeout(forcing);
}

/** On Windows only the program itself can be asked for. */
function isRunning(pid: number): boolean {
  return send(process.platform === "win32" ? pid : -pid, 0);
}

/** False when there is nothing left to get the signal. */
function send(pid: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, signal);
  } catch {
    return false;
  }
}

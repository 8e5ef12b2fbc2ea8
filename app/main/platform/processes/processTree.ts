import { spawn } from "node:child_process";
import { setTimeout as delay } from "node:timers/promises";

// On Linux and macOS, each program that we run has its own process group. Everything that it starts belongs to this
// group, so we find it even if its parent has exited.

const pollMs = 10;
/** A database needs time to write its data before it exits. */
const patienceMs = 10_000;
/** In some containers, ended processes are never removed from the process list. Don't wait for that forever. */
const clearanceMs = 1000;

/** Signals a program and everything it has started. On Windows, programs without a window can only be killed. */
export function signalTree(pid: number, signal: "SIGTERM" | "SIGKILL"): void {
  if (process.platform === "win32") {
    const args = ["/pid", String(pid), "/T", "/F"];
    // Without a listener, an error would crash the application.
    spawn("taskkill", args, { stdio: "ignore", windowsHide: true }).on("error", () => {});
  } else {
    send(-pid, signal);
  }
}

/** Asks a program and everything that it has started to exit, waits for that, and kills them if they take too long. */
export async function endTree(pid: number): Promise<void> {
  // Don't send a second signal right away: it would interrupt what programs do before they exit.
  signalTree(pid, "SIGTERM");
  const forcing = setTimeout(() => signalTree(pid, "SIGKILL"), patienceMs);
  const startMs = performance.now();
  while (isRunning(pid) && performance.now() - startMs < patienceMs + clearanceMs) await delay(pollMs);
  clearTimeout(forcing);
}

/** On Windows, this only checks the program itself, not what it has started. */
function isRunning(pid: number): boolean {
  return send(process.platform === "win32" ? pid : -pid, 0);
}

/** Returns false if there is no process left to signal. */
export function send(pid: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, signal);
  } catch {
    return false;
  }
}

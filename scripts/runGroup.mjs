import { spawn } from "node:child_process";
import { once } from "node:events";
import { setTimeout as delay } from "node:timers/promises";

const hasGroups = process.platform !== "win32";

/**
 * Runs a program that starts applications, and returns its exit code. Whoever interrupts it ends the applications too. By
 * themselves they would ask whether to quit, as they ask people, and nobody would answer.
 */
export async function runGroup(program, args, options) {
  const child = spawn(program, args, { stdio: "inherit", detached: hasGroups, ...options });
  const target = Number(child.pid) * (hasGroups ? -1 : 1);
  const signalAll = (signal) => {
    try {
      return process.kill(target, signal);
    } catch {
      return false;
    }
  };
  let isInterrupted = false;
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) {
    process.on(signal, () => {
      // A second signal would end applications before their servers.
      if (!isInterrupted) signalAll("SIGTERM");
      isInterrupted = true;
    });
  }
  const [status] = await once(child, "exit");
  if (!isInterrupted) return status ?? 1;
  // Where nobody collects ended processes, as in many containers, the group never goes.
  for (let waitedMs = 0; waitedMs < 15_000 && signalAll(0); waitedMs += 100) await delay(100);
  signalAll("SIGKILL");
  process.exit(130);
}

import { setTimeout as delay } from "node:timers/promises";
import { listProcesses, type RunningProcess } from "./listProcesses.ts";

/** A database has to put its data in order before it ends. One that is asked while it comes up hangs for good. */
const politePatienceMs = 10_000;
/** Even a killed process takes a moment, and some never go, such as one that waits for a lost drive. */
const forcedPatienceMs = 1000;

/** Asks processes to end, waits for them, and forces those that take too long. Gives those that run even then. */
export async function endProcesses(
  processes: RunningProcess[],
  patienceMs = politePatienceMs,
): Promise<RunningProcess[]> {
  const left = await signalAndWait(processes, "SIGTERM", patienceMs);
  return await signalAndWait(left, "SIGKILL", forcedPatienceMs);
}

/** Gives those that still run when the time is over. */
async function signalAndWait(
  processes: RunningProcess[],
  signal: "SIGTERM" | "SIGKILL",
  patienceMs: number,
): Promise<RunningProcess[]> {
  let left = processes.filter(({ pid }) => send(pid, signal));
  const startMs = performance.now();
  for (let waitedMs = 0; left.length > 0 && waitedMs < patienceMs; waitedMs = performance.now() - startMs) {
    // Some systems run a program to list processes, so the longer it takes, the less often they are asked.
    await delay(Math.min(50 + waitedMs / 4, patienceMs - waitedMs));
    left = await findRunning(left);
  }
  return left;
}

/** An id alone may have gone to another process by now. */
async function findRunning(processes: RunningProcess[]): Promise<RunningProcess[]> {
  const running = new Map((await listProcesses()).map((each) => [each.pid, each]));
  return processes.filter(({ pid, startedAt }) => {
    const now = running.get(pid);
    // What has ended but was not cleared away yet has no command line any more.
    return now?.startedAt === startedAt && now.commandLine !== "";
  });
}

/** False when it has ended by itself, or belongs to somebody else. */
function send(pid: number, signal: "SIGTERM" | "SIGKILL"): boolean {
  try {
    return process.kill(pid, signal);
  } catch {
    return false;
  }
}

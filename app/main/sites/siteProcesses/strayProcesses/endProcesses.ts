import { setTimeout as delay } from "node:timers/promises";
import { listProcesses, type RunningProcess } from "./listProcesses.ts";

/** A database needs time to save its data. If it is asked to exit while it is still starting, it hangs forever. */
const politePatienceMs = 10_000;
/** Even a killed process needs a moment to exit. Some never do, for example if they wait for a drive that is gone. */
const forcedPatienceMs = 1000;

/** Asks processes to exit, and kills those that take too long. Returns the ones that are still running then. */
export async function endProcesses(
  processes: RunningProcess[],
  patienceMs = politePatienceMs,
): Promise<RunningProcess[]> {
  const left = await signalAndWait(processes, "SIGTERM", patienceMs);
  return await signalAndWait(left, "SIGKILL", forcedPatienceMs);
}

/** Returns the processes that are still running after the time limit. */
async function signalAndWait(
  processes: RunningProcess[],
  signal: "SIGTERM" | "SIGKILL",
  patienceMs: number,
): Promise<RunningProcess[]> {
  let left = processes.filter(({ pid }) => send(pid, signal));
  const startMs = performance.now();
  for (let waitedMs = 0; left.length > 0 && waitedMs < patienceMs; waitedMs = performance.now() - startMs) {
    // On some systems, listing the processes means running a program. So check less and less often.
    await delay(Math.min(50 + waitedMs / 4, patienceMs - waitedMs));
    left = await findRunning(left);
  }
  return left;
}

/** Compares start times too, because an id may belong to another process by now. */
async function findRunning(processes: RunningProcess[]): Promise<RunningProcess[]> {
  const running = new Map((await listProcesses()).map((each) => [each.pid, each]));
  return processes.filter(({ pid, startedAt }) => {
    const now = running.get(pid);
    // A process that has ended but is still in the process list has no command line.
    return now?.startedAt === startedAt && now.commandLine !== "";
  });
}

/** Returns false if the process has already ended or belongs to another user. */
function send(pid: number, signal: "SIGTERM" | "SIGKILL"): boolean {
  try {
    return process.kill(pid, signal);
  } catch {
    return false;
  }
}

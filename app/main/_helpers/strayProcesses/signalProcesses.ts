import type { RunningProcess } from "./listProcesses.ts";

export function signalProcesses(processes: RunningProcess[], signal: "SIGTERM" | "SIGKILL"): void {
  for (const { pid } of processes) {
    try {
      process.kill(pid, signal);
    } catch {
      // It has ended by itself, or belongs to somebody else.
    }
  }
}

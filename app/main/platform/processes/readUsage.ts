import { execPromise } from "../../../node/commands/execPromise.ts";

export interface Usage {
  /** Percent of one processor, on average since the program started. */
  cpu: number;
  /** Bytes. */
  memory: number;
}

export async function readUsage(pid: number): Promise<Usage> {
  const [cpu = 0, kilobytes = 0] = (await askSystem(pid)).split(/\s+/).map(Number);
  return { cpu, memory: kilobytes * 1024 };
}

function askSystem(pid: number): Promise<string> {
  if (process.platform !== "win32") {
    // In some languages, the number would otherwise have a decimal comma.
    return execPromise("ps", ["-o", "pcpu=,rss=", "-p", String(pid)], { env: { ...process.env, LC_ALL: "C" } });
  }
  const script = `$p = Get-Process -Id ${pid}
    "$(100 * $p.CPU / ((Get-Date) - $p.StartTime).TotalSeconds) $($p.WorkingSet64 / 1KB)"`;
  return execPromise("powershell.exe", ["-NoProfile", "-Command", script]);
}

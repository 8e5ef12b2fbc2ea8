import { readdirSync, readFileSync, readlinkSync } from "node:fs";
import { execPromise } from "../../../../node/commands/execPromise.ts";

export interface RunningProcess {
  pid: number;
  parentPid: number;
  /** Larger for later starts; the unit depends on the system. Together with the id, this identifies a process. */
  startedAt: number;
  /** Unknown on Windows. */
  isInTerminal?: boolean;
  /** The full path, or empty if the system doesn't tell. */
  executable: string;
  commandLine: string;
}

const limits = { timeout: 30_000, maxBuffer: 1 << 26 };

export async function listProcesses(): Promise<RunningProcess[]> {
  if (process.platform === "linux") return readProcFolder();
  return process.platform === "win32" ? await askPowerShell() : await askPs();
}

/** Reads synchronously: each of these files takes microseconds, but an asynchronous read 64 KB of memory. */
function readProcFolder(): RunningProcess[] {
  const pids = readdirSync("/proc").filter((name) => /^\d+$/.test(name));
  return pids.map((pid) => readProcess(Number(pid))).filter((each) => each !== undefined);
}

/** Returns undefined if the process has ended in the meantime. */
function readProcess(pid: number): RunningProcess | undefined {
  try {
    const status = readFileSync(`/proc/${pid}/stat`, "utf8");
    const words = readFileSync(`/proc/${pid}/cmdline`, "utf8");
    // The second field is a name in brackets, which can contain anything, even brackets.
    const fields = status.slice(status.lastIndexOf(")") + 2).split(" ");
    return {
      pid,
      parentPid: Number(fields[1]),
      startedAt: Number(fields[19]),
      isInTerminal: fields[4] !== "0",
      executable: readExecutable(pid),
      commandLine: words.replaceAll("\0", " ").trim(),
    };
  } catch {
    return undefined;
  }
}

/** Not readable for other users' processes, and for programs with special rights such as the router's server. */
function readExecutable(pid: number): string {
  try {
    return readlinkSync(`/proc/${pid}/exe`);
  } catch {
    return "";
  }
}

export async function askPs(): Promise<RunningProcess[]> {
  const args = ["-axww", "-o", "pid=,ppid=,tty=,lstart=,command="];
  const lines = await execPromise("ps", args, { ...limits, env: { ...process.env, LC_ALL: "C" } });
  return [...lines.matchAll(/^ *(\d+) +(\d+) +(\S+) +((?:\S+ +){4}\S+) +(.*)$/gm)].map(
    ([, pid, parentPid, terminal = "", startedAt = "", commandLine = ""]) => ({
      pid: Number(pid),
      parentPid: Number(parentPid),
      startedAt: Date.parse(startedAt),
      isInTerminal: !terminal.startsWith("?"),
      executable: "",
      commandLine,
    }),
  );
}

async function askPowerShell(): Promise<RunningProcess[]> {
  const script = `Get-CimInstance Win32_Process | Where-Object ExecutablePath | ForEach-Object { [PSCustomObject]@{
    pid = $_.ProcessId; parentPid = $_.ParentProcessId; executable = $_.ExecutablePath; commandLine = "$($_.CommandLine)"
    startedAt = ([DateTimeOffset]$_.CreationDate).ToUnixTimeMilliseconds() } } | ConvertTo-Json -Compress`;
  return JSON.parse(
    await execPromise("powershell.exe", ["-NoProfile", "-Command", script], limits),
  ) as RunningProcess[];
}

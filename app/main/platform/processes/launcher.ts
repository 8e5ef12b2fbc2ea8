import { type ChildProcess, spawn } from "node:child_process";
import type { Readable } from "node:stream";
import type { LauncherNews, LaunchOrder } from "./LaunchedProgram.ts";
import { signalTree } from "./processTree.ts";

// Runs in a process of its own and starts programs for the main process. Keep it small: the more memory it has, the
// longer each start takes.

/** Those that end with the main process. */
const running = new Set<ChildProcess>();

/** Needs `whenSent` in any case: without it, news that the main process can't take any more would end this process. */
function tell(news: LauncherNews, whenSent = () => {}): void {
  if (process.connected) process.send!(news, undefined, undefined, whenSent);
}

function start({ id, program, args, env, cwd, mayFinish }: LaunchOrder): void {
  const child = spawn(program, args, {
    env,
    cwd,
    windowsHide: true,
    stdio: ["ignore", "pipe", "pipe"],
    // Start the program in its own process group, which `processTree` needs. This also keeps a Ctrl+C in the terminal
    // away from the databases.
    detached: process.platform !== "win32",
  });
  if (!mayFinish) running.add(child);
  tell({ id, event: "started", pid: child.pid });
  child.on("error", ({ message }) => tell({ id, event: "error", message }));
  child.on("exit", () => tell({ id, event: "exit" }));
  child.on("close", (code, signal) => {
    running.delete(child);
    tell({ id, event: "close", code, signal });
  });
  const pass = (name: "stdout" | "stderr", stream: Readable) =>
    stream.setEncoding("utf8").on("data", (text: string) => {
      // A program that writes faster than the main process reads has to wait, as it would at a pipe.
      stream.pause();
      tell({ id, event: "output", stream: name, text }, () => stream.resume());
    });
  pass("stdout", child.stdout);
  pass("stderr", child.stderr);
}

process.on("message", (order: LaunchOrder) => {
  try {
    start(order);
  } catch (error) {
    const { id } = order;
    tell({ id, event: "started", pid: undefined });
    tell({ id, event: "error", message: String(error) });
    tell({ id, event: "close", code: null, signal: null });
  }
});

process.on("disconnect", () => {
  // The main process has ended, however that came about.
  for (const { pid } of running) if (pid) signalTree(pid, "SIGTERM");
  process.exit();
});

// These reach the main process too, which decides when to quit.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => undefined);

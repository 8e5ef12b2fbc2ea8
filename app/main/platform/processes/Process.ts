import { type ChildProcess, spawn } from "node:child_process";
import { createInterface } from "node:readline";
import type { Readable } from "node:stream";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import type { Logger, LogLevel } from "../../../shared/logging.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { endTree, signalTree } from "./processTree.ts";
import { readUsage, type Usage } from "./readUsage.ts";

export interface ProcessOptions {
  /** Others find the process by it. */
  name?: string;
  binPath: string;
  args?: string[];
  /** All that the program gets. Without it the program has the application's environment. */
  env?: NodeJS.ProcessEnv;
  cwd?: string;
  /** The levels at which the program's lines are logged. A stream without a level is not logged. */
  stdioLogging?: { stdout?: LogLevel | null; stderr?: LogLevel | null };
  /** Gets what the program has last written on its standard error, whenever it fails or is given up. */
  onError?: (standardError: string) => void;
  /** In this time, in milliseconds, the program is started again `autoRestartMaxTries` times at most. */
  autoRestartTryTimeout?: number;
  autoRestartMaxTries?: number;
}

const restartDelayMs = 500;
/** Servers may run for weeks and complain all the time. */
const maxKeptLength = 100_000;

/** A program that is to run until it is stopped. When it ends by itself, it is started again a few times. */
export class Process {
  readonly name: string | undefined;
  /** Null while nothing runs. */
  childProcess: ChildProcess | null = null;
  /** Whether the program could not be run or was given up. */
  errored = false;
  /** How often the program was started again without being asked. */
  restarts = 0;
  readonly #options: ProcessOptions;
  readonly #logger: Logger;
  #standardError = "";
  #nextStart: NodeJS.Timeout | undefined;
  #restartWindow: NodeJS.Timeout | undefined;
  #restartsInWindow = 0;
  #stopping: Promise<void> | undefined;

  /** Starts the program at once. */
  constructor(options: ProcessOptions) {
    if (typeof options.binPath !== "string") throw new Error("Invalid binPath provided for Process.");
    const { name } = options;
    this.name = name;
    this.#options = options;
    this.#logger = orvelLogger.child({ thread: "main", class: "Process", ...(name && { process: name }) });
    this.#startUnasked();
  }

  /** Fails when the program runs already. A program that can't be run shows a moment later, in `errored`. */
  async start(): Promise<void> {
    if (this.childProcess) throw new Error("Existing child process already running.");
    clearTimeout(this.#nextStart);
    const { name, binPath, args = [], env, cwd } = this.#options;
    const safeBinPath = getSafePath(binPath);
    const safeArgs = args.map((arg) => (/^[a-z]:[\\/]/i.test(arg) ? getSafePath(arg) : arg));
    const safeCwd = cwd ? getSafePath(cwd) : undefined;
    this.#logger.info("Starting Process: ", { name, safeBinPath, safeArgs, safeCwd });
    try {
      this.childProcess = spawn(safeBinPath, safeArgs, {
        env: env || undefined,
        cwd: safeCwd,
        windowsHide: true,
        // The leader of a group of its own, which `processTree` needs. It also keeps an interrupt in the terminal from
        // the databases.
        detached: process.platform !== "win32",
      });
    } catch (error) {
      this.#fail();
      throw error;
    }
    this.#logger.verbose("Spawned", { pid: this.childProcess.pid });
    this.errored = false;
    this.#watch(this.childProcess);
    addLiveProcess(this);
  }

  /** Ends the program with all that it has started. When that is done, nothing of it runs or will run. */
  stop(): Promise<void> {
    clearTimeout(this.#nextStart);
    if (this.#restartWindow) this.#closeRestartWindow();
    removeLiveProcess(this);
    if (this.childProcess) {
      this.#stopping ??= this.#endChild(this.childProcess).finally(() => {
        this.#stopping = undefined;
      });
    }
    return this.#stopping ?? Promise.resolve();
  }

  async restart(): Promise<void> {
    await this.stop();
    await this.start();
  }

  async stats(): Promise<Usage> {
    if (!this.childProcess?.pid) throw new Error("No child process to retrieve stats for.");
    return await readUsage(this.childProcess.pid);
  }

  #watch(child: ChildProcess): void {
    const isWanted = () => this.childProcess === child && !this.#stopping;
    const { stdout, stderr } = this.#options.stdioLogging || { stdout: "verbose", stderr: "warn" };
    // Also what nobody logs is read, since a program stops at a full pipe.
    const readLines = (stream: Readable, handle: (line: string) => void) =>
      createInterface(stream).on("line", (line) => {
        if (isWanted()) handle(line);
      });
    readLines(child.stdout!, (line) => {
      if (stdout) this.#logger.log(stdout, line);
    });
    readLines(child.stderr!, (line) => {
      if (this.#options.onError) this.#standardError = (this.#standardError + line).slice(-maxKeptLength);
      if (stderr) this.#logger.log(stderr, line);
    });

    child.on("error", (error) => {
      this.#logger.error("The program failed.", { error });
      if (isWanted()) this.#fail();
    });
    child.on("exit", () => {
      // The workers of a killed server would keep its port, and with it this pipe.
      if (isWanted()) signalTree(child.pid!, "SIGTERM");
    });
    child.on("close", (code, signal) => {
      this.#logger.verbose(`PID: ${child.pid} closed with`, { code, signal });
      if (!isWanted()) return;
      this.childProcess = null;
      this.#startAgain();
    });
  }

  #startAgain(): void {
    const { autoRestartMaxTries, autoRestartTryTimeout } = this.#options;
    if (this.#restartsInWindow >= (autoRestartMaxTries || 3)) {
      this.#logger.error("The program ends again and again and is not started any more.");
      // The count stays: after the next start one more end is enough.
      clearTimeout(this.#restartWindow);
      this.#restartWindow = undefined;
      this.#fail();
      return;
    }
    this.#nextStart = setTimeout(() => {
      this.#startUnasked();
      this.restarts++;
      this.#restartsInWindow++;
      this.#restartWindow ??= setTimeout(() => this.#closeRestartWindow(), autoRestartTryTimeout || 10_000).unref();
    }, restartDelayMs);
  }

  #startUnasked(): void {
    this.start().catch((error: unknown) => this.#logger.error("The program could not be started.", { error }));
  }

  #closeRestartWindow(): void {
    clearTimeout(this.#restartWindow);
    this.#restartWindow = undefined;
    this.#restartsInWindow = 0;
  }

  #fail(): void {
    this.errored = true;
    this.#options.onError?.(this.#standardError);
  }

  async #endChild({ pid }: ChildProcess): Promise<void> {
    this.#logger.info("Killing process", { pid });
    if (pid) await endTree(pid);
    this.childProcess = null;
  }
}

const liveProcesses = new Set<Process>();

function addLiveProcess(live: Process): void {
  if (liveProcesses.size === 0) {
    process.on("exit", endAtExit);
    process.prependListener("SIGINT", endAtInterrupt);
  }
  liveProcesses.add(live);
}

function removeLiveProcess(live: Process): void {
  if (!liveProcesses.delete(live) || liveProcesses.size > 0) return;
  process.off("exit", endAtExit);
  process.off("SIGINT", endAtInterrupt);
}

async function stopAll(): Promise<void> {
  await Promise.all([...liveProcesses].map((live) => live.stop()));
}

/** Nobody waits any more, but all get their signals. */
function endAtExit(): void {
  void stopAll();
}

function endAtInterrupt(): void {
  // Whoever else listens ends this process in an order of its own, and may ask the user first.
  if (process.listenerCount("SIGINT") === 1) void stopAll().then(() => process.exit(130));
}

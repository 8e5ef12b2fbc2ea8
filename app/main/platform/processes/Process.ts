import { createInterface } from "node:readline";
import type { Readable } from "node:stream";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import type { Logger, LogLevel } from "../../../shared/logging.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { LaunchedProgram } from "./LaunchedProgram.ts";
import { endTree, signalTree } from "./processTree.ts";
import { readUsage, type Usage } from "./readUsage.ts";

export interface ProcessOptions {
  /** Other code finds the process by this name. */
  name?: string;
  binPath: string;
  args?: string[];
  /** The program's complete environment. By default, it inherits the application's environment. */
  env?: NodeJS.ProcessEnv;
  cwd?: string;
  /** The levels at which the program's lines are logged. A stream without a level is not logged. */
  stdioLogging?: { stdout?: LogLevel | null; stderr?: LogLevel | null };
  /** Called when the program can't be run or is given up. Receives the last part of its standard error. */
  onError?: (standardError: string) => void;
  /** Within this time, in milliseconds, the program is restarted at most `autoRestartMaxTries` times. */
  autoRestartTryTimeout?: number;
  autoRestartMaxTries?: number;
  /** The program starts only after this. */
  startsAfter?: Promise<unknown> | undefined;
}

const restartDelayMs = 500;
/** Limits the standard error that is kept, because a server may run for weeks and write errors all the time. */
const maxKeptLength = 100_000;
const maxLastLines = 10;

/** Runs a program until `stop` is called. If the program exits by itself, it is restarted a few times. */
export class Process {
  readonly name: string | undefined;
  /** Null while the program is not running. */
  childProcess: LaunchedProgram | null = null;
  /** Whether the program could not be run, or was given up after too many restarts. */
  errored = false;
  /** How often the program was restarted automatically. */
  restarts = 0;
  /** The end of the standard error since the program was last started. */
  lastErrorLines: readonly string[] = [];
  readonly #options: ProcessOptions;
  readonly #logger: Logger;
  #standardError = "";
  #nextStart: NodeJS.Timeout | undefined;
  #restartWindow: NodeJS.Timeout | undefined;
  #restartsInWindow = 0;
  #stopping: Promise<void> | undefined;

  /** Starts the program at once, unless it has to wait. */
  constructor(options: ProcessOptions) {
    if (typeof options.binPath !== "string") throw new Error("Invalid binPath provided for Process.");
    const { name } = options;
    this.name = name;
    this.#options = options;
    this.#logger = orvelLogger.child({ thread: "main", class: "Process", ...(name && { process: name }) });
    this.#startUnasked();
  }

  /**
   * Done when the program has its process id. Rejects if it is already running. If it can't be run, `errored` becomes
   * true a moment later.
   */
  async start(): Promise<void> {
    if (this.childProcess) throw new Error("Existing child process already running.");
    clearTimeout(this.#nextStart);
    const { name, binPath, args = [], env, cwd, startsAfter } = this.#options;
    const safeBinPath = getSafePath(binPath);
    const safeArgs = args.map((arg) => (/^[a-z]:[\\/]/i.test(arg) ? getSafePath(arg) : arg));
    const safeCwd = cwd ? getSafePath(cwd) : undefined;
    this.#logger.info("Starting Process: ", { name, safeBinPath, safeArgs, safeCwd });
    const child = new LaunchedProgram(safeBinPath, safeArgs, { env, cwd: safeCwd, startsAfter });
    this.childProcess = child;
    this.errored = false;
    this.lastErrorLines = [];
    this.#watch(child);
    addLiveProcess(this);
    await child.hasStarted;
    this.#logger.verbose("Spawned", { pid: child.pid });
  }

  /** Ends the program and everything it has started. When this resolves, nothing runs and no restart is pending. */
  stop(): Promise<void> {
    clearTimeout(this.#nextStart);
    if (this.#restartWindow) this.#closeRestartWindow();
    removeLiveProcess(this);
    if (this.childProcess) {
      this.#stopping ??= this.#endChild(this.childProcess).finally(() => {
        this.#stopping = undefined;
      });
      // From here on, nobody takes its end for a crash.
      this.childProcess.cancelStart();
    }
    return this.#stopping ?? Promise.resolve();
  }

  async restart(): Promise<void> {
    await this.stop();
    await this.start();
  }

  async stats(): Promise<Usage> {
    await this.childProcess?.hasStarted;
    if (!this.childProcess?.pid) throw new Error("No child process to retrieve stats for.");
    return await readUsage(this.childProcess.pid);
  }

  #watch(child: LaunchedProgram): void {
    const isWanted = () => this.childProcess === child && !this.#stopping;
    const { stdout, stderr } = this.#options.stdioLogging || { stdout: "verbose", stderr: "warn" };
    // Read the output even if it is not logged, because a program blocks when its pipe is full.
    const readLines = (stream: Readable, handle: (line: string) => void) =>
      createInterface(stream).on("line", (line) => {
        if (isWanted()) handle(line);
      });
    readLines(child.stdout, (line) => {
      if (stdout) this.#logger.log(stdout, line);
    });
    readLines(child.stderr, (line) => {
      if (this.#options.onError) this.#standardError = (this.#standardError + line).slice(-maxKeptLength);
      if (line.trim()) this.lastErrorLines = [...this.lastErrorLines, line].slice(-maxLastLines);
      if (stderr) this.#logger.log(stderr, line);
    });

    child.on("error", (error) => {
      this.#logger.error("The program failed.", { error });
      if (isWanted()) this.#fail();
    });
    child.on("exit", () => {
      // If a server is killed, its workers keep running. They would keep its port and this pipe open.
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
      // Keep the count: after the next start, a single exit is enough to give up again.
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

  async #endChild(child: LaunchedProgram): Promise<void> {
    await child.hasStarted;
    const { pid } = child;
    this.#logger.info("Killing process", { pid });
    if (pid) await endTree(pid);
    this.childProcess = null;
  }
}

const liveProcesses = new Set<Process>();

function addLiveProcess(live: Process): void {
  if (liveProcesses.size === 0) process.prependListener("SIGINT", endAtInterrupt);
  liveProcesses.add(live);
}

function removeLiveProcess(live: Process): void {
  if (liveProcesses.delete(live) && liveProcesses.size === 0) process.off("SIGINT", endAtInterrupt);
}

async function stopAll(): Promise<void> {
  await Promise.all([...liveProcesses].map((live) => live.stop()));
}

function endAtInterrupt(): void {
  // If there is another SIGINT listener, it handles quitting itself, and may ask the user first.
  if (process.listenerCount("SIGINT") === 1) void stopAll().then(() => process.exit(130));
}

import { type ChildProcess, fork } from "node:child_process";
import { EventEmitter } from "node:events";
import { PassThrough } from "node:stream";
import { endTree, send } from "./processTree.ts";

export interface LaunchOrder {
  id: number;
  program: string;
  args: string[];
  env: NodeJS.ProcessEnv;
  cwd: string | undefined;
  /** It goes on when the main process is gone. */
  mayFinish: boolean;
}

/** What the launcher tells of a program: first `started`, last `close`. */
export type LauncherNews = { id: number } & (
  | { event: "started"; pid: number | undefined }
  | { event: "output"; stream: "stdout" | "stderr"; text: string }
  | { event: "error"; message: string }
  | { event: "exit" }
  | { event: "close"; code: number | null; signal: NodeJS.Signals | null }
);

interface Events {
  error: [Error];
  exit: [];
  /** Nothing writes to the outputs any more. */
  close: [code: number | null, signal: NodeJS.Signals | null];
}

interface Options {
  env?: NodeJS.ProcessEnv | undefined;
  cwd?: string | undefined;
  startsAfter?: Promise<unknown> | undefined;
  mayFinish?: boolean;
}

let launcher: ChildProcess | undefined;
/** The running programs, by the ids of their orders. */
const programs = new Map<number, LaunchedProgram>();
let lastId = 0;

/**
 * Runs a program, like Node's `ChildProcess`. A small process of its own starts it, because each start blocks the
 * process that does it, and longer the more memory that process has. While ten sites start, this one would do little
 * else.
 */
export class LaunchedProgram extends EventEmitter<Events> {
  /** Not known until `hasStarted` is done. Stays undefined if the program can't be run. */
  pid: number | undefined;
  readonly stdout = new PassThrough();
  readonly stderr = new PassThrough();
  readonly hasStarted: Promise<void>;
  readonly #start = Promise.withResolvers<void>();
  readonly #id = ++lastId;
  #isOrdered = false;
  #hasEnded = false;

  constructor(program: string, args: string[], { env = process.env, cwd, startsAfter, mayFinish = false }: Options) {
    super();
    this.hasStarted = this.#start.promise;
    programs.set(this.#id, this);
    const order = () => {
      // Its start may have been cancelled meanwhile.
      if (!programs.has(this.#id)) return;
      this.#isOrdered = true;
      startLauncher().send({ id: this.#id, program, args, env, cwd, mayFinish } satisfies LaunchOrder);
    };
    if (startsAfter) void startsAfter.then(order);
    else order();
  }

  /** Without effect unless the program still waits for its start. */
  cancelStart(): void {
    if (this.#isOrdered || !programs.has(this.#id)) return;
    this.learn({ id: this.#id, event: "started", pid: undefined });
    this.learn({ id: this.#id, event: "close", code: null, signal: null });
  }

  kill(signal: NodeJS.Signals): void {
    void this.hasStarted.then(() => {
      // After its end, another program may have its id.
      if (this.pid && !this.#hasEnded) send(this.pid, signal);
    });
  }

  learn(news: LauncherNews): void {
    if (news.event === "started") {
      this.pid = news.pid;
      this.#start.resolve();
    } else if (news.event === "output") {
      this[news.stream].write(news.text);
    } else if (news.event === "error") {
      this.emit("error", new Error(news.message));
    } else if (news.event === "exit") {
      this.#hasEnded = true;
      this.emit("exit");
    } else {
      programs.delete(news.id);
      // Only running programs keep this process alive.
      if (programs.size === 0) launcher?.unref();
      this.stdout.end();
      this.stderr.end();
      this.emit("close", news.code, news.signal);
    }
  }
}

/** Call this while there is time, so that the first program doesn't have to wait for the launcher. */
export function startLauncher(): ChildProcess {
  launcher ??= forkLauncher();
  if (programs.size > 0) launcher.ref();
  return launcher;
}

function forkLauncher(): ChildProcess {
  const script = new URL("launcher.ts", import.meta.url);
  const child = fork(script, { execArgv: [], stdio: ["ignore", "ignore", "inherit", "ipc"] });
  child.unref();
  child.channel!.unref();
  child.on("message", (news: LauncherNews) => programs.get(news.id)?.learn(news));
  // It could not be started, or an order could not be sent. Either way it has ended.
  child.on("error", () => undefined);
  child.on("close", () => {
    launcher = undefined;
    for (const [id, program] of programs) void endWithoutLauncher(id, program);
  });
  return child;
}

/** Nobody reads what the program writes any more, so it ends. */
async function endWithoutLauncher(id: number, program: LaunchedProgram): Promise<void> {
  if (program.pid) await endTree(program.pid);
  else program.learn({ id, event: "started", pid: undefined });
  program.learn({ id, event: "close", code: null, signal: null });
}

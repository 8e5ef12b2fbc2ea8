import { spawn, type ChildProcess } from "node:child_process";
import { readlinkSync, rmSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { callListener } from "./failures.ts";
import { findBrowser } from "./findBrowser.ts";
import { openInRunningBrowser } from "./openInRunningBrowser.ts";

const WAIT_FOR_START_MS = 15_000;
const RETRY_MS = 100;

/** A message of the browser's debugging protocol: an answer to a command, or an event. */
interface BrowserMessage {
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: string;
  params?: Record<string, unknown>;
  sessionId?: string;
}

export interface BrowserEvent {
  /** As the browser names it, or `ended` when the browser is gone with all its windows. */
  method: string;
  params: Record<string, unknown>;
}

export type BrowserListener = (event: BrowserEvent) => void;

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
}

/**
 * The installed browser as one process that shows all windows of the application. It is steered through a pipe, and
 * ends by itself when the pipe closes, also when this process was killed.
 */
export class Browser {
  readonly #profilePath: string;
  readonly #name: string;
  #hasHardwareAcceleration = true;
  #process: ChildProcess | null = null;
  /** Of the process that runs or will run. */
  #start: Promise<void> | null = null;
  #isRunning = false;
  #lastId = 0;
  readonly #commands = new Map<number, { resolve: (result: unknown) => void; reject: (error: Error) => void }>();
  /** By target. */
  readonly #listeners = new Map<string, BrowserListener>();
  /** The target of each session. */
  readonly #sessions = new Map<string, string>();
  /** By address. */
  readonly #awaitedWindows = new Map<string, (targetId: string) => void>();

  constructor(profilePath: string, name: string) {
    this.#profilePath = profilePath;
    this.#name = name;
  }

  /** Started without a window, it stays until it is stopped, whether windows are open or not. */
  start(): Promise<void> {
    return this.#start ?? this.#startBy(this.#launch());
  }

  /** To be said before the first window opens: a browser that runs already is started anew. */
  disableHardwareAcceleration(): void {
    this.#hasHardwareAcceleration = false;
    if (!this.#start) return;
    const restart = async (last: Promise<void>) => {
      await last.catch(() => undefined);
      this.#isRunning = false;
      // Asked to end by a signal, the browser would put questions about its pages to its user.
      this.#process?.stdio[3]?.destroy();
      await this.#launch();
    };
    this.#startBy(restart(this.#start)).catch(() => undefined);
  }

  async command<Result>(method: string, params: object = {}, sessionId?: string): Promise<Result> {
    const input = this.#process?.stdio[3] as Writable | undefined;
    if (!input) throw new Error("The browser has ended.");
    const id = ++this.#lastId;
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    this.#commands.set(id, { resolve, reject });
    input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return (await promise) as Result;
  }

  /**
   * Opens a window without the browser's own controls and gives its target. Other users of this machine can read the
   * address.
   */
  async openWindow(address: string): Promise<string> {
    await this.start();
    const { promise, resolve, reject } = Promise.withResolvers<string>();
    this.#awaitedWindows.set(address, resolve);
    const timer = setTimeout(reject, WAIT_FOR_START_MS, new Error("The browser opened no window."));
    try {
      const args = [...this.#listSwitches(), `--app=${address}`];
      if (!(await openInRunningBrowser(this.#profilePath, args))) {
        // A second start with the same profile hands the address to the running browser and ends.
        this.#spawn(args, "ignore").on("error", reject);
      }
      return await promise;
    } finally {
      clearTimeout(timer);
      this.#awaitedWindows.delete(address);
    }
  }

  /** To all that the browser tells of a target. */
  listen(targetId: string, listener: BrowserListener): void {
    this.#listeners.set(targetId, listener);
  }

  unlisten(targetId: string): void {
    this.#listeners.delete(targetId);
  }

  #startBy(start: Promise<void>): Promise<void> {
    this.#start = start;
    start.catch(() => {
      if (this.#start === start) this.#start = null;
    });
    return start;
  }

  async #launch(): Promise<void> {
    const deadline = Date.now() + WAIT_FOR_START_MS;
    this.#dropForeignLock();
    for (;;) {
      const args = [...this.#listSwitches(), "--no-startup-window", "--remote-debugging-pipe"];
      const child = this.#spawn(args, "pipe");
      this.#process = child;
      this.#read(child);
      try {
        await this.command("Target.setDiscoverTargets", { discover: true });
        this.#isRunning = true;
        return;
      } catch (error) {
        // The browser of a run that just ended may still be there: it takes over the start, and this process ends well.
        const isTakenOver = child.exitCode === 0 && Date.now() < deadline;
        if (!isTakenOver) throw error;
        await wait(RETRY_MS);
      }
    }
  }

  #spawn(args: string[], pipe: "pipe" | "ignore"): ChildProcess {
    const program = findBrowser();
    if (!program) throw new Error("No browser of the Chromium family was found.");
    if (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
      throw new Error("There is no display.");
    }
    return spawn(program, args, {
      stdio: ["ignore", "ignore", "ignore", pipe, pipe],
      // In a group of its own, an interrupt in the terminal reaches the application alone, which may ask before it quits.
      detached: process.platform !== "win32",
    });
  }

  #listSwitches(): string[] {
    return [
      `--user-data-dir=${this.#profilePath}`,
      `--class=${this.#name}`,
      "--no-first-run",
      "--no-default-browser-check",
      "--disable-background-networking",
      "--disable-component-update",
      "--disable-sync",
      "--disable-quic",
      "--disable-features=Translate,MediaRouter",
      "--hide-crash-restore-bubble",
      // Without these the browser asks for the user's keyring, where it keeps nothing of ours.
      "--password-store=basic",
      "--use-mock-keychain",
      // The browser refuses to run as root with its sandbox, and warns in each window without it unless it is a test.
      ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
      ...(this.#hasHardwareAcceleration ? [] : ["--disable-gpu"]),
    ];
  }

  #read(child: ChildProcess): void {
    const [, , , input, output] = child.stdio as [null, null, null, Writable, Readable];
    let rest = "";
    output.setEncoding("utf8");
    output.on("data", (text: string) => {
      const messages = (rest + text).split("\0");
      rest = messages.pop() ?? "";
      for (const message of messages) this.#receive(JSON.parse(message) as BrowserMessage);
    });
    // The end of the process tells all that a broken pipe would.
    for (const stream of [input, output]) stream.on("error", () => undefined);
    const end = (reason: string) => {
      if (this.#process === child) this.#end(reason);
    };
    child.on("error", (error) => end(error.message));
    child.on("exit", (code, signal) => end(`The browser ended with ${signal ?? `code ${code}`}.`));
  }

  #receive(message: BrowserMessage): void {
    if (message.id !== undefined) {
      const command = this.#commands.get(message.id);
      this.#commands.delete(message.id);
      if (message.error) command?.reject(new Error(message.error.message));
      else command?.resolve(message.result);
      return;
    }
    const { method = "", params = {}, sessionId = "" } = message;
    const info = params.targetInfo as TargetInfo;
    if (method === "Target.targetCreated") this.#meet(info, true);
    if (method === "Target.targetInfoChanged") this.#meet(info, false);
    if (method === "Target.attachedToTarget") this.#sessions.set(params.sessionId as string, info.targetId);
    if (method === "Target.detachedFromTarget") this.#sessions.delete(params.sessionId as string);
    const targetId = method === "Target.targetDestroyed" ? (params.targetId as string) : this.#sessions.get(sessionId);
    if (targetId) this.#tell(targetId, { method, params });
  }

  #meet({ targetId, type, url }: TargetInfo, isNew: boolean): void {
    const meet = this.#awaitedWindows.get(url);
    if (meet) meet(targetId);
    // Pages that nobody of ours opened, such as a new tab by a shortcut of the browser, have no place here.
    else if (isNew && type === "page" && url) this.command("Target.closeTarget", { targetId }).catch(() => undefined);
  }

  #tell(targetId: string, event: BrowserEvent): void {
    callListener(() => this.#listeners.get(targetId)?.(event));
  }

  #end(reason: string): void {
    this.#process = null;
    if (this.#isRunning) this.#start = null;
    this.#isRunning = false;
    for (const { reject } of this.#commands.values()) reject(new Error(reason));
    this.#commands.clear();
    this.#sessions.clear();
    for (const targetId of this.#listeners.keys()) this.#tell(targetId, { method: "ended", params: { reason } });
    this.#listeners.clear();
  }

  /**
   * The browser marks its profile with this machine's name, and takes the mark of another name for another machine's
   * browser. Only this application uses the profile, so such a mark is older than the machine's name.
   */
  #dropForeignLock(): void {
    const lock = join(this.#profilePath, "SingletonLock");
    try {
      if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
    } catch {
      // No lock is the usual case.
    }
  }
}

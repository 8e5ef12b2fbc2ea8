import { spawn, type ChildProcess } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, readlinkSync, rmSync } from "node:fs";
import { hostname } from "node:os";
import { dirname, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { replaceFile } from "../../node/files/replaceFile.ts";
import { callListener } from "./failures.ts";
import { findBrowser, placeProfile } from "./findBrowser.ts";
import { openInRunningBrowser } from "./openInRunningBrowser.ts";

/** Otherwise the browser would ask whether to save the password of each new site, and cover the site's controls with that. */
const quietPreferences = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

const remedy = "install Google Chrome or Chromium, but not from Flatpak.";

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
  /** The protocol's name of the event, or `ended` when the browser and all its windows are gone. */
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
 * Runs the installed browser as one process that shows all windows of the application. We control it through a pipe.
 * The browser exits by itself when the pipe closes, even if this process was killed.
 */
export class Browser {
  readonly #givenProfilePath: string;
  readonly #name: string;
  /** Chosen at every start, since people may install a browser in the meantime. */
  #program = "";
  #profilePath = "";
  #hasHardwareAcceleration = true;
  #process: ChildProcess | null = null;
  /** The start of the current browser process; null if none is running or starting. */
  #start: Promise<void> | null = null;
  #isRunning = false;
  #lastId = 0;
  readonly #commands = new Map<number, { resolve: (result: unknown) => void; reject: (error: Error) => void }>();
  /** By target id. */
  readonly #listeners = new Map<string, BrowserListener>();
  /** The target id of each session id. */
  readonly #sessions = new Map<string, string>();
  /** Windows that are being opened, by address. */
  readonly #awaitedWindows = new Map<string, (targetId: string) => void>();

  constructor(profilePath: string, name: string) {
    this.#givenProfilePath = profilePath;
    this.#name = name;
  }

  get isRunning(): boolean {
    return this.#isRunning;
  }

  /** Starts the browser without a window. It keeps running until it is stopped, whether windows are open or not. */
  start(): Promise<void> {
    return this.#start ?? this.#startBy(this.#launch());
  }

  /** Call this before the first window opens: it restarts a browser that is already running. */
  disableHardwareAcceleration(): void {
    this.#hasHardwareAcceleration = false;
    if (!this.#start) return;
    const restart = async (last: Promise<void>) => {
      await last.catch(() => undefined);
      this.#isRunning = false;
      // Closing the pipe ends the browser. On a signal, it would first ask the user about the open pages.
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
   * Opens a window without the browser's own controls and returns its target id. Other users of this machine can read
   * the address, so it must not contain secrets.
   */
  async openWindow(address: string): Promise<string> {
    await this.start();
    const { promise, resolve, reject } = Promise.withResolvers<string>();
    this.#awaitedWindows.set(address, resolve);
    const timer = setTimeout(reject, WAIT_FOR_START_MS, new Error("The browser opened no window."));
    try {
      const args = [...this.#listSwitches(), `--app=${address}`];
      if (!(await openInRunningBrowser(this.#profilePath, args))) {
        // A second browser process with the same profile passes the address to the running browser and exits.
        this.#spawn(args, "ignore").on("error", reject);
      }
      return await promise;
    } finally {
      clearTimeout(timer);
      this.#awaitedWindows.delete(address);
    }
  }

  /** Calls `listener` for every event of the target. */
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
    const program = findBrowser();
    if (!program) throw new Error(`No browser of the Chromium family was found. Please ${remedy}`);
    this.#program = program;
    this.#profilePath = placeProfile(this.#givenProfilePath, program);
    this.#dropForeignLock();
    this.#silence();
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
        // The browser of the last run may still be ending. It takes over this start, and our process exits with 0.
        const isTakenOver = child.exitCode === 0 && Date.now() < deadline;
        if (!isTakenOver) throw error;
        await wait(RETRY_MS);
      }
    }
  }

  #spawn(args: string[], pipe: "pipe" | "ignore"): ChildProcess {
    if (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
      throw new Error("There is no display.");
    }
    return spawn(this.#program, args, {
      stdio: ["ignore", "ignore", "ignore", pipe, pipe],
      // In its own process group, the browser doesn't get Ctrl+C. The application does, and may ask before it quits.
      detached: process.platform !== "win32",
    });
  }

  #listSwitches(): string[] {
    const isKdeOnX11 = process.env.XDG_CURRENT_DESKTOP?.includes("KDE") && !process.env.WAYLAND_DISPLAY;
    return [
      `--user-data-dir=${this.#profilePath}`,
      `--class=${this.#name}`,
      // Under X11, new windows would be as high as the screen, and KDE's desktop would keep them so, whatever size we give them then.
      // Elsewhere, this would only make the developer tools forget their own size.
      ...(isKdeOnX11 ? ["--window-size=1000,600"] : []),
      "--no-first-run",
      "--no-default-browser-check",
      "--disable-background-networking",
      "--disable-component-update",
      "--disable-sync",
      "--disable-quic",
      "--disable-features=Translate,MediaRouter",
      "--hide-crash-restore-bubble",
      // The browser of Playwright, which draws the windows in Ubuntu's containers, would say in each that it is only for tests.
      "--disable-infobars",
      // Without these, the browser asks the user to unlock their keyring, although it keeps nothing of ours there.
      "--password-store=basic",
      "--use-mock-keychain",
      // As root, the browser only runs without its sandbox. `--test-type` hides its warning about that in each window.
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
    // Broken pipes need no handling: the `exit` event reports the end of the process.
    for (const stream of [input, output]) stream.on("error", () => undefined);
    const end = (reason: string) => {
      if (this.#process === child) this.#end(reason);
    };
    child.on("error", (error) => end(error.message));
    child.on("exit", (code, signal) => {
      // Ubuntu lets no browser run that was unpacked by hand.
      const advice = this.#isRunning ? "" : ` If it does so again, ${remedy}`;
      end(`The browser ended with ${signal ?? `code ${code}`}.${advice}`);
    });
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
    // Close pages that we didn't open, such as a new tab from one of the browser's shortcuts.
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

  /** The browser reads its preferences only when it starts. */
  #silence(): void {
    const path = join(this.#profilePath, "Default", "Preferences");
    try {
      const known = existsSync(path) ? (JSON.parse(readFileSync(path, "utf8")) as object) : {};
      mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
      replaceFile(path, JSON.stringify({ ...known, ...quietPreferences }), { mode: 0o600 });
    } catch {
      // The window opens all the same.
    }
  }

  /**
   * The browser marks its profile with this machine's name. If the machine was renamed since, the browser thinks that
   * another machine is using the profile. Only this application uses it, so a mark with another name is outdated.
   */
  #dropForeignLock(): void {
    const lock = join(this.#profilePath, "SingletonLock");
    try {
      if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
    } catch {
      // Usually there is no lock.
    }
  }
}

import { spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import type { ShellApp } from "../shell.ts";
import { callListener } from "./failures.ts";
import { type Instance, moveToDesktop, RELAUNCHED, type SecondStart } from "./Instance.ts";
import type { PageServer } from "./PageServer.ts";
import { PreventableEvent } from "./PreventableEvent.ts";
import { registerScheme } from "./registerScheme.ts";
import { getUserFolder } from "./userFolders.ts";
import type { Windows } from "./Windows.ts";

/** Who signals a whole process group may reach this process twice, the second time through its parent. */
const ECHO_MS = 1000;

interface Collaborators {
  instance: Instance;
  server: PageServer;
  windows: Windows;
}

interface Options {
  appPath: string;
  userDataPath: string;
  productName: string;
  iconPath: string;
}

export class Application implements ShellApp {
  readonly appPath: string;
  readonly userDataPath: string;
  readonly executablePath = process.execPath;
  readonly #productName: string;
  readonly #iconPath: string;
  readonly #collaborators: Collaborators;
  readonly #events = new EventEmitter();
  #ready: Promise<void> | null = null;
  #willRelaunch = false;

  constructor({ appPath, userDataPath, productName, iconPath }: Options, collaborators: Collaborators) {
    this.appPath = appPath;
    this.userDataPath = userDataPath;
    this.#productName = productName;
    this.#iconPath = iconPath;
    this.#collaborators = collaborators;
  }

  getPath(name: "home" | "temp" | "downloads" | "desktop"): string {
    return getUserFolder(name);
  }

  requestSingleInstanceLock(): boolean {
    if (!this.#collaborators.instance.begin()) return false;
    void this.whenReady();
    return true;
  }

  registerScheme(scheme: string): void {
    registerScheme(scheme, this.#productName, this.#iconPath).catch((error: Error) => {
      process.stderr.write(`Links of ${scheme}: don't reach ${this.#productName}: ${error.message}\n`);
    });
  }

  disableHardwareAcceleration(): void {
    this.#collaborators.instance.browser.disableHardwareAcceleration();
  }

  whenReady(): Promise<void> {
    this.#ready ??= this.#start();
    return this.#ready;
  }

  focus(): void {
    this.#collaborators.windows.findCurrent()?.focus();
  }

  quit(): void {
    this.#collaborators.windows.notePlacements();
    const event = new PreventableEvent();
    callListener(() => this.#events.emit("before-quit", event));
    if (event.isPrevented || !this.#collaborators.windows.closeAll()) return;
    callListener(() => this.#events.emit("quit"));
    this.exit(0);
  }

  exit(code: number): void {
    process.exit(code);
  }

  relaunch(): void {
    if (this.#willRelaunch) return;
    this.#willRelaunch = true;
    process.once("exit", () => {
      spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
        env: { ...process.env, [RELAUNCHED]: "1" },
        detached: true,
        stdio: "inherit",
      }).unref();
    });
  }

  on(event: string, listener: (...args: never[]) => void): void {
    if (event === "ready") {
      void this.whenReady().then(() => callListener(listener as () => void));
      return;
    }
    this.#events.on(event, listener as (...args: unknown[]) => void);
    if (event === "second-instance") this.#collaborators.instance.lock.onText((text) => this.#hearSecondInstance(text));
  }

  off(event: string, listener: (...args: never[]) => void): void {
    this.#events.off(event, listener as (...args: unknown[]) => void);
  }

  tell(event: "second-instance" | "all-windows-closed", ...args: unknown[]): void {
    callListener(() => this.#events.emit(event, ...args));
  }

  async #start(): Promise<void> {
    for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) this.#quitAt(signal);
    this.#collaborators.instance.startBrowser();
    await this.#collaborators.server.listen();
  }

  /** A second signal ends the process immediately, unless it is only the echo of the first one. */
  #quitAt(signal: NodeJS.Signals): void {
    let isHeard = false;
    const hear = () => {
      if (isHeard) return;
      isHeard = true;
      // Not at once: the echo comes so soon that it would find no listener.
      setTimeout(() => process.off(signal, hear), ECHO_MS).unref();
      this.quit();
    };
    process.on(signal, hear);
  }

  #hearSecondInstance(text: string): void {
    const start = JSON.parse(text || "[]") as SecondStart;
    const argv = start.filter((part) => typeof part === "string");
    const desktop = start.find((part) => typeof part === "object");
    // The windows that are open stay where they are.
    if (desktop && !this.#collaborators.instance.browser.isRunning) moveToDesktop(desktop);
    this.tell("second-instance", argv);
  }
}

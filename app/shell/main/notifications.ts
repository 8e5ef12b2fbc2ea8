import { EventEmitter } from "node:events";
import type { NotificationOptions } from "../protocol.ts";
import type { DesktopShell } from "../shell.ts";
import type { ShellLog } from "./ShellLog.ts";
import { runProgram } from "../../node/commands/runProgram.ts";
import type { Windows } from "./Windows.ts";

/** By this name, a click anywhere on the notification counts. */
const CLICKED = "default";

export class Notifier {
  readonly #windows: Windows;
  readonly #shellLog: ShellLog;
  readonly #productName: string;

  constructor(windows: Windows, shellLog: ShellLog, productName: string) {
    this.#windows = windows;
    this.#shellLog = shellLog;
    this.#productName = productName;
  }

  /** Resolves when the notification is gone, with whether it was clicked. If nothing can show it, it is dropped. */
  show(options: NotificationOptions): Promise<boolean> {
    return this.#shellLog.perform("notification", [options], async () => {
      const isShown = process.platform === "linux" ? await this.#showByDesktop(options) : null;
      return isShown ?? (await this.#windows.findCurrent()?.questions.ask("notify", [options])) ?? false;
    });
  }

  /** Returns null if the desktop has no program for this. */
  async #showByDesktop({ title, body, silent }: NotificationOptions): Promise<boolean | null> {
    const options = [`--app-name=${this.#productName}`, `--action=${CLICKED}=Open`, "--wait"];
    if (silent) options.push("--hint=boolean:suppress-sound:true");
    try {
      const output = await runProgram("notify-send", [...options, "--", title, body]);
      return output.trim() === CLICKED;
    } catch {
      return null;
    }
  }
}

/** Creates the class that the application uses for its notifications. */
export function createNotificationClass(notifier: Notifier): DesktopShell["Notification"] {
  return class Notification {
    readonly #options: NotificationOptions;
    readonly #events = new EventEmitter();

    constructor(options: NotificationOptions) {
      this.#options = options;
    }

    show(): void {
      notifier.show(this.#options).then(
        (isClicked) => isClicked && this.#events.emit("click"),
        () => undefined,
      );
    }

    on(event: "click", listener: () => void): void {
      this.#events.on(event, listener);
    }
  };
}

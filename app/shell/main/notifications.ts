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
  readonly #look: string[];

  constructor(windows: Windows, shellLog: ShellLog, look: { productName: string; iconPath: string }) {
    this.#windows = windows;
    this.#shellLog = shellLog;
    this.#look = [`--app-name=${look.productName}`, `--icon=${look.iconPath}`];
  }

  /** Resolves when the notification is gone, with whether it was clicked. If nothing can show it, it is dropped. */
  show(options: NotificationOptions, opensSomething = true): Promise<boolean> {
    return this.#shellLog.perform("notification", [options], async () => {
      const isShown = process.platform === "linux" ? await this.#showByDesktop(options, opensSomething) : null;
      return isShown ?? (await this.#windows.findCurrent()?.questions.ask("notify", [options])) ?? false;
    });
  }

  /** Returns null if the desktop has no program for this. */
  async #showByDesktop({ title, body, silent }: NotificationOptions, opensSomething: boolean): Promise<boolean | null> {
    const options = [...this.#look];
    // Some desktops draw a button for it. The program then waits for an answer. Don't ask for that by `--wait`: it would also wait where
    // nothing can show the notification.
    if (opensSomething) options.push(`--action=${CLICKED}=Open`);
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
      // Add-ons may begin to listen right after this call.
      Promise.resolve()
        .then(() => notifier.show(this.#options, this.#events.listenerCount("click") > 0))
        .then(
          (isClicked) => isClicked && this.#events.emit("click"),
          () => undefined,
        );
    }

    on(event: "click", listener: () => void): void {
      this.#events.on(event, listener);
    }
  };
}

import { homedir } from "node:os";
import { resolve } from "node:path";
import type { LayerQuestions } from "../protocol.ts";
import type { FileDialogOptions, MessageBoxOptions, ShellDialogs, ShellWindow } from "../shell.ts";
import type { ShellLog } from "./ShellLog.ts";
import type { AppWindow } from "./AppWindow.ts";
import type { Windows } from "./Windows.ts";

type DialogName = "errorBox" | "messageBox" | "openDialog" | "saveDialog";

/** Sizes of windows that are opened only for a dialog. */
const sizes: Record<DialogName, { width: number; height: number }> = {
  errorBox: { width: 520, height: 320 },
  messageBox: { width: 520, height: 320 },
  openDialog: { width: 800, height: 600 },
  saveDialog: { width: 800, height: 600 },
};

export class Dialogs implements ShellDialogs {
  readonly #windows: Windows;
  readonly #shellLog: ShellLog;

  constructor(windows: Windows, shellLog: ShellLog) {
    this.#windows = windows;
    this.#shellLog = shellLog;
  }

  showErrorBox(title: string, content: string): void {
    this.#ask("errorBox", null, title, [title, content]).catch((error: Error) => {
      process.stderr.write(`${title}: ${content} (${error.message})\n`);
    });
  }

  async showMessageBox(window: ShellWindow | null, options: MessageBoxOptions) {
    const cancelId = options.cancelId ?? findCancelButton(options.buttons);
    const answer = await this.#ask("messageBox", window, options.title, [{ ...options, cancelId }]);
    return { response: cancelId, checkboxChecked: options.checkboxChecked ?? false, ...answer };
  }

  async showOpenDialog(window: ShellWindow | null, options: FileDialogOptions) {
    const answer = await this.#ask("openDialog", window, options.title ?? "", [options]);
    const filePaths = (answer?.filePaths ?? []).map(toAbsolute);
    return { canceled: filePaths.length === 0, filePaths };
  }

  async showSaveDialog(window: ShellWindow | null, options: FileDialogOptions) {
    const answer = await this.#ask("saveDialog", window, options.title ?? "", [options]);
    return answer?.filePath ? { canceled: false, filePath: toAbsolute(answer.filePath) } : { canceled: true };
  }

  /** Returns undefined if the window closed before the user answered. */
  #ask<Name extends DialogName>(
    name: Name,
    window: ShellWindow | null,
    title: string,
    args: Parameters<LayerQuestions[Name]>,
  ): Promise<ReturnType<LayerQuestions[Name]> | undefined> {
    return this.#shellLog.perform(name, args, async () => {
      const given = window?.isDestroyed() ? null : (window as AppWindow | null);
      const asked = given ?? this.#windows.findCurrent() ?? this.#windows.openDialogWindow(title, sizes[name]);
      // The user can't see a question in a minimised window.
      asked.appear();
      try {
        return await asked.questions.ask(name, args);
      } finally {
        this.#windows.closeIdleDialogWindow();
      }
    });
  }
}

/** A box that is closed without a choice must not count as consent. */
function findCancelButton(buttons: readonly string[]): number {
  const index = buttons.findIndex((button) => /^(cancel|no)$/i.test(button));
  return index < 0 ? Math.max(0, buttons.length - 1) : index;
}

function toAbsolute(path: string): string {
  return resolve(homedir(), path);
}

import type { PageStart, WireMenuItem } from "../protocol.ts";
import type { MenuItem, ShellMenus, ShellWindow } from "../shell.ts";
import { toWireMenu } from "../wireMenu.ts";
import type { AppWindow } from "./AppWindow.ts";
import { callListener } from "./failures.ts";
import type { Windows } from "./Windows.ts";

/** The main process's menus and shortcuts. The pages draw the menus and listen for the keys. */
export class Menus implements ShellMenus {
  readonly #windows: Windows;
  readonly #quit: () => void;
  #applicationMenu: WireMenuItem[] = [];
  #applicationActs = new Map<number, () => void>();
  #contextMenu = { copy: false, inspect: false };
  /** By accelerator. */
  readonly #shortcuts = new Map<string, () => void>();
  #openPopup: AbortController | null = null;
  #lastId = 0;

  constructor(windows: Windows, quit: () => void) {
    this.#windows = windows;
    this.#quit = quit;
  }

  setApplicationMenu(items: MenuItem[]): void {
    this.#applicationActs = new Map();
    this.#applicationMenu = this.#describe(items, this.#applicationActs);
    for (const window of this.#windows.all()) {
      if (window.options.menuBar) window.notify("menuBar", this.#applicationMenu);
    }
  }

  setContextMenu(options: { copy: boolean; inspect: boolean }): void {
    this.#contextMenu = options;
    for (const window of this.#windows.all()) window.notify("contextMenu", options);
  }

  popup(window: ShellWindow, items: MenuItem[], options: { x?: number; y?: number; onClose?(): void } = {}): void {
    this.#openPopup?.abort();
    const popup = new AbortController();
    this.#openPopup = popup;
    const acts = new Map<number, () => void>();
    const close = (id?: number | null) => {
      callListener(() => options.onClose?.());
      const act = acts.get(id ?? 0);
      if (act) callListener(act);
    };
    (window as AppWindow).questions
      .ask("popupMenu", [this.#describe(items, acts), { x: options.x, y: options.y }], popup.signal)
      .then(close, () => close());
  }

  /** The notices that a page gets together with its document. */
  describeFor(window: AppWindow): PageStart["notices"] {
    return {
      menuBar: window.options.menuBar ? [this.#applicationMenu] : undefined,
      contextMenu: [this.#contextMenu],
      shortcuts: [[...this.#shortcuts.keys()]],
    };
  }

  clickApplicationMenu(id: number): void {
    const act = this.#applicationActs.get(id);
    if (act) callListener(act);
  }

  registerShortcut(accelerator: string, listener: () => void): void {
    this.#shortcuts.set(accelerator, listener);
    this.#tellShortcuts();
  }

  unregisterShortcut(accelerator: string): void {
    this.#shortcuts.delete(accelerator);
    this.#tellShortcuts();
  }

  pressShortcut(accelerator: string): void {
    const listener = this.#shortcuts.get(accelerator);
    if (listener) callListener(listener);
  }

  #tellShortcuts(): void {
    for (const window of this.#windows.all()) window.notify("shortcuts", [...this.#shortcuts.keys()]);
  }

  /** Ids are never reused, so a click on a menu that was just replaced does nothing. */
  #describe(items: MenuItem[], acts: Map<number, () => void>): WireMenuItem[] {
    const performRole = (role: "close" | "minimize" | "quit") => {
      if (role === "quit") this.#quit();
      else this.#windows.focused()?.[role]();
    };
    return toWireMenu(items, performRole, (act) => {
      acts.set(++this.#lastId, act);
      return this.#lastId;
    });
  }
}

/**
 * Keeps the files and links that the system wants to open before the main window exists. They are opened when the
 * window's page reports that it is ready.
 */
export class PendingOpens {
  readonly #pending: (() => void)[] = [];
  readonly #openWindow: () => void;

  constructor(openWindow: () => void) {
    this.#openWindow = openWindow;
  }

  handle(open: () => void): void {
    if (globalThis.mainWindow) {
      open();
      return;
    }
    this.#pending.push(open);
    if (globalThis.appReady) this.#openWindow();
  }

  release(): void {
    for (const open of this.#pending.splice(0)) open();
  }
}

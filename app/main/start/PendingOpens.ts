/**
 * Files and links that the system hands over while the main window's page can't take them yet. They wait until the
 * page says that it is ready.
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

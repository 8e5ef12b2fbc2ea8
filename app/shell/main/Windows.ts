import type { FromPage } from "../protocol.ts";
import type { ServedFiles, ShellWindow, ShellWindows, WindowOptions } from "../shell.ts";
import { AppWindow, type WindowKeeper } from "./AppWindow.ts";
import type { Browser } from "./Browser.ts";
import { BrowserWindow } from "./BrowserWindow.ts";
import type { Page } from "./Page.ts";
import type { PageServer } from "./PageServer.ts";
import type { PlacementStore } from "./PlacementStore.ts";

type DescribePage = Parameters<ShellWindows["describePages"]>[0];

// Permissions that pages get without asking the user.
const permissions = ["notifications", "clipboardReadWrite", "clipboardSanitizedWrite"];

interface Collaborators {
  browser: Browser;
  server: PageServer;
  placements: PlacementStore;
  productName: string;
  /** Only print the windows' addresses. Whoever started the application opens them. */
  areOpenedByAddress: boolean;
  onMessage(window: AppWindow, page: Page, message: FromPage): void;
  onAllClosed(): void;
  notify(title: string, body: string): void;
}

export class Windows implements ShellWindows, WindowKeeper {
  readonly #collaborators: Collaborators;
  #windows: AppWindow[] = [];
  #focusedLast: AppWindow | null = null;
  #dialogWindow: AppWindow | null = null;
  #lastId = 0;
  #isClosingAll = false;
  /** By the folder in their addresses. */
  readonly #servedFiles = new Map<string, ServedFiles>();
  describe: DescribePage = () => ({ documentClass: "", context: {} });

  constructor(collaborators: Collaborators) {
    this.#collaborators = collaborators;
  }

  open(options: WindowOptions): ShellWindow {
    const window = this.#create(options);
    this.#windows.push(window);
    return window;
  }

  openOutside(url: string, { width, height }: { width: number; height: number }): void {
    const { browser, areOpenedByAddress } = this.#collaborators;
    if (areOpenedByAddress) {
      process.stdout.write(`${JSON.stringify({ window: "outside", address: url })}\n`);
      return;
    }
    browser
      // The browser reports the address in this form.
      .openWindow(new URL(url).href)
      .then((targetId) => browser.command<{ windowId: number }>("Browser.getWindowForTarget", { targetId }))
      .then(({ windowId }) => browser.command("Browser.setWindowBounds", { windowId, bounds: { width, height } }))
      .catch((error: Error) => process.stderr.write(`The page can't be shown: ${error.message}\n`));
  }

  describePages(describe: DescribePage): void {
    this.describe = describe;
  }

  serve(folder: string, files: ServedFiles): void {
    this.#servedFiles.set(folder, files);
  }

  /** Returns null if there is no such file among those that `serve` has added. */
  async readServedFile(address: string): Promise<Buffer | string | null> {
    const [folder, ...names] = address.split("/");
    return (await this.#servedFiles.get(folder!)?.read(names.join("/"))) ?? null;
  }

  listScripts(window: AppWindow): string[] {
    return [...this.#servedFiles].flatMap(([folder, files]) =>
      (files.listScripts?.(window) ?? []).map((name) => `${folder}/${name}`),
    );
  }

  all(): AppWindow[] {
    return [...this.#windows];
  }

  focused(): AppWindow | null {
    return this.#windows.find((window) => window.isFocused) ?? null;
  }

  /** The focused window, or else the one that had the focus last; null when none is open. */
  findCurrent(): AppWindow | null {
    return this.focused() ?? this.#focusedLast ?? this.#windows.at(-1) ?? null;
  }

  /** Returns a window that only shows dialogs. It stays open until `closeIdleDialogWindow`. */
  openDialogWindow(title: string, size: { width: number; height: number }): AppWindow {
    this.#dialogWindow ??= this.#create({ page: "dialog", title, ...size, backgroundColor: "transparent" });
    return this.#dialogWindow;
  }

  closeIdleDialogWindow(): void {
    if (this.#dialogWindow?.questions.isEmpty) this.#dialogWindow.destroy();
  }

  /** Nothing tells that somebody has moved a window. */
  notePlacements(): void {
    for (const window of this.#windows) window.notePlacement();
  }

  /** Returns false if a window stays open. */
  closeAll(): boolean {
    this.#isClosingAll = true;
    for (const window of this.all()) window.close();
    this.#isClosingAll = false;
    return this.#windows.length === 0;
  }

  async present(window: AppWindow): Promise<BrowserWindow | null> {
    const { browser, server, areOpenedByAddress } = this.#collaborators;
    await server.listen();
    if (areOpenedByAddress) {
      const line = { window: window.options.page, address: server.createTicketAddress(window) };
      process.stdout.write(`${JSON.stringify(line)}\n`);
      return null;
    }
    await browser.start();
    const { name, value, path } = server.getCookie(window);
    // Without an end, it would be gone as soon as another window closes that was the only one.
    const expires = Date.now() / 1000 + 400 * 24 * 60 * 60;
    const cookie = { name, value, path, domain: "127.0.0.1", httpOnly: true, sameSite: "Strict", expires };
    // The window's first request waits until all of this is done.
    const [surface] = await Promise.all([
      BrowserWindow.open(browser, server.getAddress(window), window.placement, window),
      browser.command("Storage.setCookies", { cookies: [cookie] }),
      browser.command("Browser.grantPermissions", { origin: server.origin, permissions }),
    ]);
    return surface;
  }

  tellAddress(window: AppWindow, problem: string): void {
    const { server, productName } = this.#collaborators;
    const address = server.createTicketAddress(window);
    process.stderr.write(
      `${productName} can't show its window here (${problem}) It opens in a browser at ${address}\n`,
    );
    // Whoever has followed a link here sees no terminal.
    this.#collaborators.notify(`${productName} can't show its window`, problem);
  }

  savePlacement(window: AppWindow): void {
    const name = window.options.rememberBoundsAs;
    if (name) this.#collaborators.placements.write(name, window.placement);
  }

  onMessage(window: AppWindow, page: Page, message: FromPage): void {
    this.#collaborators.onMessage(window, page, message);
  }

  onFocus(window: AppWindow): void {
    if (window !== this.#dialogWindow) this.#focusedLast = window;
  }

  onClosed(window: AppWindow): void {
    this.#collaborators.server.forget(window);
    if (window === this.#focusedLast) this.#focusedLast = null;
    if (window === this.#dialogWindow) {
      this.#dialogWindow = null;
      return;
    }
    this.#windows = this.#windows.filter((other) => other !== window);
    if (this.#isClosingAll) return;
    // Wait until the window has emitted `closed`.
    queueMicrotask(() => {
      if (this.#windows.length === 0) this.#collaborators.onAllClosed();
    });
  }

  #create(options: WindowOptions): AppWindow {
    const { placements, server } = this.#collaborators;
    const { rememberBoundsAs, width, height } = options;
    const placement = (rememberBoundsAs && placements.read(rememberBoundsAs)) || { width, height };
    const window = new AppWindow(++this.#lastId, options, placement, this);
    server.admit(window);
    window.open();
    return window;
  }
}

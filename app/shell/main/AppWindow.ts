import { randomBytes } from "node:crypto";
import { EventEmitter } from "node:events";
import type { FromPage, LayerNotices, PageNotices, PageState, ToPage } from "../protocol.ts";
import type { Preventable, ShellWindow, WindowOptions } from "../shell.ts";
import type { BrowserWindow, BrowserWindowListener } from "./BrowserWindow.ts";
import { callListener, rethrowAsync } from "./failures.ts";
import { Page, type PageListener } from "./Page.ts";
import { keepToLimits, type Bounds, type Placement } from "./placement.ts";
import { PreventableEvent } from "./PreventableEvent.ts";
import { Questions } from "./Questions.ts";

// A page that reloads on a busy computer must be able to reconnect within these times.
const ABSENCE_MS = 4000;
const LOADING_MS = 15_000;
/** A browser that ends again within this time would do so for ever. */
const REOPENING_MS = 60_000;

/** What a window needs from the class that manages it. */
export interface WindowKeeper {
  /** Shows the window on the screen. Returns null if a user or a test opens the window's address instead. */
  present(window: AppWindow): Promise<BrowserWindow | null>;
  /** Prints the window's address for the user when the browser can't show the window. */
  tellAddress(window: AppWindow, problem: string): void;
  savePlacement(window: AppWindow): void;
  onMessage(window: AppWindow, page: Page, message: FromPage): void;
  onFocus(window: AppWindow): void;
  onClosed(window: AppWindow): void;
}

export class AppWindow implements ShellWindow, PageListener, BrowserWindowListener {
  readonly id: number;
  readonly options: WindowOptions;
  /** The path of the window's pages. Browsers send a cookie to all ports of a host, so it must be hard to guess. */
  readonly place = randomBytes(16).toString("hex");
  /** The cookie value that every request of the window's pages must carry. */
  readonly secret = randomBytes(32).toString("base64url");
  readonly questions = new Questions((message) => this.tell(message));
  placement: Placement;
  readonly #keeper: WindowKeeper;
  readonly #events = new EventEmitter();
  /** The window was passed to the browser, or its address was printed. */
  #isPresented = false;
  #opening: Promise<void> = Promise.resolve();
  #surface: BrowserWindow | null = null;
  /** Null until a page has connected, and again after the browser window is gone. */
  #page: Page | null = null;
  /** The page that is loading or expected next. */
  #nextPage: Page | null;
  #lastPageId = 0;
  #absence: NodeJS.Timeout | undefined;
  #reopenedAtMs = -Infinity;
  #isLoaded = false;
  #isFocused = false;
  #isVisible = true;
  #wasReady = false;
  #isShown = false;
  #isMinimized = false;
  #isFullScreen = false;
  #mayClose = false;
  #isDestroyed = false;

  constructor(id: number, options: WindowOptions, placement: Placement, keeper: WindowKeeper) {
    this.id = id;
    this.options = options;
    this.placement = placement;
    this.#keeper = keeper;
    this.#nextPage = this.#createPage();
  }

  on(event: "close", listener: (event: Preventable) => void): void;
  on(event: "ready-to-show" | "loaded" | "show" | "minimize" | "focus" | "closed", listener: () => void): void;
  on(event: string, listener: (event: Preventable) => void): void {
    this.#events.on(event, listener);
  }

  isMinimized(): boolean {
    return this.#isMinimized;
  }

  isFullScreen(): boolean {
    return this.#isFullScreen;
  }

  isDestroyed(): boolean {
    return this.#isDestroyed;
  }

  get isFocused(): boolean {
    return this.#isFocused;
  }

  get isConnected(): boolean {
    return this.#page?.isConnected === true;
  }

  /** Resolves when the window is placed. Its page loads only then, so that it isn't drawn in the wrong size. */
  get whenOpened(): Promise<void> {
    return this.#opening;
  }

  /** Reopens the window if its browser is gone, and restores it if it is minimised. */
  appear(): void {
    this.open();
    this.restore();
  }

  show(): void {
    this.appear();
    if (this.#isShown) return;
    this.#isShown = true;
    this.#emit("show");
  }

  /** The browser can't hide a window, so this minimises it. */
  hide(): void {
    this.#isShown = false;
    this.#isMinimized = true;
    this.#surface?.setState("minimized");
  }

  focus(): void {
    this.appear();
    this.#surface?.bringToFront();
  }

  minimize(): void {
    this.#surface?.setState("minimized");
    this.#setMinimized(true);
  }

  restore(): void {
    if (this.#isMinimized) this.#surface?.setState("normal");
    this.#isMinimized = false;
  }

  setMaximized(on: boolean): void {
    this.#surface?.setState(on ? "maximized" : "normal");
  }

  setFullScreen(on: boolean): void {
    this.#surface?.setState(on ? "fullscreen" : "normal");
    this.#isFullScreen = on;
  }

  setBounds(bounds: Partial<Bounds>): void {
    this.placement = { ...this.placement, ...bounds };
    this.#surface?.setBounds(bounds);
  }

  moveTop(): void {
    this.#surface?.bringToFront();
  }

  /** The browser can't keep a window above others, so this only brings it to the front once. */
  setAlwaysOnTop(on: boolean): void {
    if (on) this.moveTop();
  }

  flash(on: boolean): void {
    this.notify("attention", on && !this.#isFocused);
  }

  reload(): void {
    this.#page?.end("reload");
  }

  restart(): void {
    if (this.#surface) this.#surface.restart();
    else this.reload();
  }

  openDevTools(at?: { x: number; y: number }): void {
    this.#surface?.openDevTools(at);
  }

  close(): void {
    if (!this.#isDestroyed && this.#askToClose()) this.destroy();
  }

  /** Closes the window without emitting `close`, so nobody can prevent it. */
  destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    clearTimeout(this.#absence);
    this.#surface?.close();
    for (const page of [this.#page, this.#nextPage]) page?.end("closed");
    this.questions.end();
    this.#keeper.onClosed(this);
    this.#emit("closed");
  }

  send(channel: string, ...args: unknown[]): void {
    this.tell({ type: "event", channel, args });
  }

  sendJson(channel: string, args: string): void {
    this.#transmit(toEvent(channel, args));
  }

  sendPacedJson(channel: string, args: string): void {
    for (const page of [this.#page, this.#nextPage]) page?.transmitPaced(toEvent(channel, args));
  }

  notify<Name extends keyof LayerNotices | keyof PageNotices>(
    name: Name,
    ...args: Parameters<(LayerNotices & PageNotices)[Name]>
  ): void {
    this.tell({ type: "notice", name, args });
  }

  tell(message: ToPage): void {
    this.#transmit(JSON.stringify(message));
  }

  async getFilePath(expression: string): Promise<string> {
    if (!this.#surface) throw new Error("This browser doesn't tell where a file is.");
    return await this.#surface.getFilePath(expression);
  }

  /** Opens the window unless it is open already. */
  open(): void {
    if (this.#isPresented || this.isConnected || this.#isDestroyed) return;
    this.#isPresented = true;
    this.#opening = this.#keeper.present(this).then(
      (surface) => {
        this.#surface = surface;
        if (this.#isDestroyed) surface?.close();
      },
      (error: Error) => {
        this.#isPresented = false;
        this.#keeper.tellAddress(this, error.message);
      },
    );
  }

  /** Every load of the document gets its own `Page`. */
  startPage(): Page {
    if (!this.#nextPage || this.#nextPage.isServed || !this.#nextPage.isComplete) {
      this.#nextPage = this.#createPage();
      this.questions.moveTo((message) => this.#nextPage?.send(message));
    }
    this.#nextPage.isServed = true;
    if (this.#absence) this.#watchAbsence(LOADING_MS);
    return this.#nextPage;
  }

  findPage(id: number): Page | undefined {
    return [this.#page, this.#nextPage].find((page) => page?.id === id) ?? undefined;
  }

  onMessage(page: Page, message: FromPage): void {
    this.#keeper.onMessage(this, page, message);
  }

  onConnect(page: Page): void {
    clearTimeout(this.#absence);
    this.#absence = undefined;
    if (page !== this.#nextPage) return;
    this.#page?.end("replaced");
    this.#page = page;
    this.#nextPage = null;
    this.#isLoaded = false;
    if (this.#wasReady) return;
    this.#wasReady = true;
    this.#emit("ready-to-show");
    this.show();
  }

  onDisconnect(page: Page): void {
    if (page === this.#page && !this.#isDestroyed) this.#watchAbsence(ABSENCE_MS);
  }

  /** Called whenever the page reports a change of its state. */
  report({ isLoaded, isFocused, isVisible }: PageState): void {
    const hasLoaded = isLoaded && !this.#isLoaded;
    const hasGotFocus = isFocused && !this.#isFocused;
    const hasVanished = !isVisible && this.#isVisible;
    if (isVisible && !this.#isVisible) this.#isMinimized = false;
    this.#isLoaded = isLoaded;
    this.#isFocused = isFocused;
    this.#isVisible = isVisible;
    if (hasLoaded) this.#emit("loaded");
    if (hasGotFocus) {
      this.notify("attention", false);
      this.#keeper.onFocus(this);
      this.#emit("focus");
    }
    this.#look(hasVanished).catch(rethrowAsync);
  }

  notePlacement(): void {
    this.#look().catch(rethrowAsync);
  }

  async mayClose(): Promise<boolean> {
    await this.#look();
    this.#mayClose = this.#askToClose();
    return this.#mayClose;
  }

  onGone(browserFailure: string | null): void {
    this.#surface = null;
    this.#isPresented = false;
    if (this.#isDestroyed) return;
    // Messages sent from now on wait for the next page.
    this.#page?.end("replaced");
    this.#page = null;
    this.#isFocused = false;
    this.#nextPage ??= this.#createPage();
    if (browserFailure !== null) this.#reopen(browserFailure);
    else if (this.#mayClose || this.#askToClose()) this.destroy();
    else this.open();
  }

  /** After the whole browser has ended, for example because the computer was short of memory. */
  #reopen(browserFailure: string): void {
    const nowMs = performance.now();
    if (nowMs - this.#reopenedAtMs < REOPENING_MS) {
      this.#keeper.tellAddress(this, browserFailure);
      return;
    }
    this.#reopenedAtMs = nowMs;
    this.open();
  }

  /** Without a browser window of our own, a page that stays disconnected is the only sign that the user closed it. */
  #watchAbsence(patienceMs: number): void {
    if (this.#surface) return;
    clearTimeout(this.#absence);
    this.#absence = setTimeout(() => this.onGone(null), patienceMs);
  }

  #askToClose(): boolean {
    const event = new PreventableEvent();
    this.#emit("close", event);
    return !event.isPrevented;
  }

  #setMinimized(isMinimized: boolean): void {
    const hasChanged = isMinimized && !this.#isMinimized;
    this.#isMinimized = isMinimized;
    if (hasChanged) this.#emit("minimize");
  }

  /** Reads the window's state from the browser. A page that became invisible may be minimised or just covered. */
  async #look(hasVanished = false): Promise<void> {
    // This fails if the window closes in the meantime.
    const seen = await this.#surface?.look().catch(() => null);
    if (!seen) return;
    if (hasVanished) this.#setMinimized(seen.state === "minimized");
    this.#isFullScreen = seen.state === "fullscreen";
    if (seen.state === "normal") {
      const allowed = keepToLimits(seen.bounds, this.placement, this.options);
      if (allowed !== seen.bounds) this.#surface?.setBounds(allowed);
      this.placement = { ...allowed, isMaximized: false };
    }
    if (seen.state === "maximized") this.placement = { ...this.placement, isMaximized: true };
    // Saving fails if the disk is full. The window must still be able to close.
    callListener(() => this.#keeper.savePlacement(this));
  }

  #transmit(message: string): void {
    for (const page of [this.#page, this.#nextPage]) page?.transmit(message);
  }

  #createPage(): Page {
    return new Page(++this.#lastPageId, this);
  }

  /** A listener that throws must neither keep a window open nor end its connection. */
  #emit(event: string, ...args: unknown[]): void {
    callListener(() => this.#events.emit(event, ...args));
  }
}

function toEvent(channel: string, args: string): string {
  return `{"type":"event","channel":${JSON.stringify(channel)},"args":${args}}`;
}

import type { Browser, BrowserEvent } from "./Browser.ts";
import { rethrowAsync } from "./failures.ts";
import { selectInDevTools } from "./selectInDevTools.ts";
import { fitToScreens, type Bounds, type Placement, type Screen } from "./placement.ts";

export type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";

export interface BrowserWindowListener {
  /** Called before the window closes, while its page can still be kept. */
  mayClose(): Promise<boolean>;
  /** The window is gone. `browserFailure` says why if the whole browser has ended. */
  onGone(browserFailure: string | null): void;
}

// Makes the browser ask before it closes the page. We answer that question; the user never sees it.
const ASK_BEFORE_CLOSING = `addEventListener("beforeunload", (event) => event.preventDefault());`;

/** One window of the browser, controlled through the debugging protocol. */
export class BrowserWindow {
  readonly #browser: Browser;
  readonly #listener: BrowserWindowListener;
  readonly #targetId: string;
  readonly #windowId: number;
  /** Kept as a promise: attaching takes a while, and the page must not wait for it. */
  readonly #session: Promise<string>;
  /** The browser also asks before a page reloads. Then there is no need to ask the application. */
  #isLoading = false;

  private constructor(browser: Browser, listener: BrowserWindowListener, targetId: string, windowId: number) {
    this.#browser = browser;
    this.#listener = listener;
    this.#targetId = targetId;
    this.#windowId = windowId;
    browser.listen(targetId, (event) => this.#hear(event));
    this.#session = this.#attach();
    this.#session.catch(() => undefined);
  }

  /** Opens the window and moves it to its place. */
  static async open(
    browser: Browser,
    address: string,
    placement: Placement,
    listener: BrowserWindowListener,
  ): Promise<BrowserWindow> {
    const [targetId, { screenInfos }] = await Promise.all([
      browser.openWindow(address),
      // Older browsers don't have this command.
      browser.command<{ screenInfos: Screen[] }>("Emulation.getScreenInfos").catch(() => ({ screenInfos: [] })),
    ]);
    const { windowId } = await browser.command<{ windowId: number }>("Browser.getWindowForTarget", { targetId });
    const window = new BrowserWindow(browser, listener, targetId, windowId);
    window.setBounds(fitToScreens(placement, screenInfos));
    if (placement.isMaximized) window.setState("maximized");
    return window;
  }

  setBounds({ x, y, width, height }: Partial<Bounds>): void {
    this.#move({ left: x, top: y, width, height });
  }

  setState(windowState: WindowState): void {
    this.#move({ windowState });
  }

  async look(): Promise<{ bounds: Bounds; state: WindowState }> {
    const { bounds } = await this.#browser.command<{
      bounds: { left: number; top: number; width: number; height: number; windowState: WindowState };
    }>("Browser.getWindowBounds", { windowId: this.#windowId });
    const { left: x, top: y, width, height, windowState: state } = bounds;
    return { bounds: { x, y, width, height }, state };
  }

  bringToFront(): void {
    this.#tell("Page.bringToFront");
  }

  /** With a place in the page, the element there is selected. Not every browser can do that. */
  openDevTools(at?: { x: number; y: number }): void {
    this.#browser
      .command<{ targetId: string }>("Target.openDevTools", { targetId: this.#targetId })
      .then(({ targetId }) => at && selectInDevTools(this.#browser, targetId, at))
      .catch(() => undefined);
  }

  /** Ends the page's process, even if the page hangs, and loads the page again. */
  restart(): void {
    this.#tell("Page.crash");
  }

  async getFilePath(expression: string): Promise<string> {
    const { result } = await this.#command<{ result: { objectId?: string } }>("Runtime.evaluate", { expression });
    const { path } = await this.#command<{ path: string }>("DOM.getFileInfo", { objectId: result.objectId });
    return path;
  }

  /** Closes the window without asking. */
  close(): void {
    this.#browser.unlisten(this.#targetId);
    this.#browser.command("Target.closeTarget", { targetId: this.#targetId }).catch(() => undefined);
  }

  async #attach(): Promise<string> {
    const target = { targetId: this.#targetId, flatten: true };
    const { sessionId } = await this.#browser.command<{ sessionId: string }>("Target.attachToTarget", target);
    const send = (method: string, params?: object) => this.#browser.command(method, params, sessionId);
    await Promise.all([
      send("Page.enable"),
      // The first is for pages that load later, the second for a page that is already there.
      send("Page.addScriptToEvaluateOnNewDocument", { source: ASK_BEFORE_CLOSING }),
      send("Runtime.evaluate", { expression: ASK_BEFORE_CLOSING, userGesture: true }),
    ]);
    return sessionId;
  }

  #hear({ method, params }: BrowserEvent): void {
    // Frames within the page send these events too.
    const isOwnFrame = params.frameId === this.#targetId;
    switch (method) {
      case "Page.frameStartedNavigating":
      case "Page.frameRequestedNavigation":
        if (isOwnFrame) this.#isLoading = true;
        break;
      case "Page.frameStoppedLoading":
      case "Page.frameClearedScheduledNavigation":
        if (isOwnFrame) this.#isLoading = false;
        break;
      case "Page.domContentEventFired":
        // The browser only asks for pages that the user has used. This makes a newly opened page count as used.
        this.#tell("Runtime.evaluate", { expression: "0", userGesture: true });
        break;
      case "Page.javascriptDialogOpening":
        if (params.type === "beforeunload") this.#answerClosing().catch(rethrowAsync);
        break;
      case "Inspector.targetCrashed":
        this.#tell("Page.reload");
        break;
      case "Target.targetDestroyed":
        this.#browser.unlisten(this.#targetId);
        this.#listener.onGone(null);
        break;
      case "ended":
        this.#listener.onGone(params.reason as string);
        break;
    }
  }

  async #answerClosing(): Promise<void> {
    const accept = this.#isLoading || (await this.#listener.mayClose());
    this.#tell("Page.handleJavaScriptDialog", { accept });
  }

  #move(bounds: object): void {
    this.#browser.command("Browser.setWindowBounds", { windowId: this.#windowId, bounds }).catch(() => undefined);
  }

  async #command<Result>(method: string, params?: object): Promise<Result> {
    return await this.#browser.command<Result>(method, params, await this.#session);
  }

  /** Errors are ignored: a window that is closing refuses commands, and an event reports its end. */
  #tell(method: string, params?: object): void {
    this.#command(method, params).catch(() => undefined);
  }
}

import type { Browser, BrowserEvent } from "./Browser.ts";
import { raiseLater } from "./failures.ts";
import { fitToScreens, type Bounds, type Placement, type Screen } from "./placement.ts";

export type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";

export interface BrowserWindowListener {
  /** Asked before the window goes, as long as its page can still be kept. */
  mayClose(): Promise<boolean>;
  /** The window is gone; with a reason when the whole browser is. */
  onGone(browserFailure: string | null): void;
}

// Makes the browser ask before it closes the page. The question comes here, and the user doesn't see it.
const ASK_BEFORE_CLOSING = `addEventListener("beforeunload", (event) => event.preventDefault());`;

/** One window of the browser, steered through the debugging protocol. */
export class BrowserWindow {
  readonly #browser: Browser;
  readonly #listener: BrowserWindowListener;
  #targetId = "";
  #sessionId = "";
  #windowId = 0;
  #forget: () => void = () => undefined;
  /** A page is also left when it loads again, which is no reason to ask. */
  #isLoading = true;

  constructor(browser: Browser, listener: BrowserWindowListener) {
    this.#browser = browser;
    this.#listener = listener;
  }

  async open(address: string, placement: Placement): Promise<void> {
    const { targetId, sessionId, forget } = await this.#browser.openWindow(address, (event) => this.#hear(event));
    this.#targetId = targetId;
    this.#sessionId = sessionId;
    this.#forget = forget;
    const [{ windowId }, { screenInfos }] = await Promise.all([
      this.#browser.command<{ windowId: number }>("Browser.getWindowForTarget", { targetId }),
      this.#browser
        .command<{ screenInfos: Screen[] }>("Emulation.getScreenInfos", {}, sessionId)
        // Older browsers don't know their screens.
        .catch(() => ({ screenInfos: [] })),
      this.#command("Page.enable"),
      this.#command("Page.addScriptToEvaluateOnNewDocument", { source: ASK_BEFORE_CLOSING }),
    ]);
    this.#windowId = windowId;
    this.setBounds(fitToScreens(placement, screenInfos));
    if (placement.isMaximized) this.setState("maximized");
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

  openDevTools(): void {
    this.#browser.command("Target.openDevTools", { targetId: this.#targetId }).catch(() => undefined);
  }

  async getFilePath(expression: string): Promise<string> {
    const { result } = await this.#command<{ result: { objectId?: string } }>("Runtime.evaluate", { expression });
    const { path } = await this.#command<{ path: string }>("DOM.getFileInfo", { objectId: result.objectId });
    return path;
  }

  /** Without a question. */
  close(): void {
    this.#forget();
    this.#browser.command("Target.closeTarget", { targetId: this.#targetId }).catch(() => undefined);
  }

  #hear({ method, params }: BrowserEvent): void {
    // Frames within the page load on their own.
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
        // The browser asks only for pages that their user has used; one just opened counts as well.
        this.#tell("Runtime.evaluate", { expression: "0", userGesture: true });
        break;
      case "Page.javascriptDialogOpening":
        if (params.type === "beforeunload") this.#answerClosing().catch(raiseLater);
        break;
      case "Target.targetDestroyed":
        this.#forget();
        this.#listener.onGone(null);
        break;
      case "ended":
        this.#forget();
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

  #command<Result>(method: string, params?: object): Promise<Result> {
    return this.#browser.command<Result>(method, params, this.#sessionId);
  }

  /** A window that is closing meanwhile refuses; its end is told by an event. */
  #tell(method: string, params?: object): void {
    this.#command(method, params).catch(() => undefined);
  }
}

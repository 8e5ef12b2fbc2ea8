import { rm } from "node:fs/promises";
import type { Browser, Page } from "playwright-core";
import { onTestFinished } from "vitest";
import { launchBrowser } from "../../../test/support/browser.ts";
import { buildPages } from "./buildPages.ts";
import type { TestApplication } from "./startApplication.ts";

/** A headless browser that opens the windows whose addresses applications print. */
export class PageOpener {
  readonly pagesPath: string;
  readonly #browser: Browser;

  private constructor(pagesPath: string, browser: Browser) {
    this.pagesPath = pagesPath;
    this.#browser = browser;
  }

  static async create(): Promise<PageOpener> {
    const [pagesPath, browser] = await Promise.all([buildPages(), launchBrowser()]);
    return new PageOpener(pagesPath, browser);
  }

  async close(): Promise<void> {
    await this.#browser.close();
    await rm(this.pagesPath, { recursive: true });
  }

  /** Opens the next window whose address the application prints. */
  async openNext(application: TestApplication): Promise<Page> {
    const page = await this.#browser.newPage();
    onTestFinished(() => page.close());
    await page.addInitScript(() => {
      window.sockets = [];
      window.WebSocket = class extends WebSocket {
        constructor(address: string | URL) {
          super(address);
          window.sockets.push(this);
        }
      };
    });
    await page.goto(await application.nextAddress());
    return page;
  }
}

declare global {
  interface Window {
    /** All sockets that the page opened, the newest last. */
    sockets: WebSocket[];
  }
}

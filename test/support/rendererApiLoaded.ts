import type { Page } from "playwright-core";

/** What a window can ask with comes after its first screen. */
export async function rendererApiLoaded(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    try {
      return Boolean(window.require("@gettarnwell/orvel/renderer"));
    } catch {
      return false;
    }
  });
}

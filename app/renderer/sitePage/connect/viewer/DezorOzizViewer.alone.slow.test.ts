import { expect, test } from "vitest";
import { serveTestPage } from "../../../../shell/page/drawn/testing/openTestPage.ts";
import type {} from "./testing/page.tsx";

test("50,000 files are listed within a second, and a folder is ticked within 100 ms", async () => {
  const served = await serveTestPage(new URL("testing/page.html", import.meta.url));
  try {
    const page = await served.browser.newPage({ viewport: { width: 1200, height: 800 } });
    await page.goto(served.address);
    await page.waitForFunction(() => "viewer" in window);
    await page.evaluate(() => {
      window.viewer.show();
      const paths = Array.from(
        { length: 50_000 },
        (_, index) => `./wp-content/plugins/plugin-${index % 50}/folder-${index % 1000}/file-${index}.php`,
      );
      const index = { free: null, files: paths.map((path) => ({ type: "-", path, size: 1000, mtime: 1e9 })) };
      const syncInstructions = { add: paths, rm: [], ln: [], mkdir: [] };
      window.viewer.answers["capi:getInstall"] = {};
      window.viewer.answers["connectManifestVelService:create"] = {
        response: { syncInstructions, localIndex: index, remoteIndex: index },
      };
    });
    /** Until the browser has painted what has changed. */
    const measure = (action: "load" | "tick") =>
      page.evaluate(async (name) => {
        const { store } = window.viewer;
        const findBox = () => document.querySelector<HTMLElement>('[aria-label="wp-content/plugins"]');
        const startMs = performance.now();
        if (name === "load") store.retry();
        else findBox()!.click();
        while (store.isLoading || !findBox()) await new Promise((resolve) => setTimeout(resolve));
        await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
        return performance.now() - startMs;
      }, action);
    // Other programs on this machine may delay single attempts.
    await expect.poll(() => measure("load")).toBeLessThan(1000);
    await page.getByRole("button", { name: "plugin-1/" }).click();
    await expect.poll(() => measure("tick")).toBeLessThan(100);
  } finally {
    await served.close();
  }
});

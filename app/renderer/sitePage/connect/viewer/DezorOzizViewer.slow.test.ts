import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { serveTestPage } from "../../../../shell/page/drawn/testing/openTestPage.ts";
import { findAccessibilityFaults } from "../../../../../test/support/findAccessibilityFaults.ts";
import type { ConnectManifest } from "../../../../shared/types/ConnectManifest.ts";
import type {} from "./testing/page.tsx";

let served: Awaited<ReturnType<typeof serveTestPage>>;
let page: Page;

beforeAll(async () => {
  served = await serveTestPage(new URL("testing/page.html", import.meta.url));
  page = await served.browser.newPage({ viewport: { width: 1200, height: 800 } });
});
afterAll(() => served.close());
beforeEach(async () => {
  await page.goto(served.address);
  await page.waitForFunction(() => "viewer" in window);
});

const paths = [
  "old/a.txt",
  ...Array.from({ length: 3000 }, (_, index) => `wp-content/cache/${index}.txt`),
  "wp-content/plugins/shop/shop.php",
].map((path) => `./${path}`);

const manifest: ConnectManifest = {
  syncInstructions: { add: paths.slice(1), rm: ["./old", "./old/a.txt"], ln: [], mkdir: [] },
  localIndex: { free: null, files: paths.slice(1).map((path) => ({ type: "-", path, size: 1, mtime: 1e9 })) },
  remoteIndex: { free: null, files: [{ type: "-", path: "./old/a.txt", size: 1, mtime: 1e9 }] },
};

async function show(response: object): Promise<void> {
  await page.evaluate(
    (answer) => {
      window.viewer.answers["capi:getInstall"] = {};
      window.viewer.answers["connectManifestVelService:create"] = answer;
      window.viewer.show();
    },
    { response },
  );
}

const box = (name: string) => page.getByRole("checkbox", { name, exact: true });
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
const focused = () => page.evaluate(() => document.activeElement?.getAttribute("aria-label"));

test("the keyboard reaches, opens and ticks every file, and gets past thousands of them", async () => {
  await show(manifest);
  await box("All files").focus();
  await press("Tab");
  expect(await focused()).toBe("old");
  await press("ArrowRight", "ArrowDown", "Space");
  expect(await page.evaluate(() => window.viewer.store.getSyncInstructions().rm)).toEqual([]);
  expect(await page.getByRole("row", { name: "old/", exact: false }).first().textContent()).not.toContain("deleted");
  await press("ArrowLeft");
  expect(await focused()).toBe("old");
  await press("ArrowLeft", "ArrowDown", "ArrowDown", "ArrowRight", "End");
  await expect.poll(focused).toBe("wp-content/plugins/shop");
  await press("ArrowUp", "ArrowUp");
  expect(await focused()).toBe("wp-content/cache/999.txt");
  await press("ArrowLeft");
  await expect.poll(focused).toBe("wp-content/cache");
  await press("Tab");
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true);
});

test("everyone can read the list, and what has failed", async () => {
  const findFaults = () => findAccessibilityFaults(page, "section");
  await show({ errorCode: "error-indexing", details: "" });
  await page.getByText("Failed to access file list").waitFor();
  expect(await findFaults()).toEqual([]);
  await page.evaluate((response) => {
    window.viewer.answers["connectManifestVelService:create"] = { response };
  }, manifest);
  await page.getByRole("button", { name: "Retry" }).click();
  await page.getByRole("button", { name: "old/" }).click();
  await page.getByText("Will be deleted").first().waitFor();
  expect(await findFaults()).toEqual([]);
});

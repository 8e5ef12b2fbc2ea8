import { afterAll, beforeAll, expect, test } from "vitest";
import { serveTestPage } from "../../shell/page/drawn/testing/openTestPage.ts";
import { findAccessibilityFaults } from "../../../test/support/findAccessibilityFaults.ts";

let gallery: Awaited<ReturnType<typeof serveTestPage>>;

beforeAll(async () => {
  gallery = await serveTestPage(new URL("index.html", import.meta.url));
});
afterAll(() => gallery.close());

test.each(["light", "dark"])(
  "every control can be drawn and used by everyone in the %s theme",
  async (theme) => {
    const page = await gallery.browser.newPage();
    const faults: string[] = [];
    page.on("pageerror", (error) => faults.push(error.message));
    page.on("console", (message) => {
      if (["warning", "error"].includes(message.type())) faults.push(message.text());
    });

    await page.goto(`${gallery.address}?theme=${theme}`);
    await page.locator("article").last().waitFor();
    expect(await findAccessibilityFaults(page)).toEqual([]);
    expect(faults).toEqual([]);
    await page.close();
  },
  60_000,
);

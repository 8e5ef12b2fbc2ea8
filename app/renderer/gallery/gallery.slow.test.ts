import axe from "axe-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { serveTestPage } from "../../shell/page/drawn/testing/openTestPage.ts";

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
    // Some controls fade in after a delay. Only then can their contrast be checked.
    await page.locator("article").last().waitFor();
    await page.waitForTimeout(500);
    await page.addScriptTag({ content: axe.source });
    const { violations } = await page.evaluate(() => (window as unknown as { axe: typeof axe }).axe.run(document));

    expect(violations.map(({ help, nodes }) => `${help}: ${nodes.map(({ html }) => html).join("\n")}`)).toEqual([]);
    expect(faults).toEqual([]);
    await page.close();
  },
  60_000,
);

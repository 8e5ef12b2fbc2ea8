import axe from "axe-core";
import type { Page } from "playwright-core";

/** Returns what keeps people from reading or using the page, or the part of it that a selector finds. */
export async function findAccessibilityFaults(page: Page, part = "html"): Promise<string[]> {
  await page.evaluate(axe.source);
  return await page.evaluate(async (selector) => {
    // What still fades in has little contrast. Spinners never end.
    for (const animation of document.getAnimations()) {
      if (animation.effect?.getComputedTiming().endTime !== Infinity) animation.finish();
    }
    const { violations } = await (window as unknown as { axe: typeof axe }).axe.run(selector);
    return violations.map(({ help, nodes }) => `${help}: ${nodes.map(({ html }) => html).join("\n")}`);
  }, part);
}

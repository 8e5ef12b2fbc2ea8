import type { Browser } from "./Browser.ts";

/**
 * Runs in the developer tools, with their own modules: the debugging protocol can open the tools, but not select an
 * element there.
 */
const select = `async (x, y) => {
  const [sdk, common] = await Promise.all([import("./core/sdk/sdk.js"), import("./core/common/common.js")]);
  const findPage = () => sdk.TargetManager.TargetManager.instance().primaryPageTarget();
  while (!findPage()) await new Promise((resolve) => setTimeout(resolve, 50));
  const page = findPage();
  await page.model(sdk.DOMModel.DOMModel).requestDocument();
  const { backendNodeId } = await page.domAgent().invoke_getNodeForLocation({ x, y });
  await common.Revealer.reveal(new sdk.DOMModel.DeferredDOMNode(page, backendNodeId));
}`;

/** Selects the element at this place of the page. `toolsId` is the target id of the page's developer tools. */
export async function selectInDevTools(browser: Browser, toolsId: string, { x, y }: { x: number; y: number }) {
  const target = { targetId: toolsId, flatten: true };
  const { sessionId } = await browser.command<{ sessionId: string }>("Target.attachToTarget", target);
  const expression = `(${select})(${Math.round(x)}, ${Math.round(y)})`;
  await browser.command("Runtime.evaluate", { expression, awaitPromise: true }, sessionId);
  await browser.command("Target.detachFromTarget", { sessionId });
}

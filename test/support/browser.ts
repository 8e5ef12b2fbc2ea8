import { existsSync } from "node:fs";
import { type Browser, chromium } from "playwright-core";
import { findBrowser } from "../../app/shell/main/findBrowser.ts";

const features = [
  // Beside each page, the browser would keep two of its own for its address bar. They take longer to start than ours.
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
  // Playwright's own list no longer counts. These are the ones in it that tests could notice.
  "AvoidUnnecessaryBeforeUnloadCheckSync",
  "DestroyProfileOnBrowserClose",
  "HttpsFirstBalancedModeAutoEnable",
  "HttpsUpgrades",
  "MediaRouter",
  "PaintHolding",
  "ThirdPartyStoragePartitioning",
];

/** The same browser without what only a screen needs. It takes half the time, so the set-up gets it where Debian has it. */
const headlessShell = "/usr/lib/chromium/chromium-headless-shell";

/** Starts the installed browser without a screen. */
export async function launchBrowser(): Promise<Browser> {
  const browser = await chromium.launch({
    executablePath: (!process.env.ORVEL_BROWSER && existsSync(headlessShell) && headlessShell) || findBrowser()!,
    args: ["--disable-gpu", "--disable-quic", `--disable-features=${features.join()}`],
  });
  const newContext = browser.newContext.bind(browser);
  // `newPage` calls this too.
  browser.newContext = async (options) => {
    const context = await newContext(options);
    await context.addInitScript(avoidDrawing);
    return context;
  };
  return browser;
}

/** Without a graphics card, a spinner below a blurred layer keeps a core busy. */
function avoidDrawing(): void {
  const style = new CSSStyleSheet();
  style.replaceSync("* { animation-iteration-count: 1 !important; backdrop-filter: none !important; }");
  document.adoptedStyleSheets = [style];
}

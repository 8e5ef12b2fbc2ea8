import { type Browser, chromium } from "playwright-core";
import { findBrowser } from "../../app/shell/main/findBrowser.ts";

/** Starts the installed browser without a screen. */
export function launchBrowser(): Promise<Browser> {
  return chromium.launch({ executablePath: findBrowser() ?? "chromium", args: ["--disable-gpu", "--disable-quic"] });
}

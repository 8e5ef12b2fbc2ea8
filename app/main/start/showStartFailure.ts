import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { createDesktopShell } from "../../shell/createDesktopShell.ts";
import { findBrowser, placeProfile } from "../../shell/main/findBrowser.ts";

/**
 * Shows why the application can't start. Resolves when the user has closed the message, or when no window has appeared
 * within a time that is enough for every browser. The browser keeps its own settings among the application's, and those
 * may be the cause of the failure, so this browser gets a temporary folder.
 */
export async function showStartFailure(
  error: unknown,
  shellOptions: Parameters<typeof createDesktopShell>[0],
  patienceMs = 20_000,
): Promise<void> {
  const { message, cause } = error instanceof Error ? error : new Error(String(error));
  const title = `${shellOptions.productName} could not start`;
  const userDataPath = mkdtempSync(join(tmpdir(), "orvel-failure-"));
  const { dialogs, windows } = createDesktopShell({ ...shellOptions, userDataPath });
  try {
    const window = windows.open({ page: "dialog", title, width: 520, height: 320, backgroundColor: "transparent" });
    const isShown = new Promise<boolean>((resolve) => window.on("loaded", () => resolve(true)));
    const answer = dialogs.showMessageBox(window, {
      type: "error",
      title,
      message,
      detail: cause instanceof Error ? cause.message : undefined,
      buttons: ["Quit"],
    });
    if (await Promise.race([answer, isShown, delay(patienceMs, false)])) await answer;
    window.close();
  } finally {
    // Not every browser can use that folder.
    const folders = [userDataPath, placeProfile(userDataPath, findBrowser() ?? "")];
    for (const folder of folders) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

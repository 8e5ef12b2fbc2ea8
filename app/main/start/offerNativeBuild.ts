import { ArchitectureHelper } from "../../node/ArchitectureHelper.ts";
import type { Services } from "./Services.ts";

/** The build for Intel processors also runs on newer Macs, but slowly. */
export async function offerNativeBuild({ desktopShell, updater }: Pick<Services, "desktopShell" | "updater">) {
  const { isIntelOnAppleSilicon } = await ArchitectureHelper.handleArchitectureCheck();
  if (!isIntelOnAppleSilicon) return;
  const answer = desktopShell.dialogs.showMessageBox(null, {
    type: "info",
    title: "Performance Tip",
    message: "You’re running the Intel version of Orvel",
    detail: "To improve compatibility, speed, and battery life, install the native Apple Silicon version.",
    buttons: ["Download for Apple Silicon"],
    defaultId: 0,
    // Closing the box is no answer.
    cancelId: 1,
  });
  // The application starts without an answer too.
  const { response } = await answer.catch(() => ({ response: 1 }));
  if (response === 0) void updater.checkForUpdates(false, "darwin-arm64-production", true);
}

import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { attachReturnPath } from "../_actions/routeParameters.ts";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { orvelHistory } from "../_helpers/orvelHistory.ts";
import { confirm } from "../_modals/confirm.tsx";
import { toastHelper } from "../_modals/toastHelper.tsx";
import { askForBackupPassword, closePasswordModal } from "../backups/askForBackupPassword.tsx";
import { pushToVel } from "../connect/pushToVel.ts";
import { handleTarnwellAuth } from "../_accounts/tarnwellSignIn.ts";

/** Handles everything that the main process wants to show or ask in the main window. */
export function listenToMainProcess(): void {
  const { desktopShell } = window;

  onIPCEvent("goToRoute", (route, keepReturnPath) => {
    if (route) orvelHistory.push(keepReturnPath ? attachReturnPath(route) : route);
  });
  onIPCEvent("showToast", toastHelper);
  onIPCEvent("showAlert", (alert, replyChannel) => {
    confirm(alert)
      .then(() => replyChannel && sendIPCEvent(replyChannel))
      .catch(reportError);
  });
  onIPCEvent("revealInFinderNotification", (title, body, path, sound) => {
    desktopShell.notify({ title, body, silent: !sound }, () => desktopShell.showItemInFolder(path));
  });

  onIPCEvent("handleTarnwellAuth", handleTarnwellAuth);
  onIPCEvent("handleVelAuthSuccess", () => {
    analyticsV2.trackEventWithStatus("v2_connect_host_authed", { host: "Vel" })("success");
  });
  onIPCEvent("capi:installReady", (install) => {
    pushToVel(install).catch(reportError);
  });
  onIPCEvent("backup:requestPassword", (...request) => {
    askForBackupPassword(...request).catch(reportError);
  });
  onIPCEvent("backup:closePasswordModal", closePasswordModal);
}

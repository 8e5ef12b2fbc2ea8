import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { attachReturnPath } from "../_actions/routeParameters.ts";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { orvelHistory } from "../_helpers/orvelHistory.ts";
import { ask } from "./ask.ts";

/** Handles everything that the main process wants to show or ask in the main window. */
export function listenToMainProcess(): void {
  const { desktopShell } = window;

  onIPCEvent("goToRoute", (route, keepReturnPath) => {
    if (route) orvelHistory.push(keepReturnPath ? attachReturnPath(route) : route);
  });
  onIPCEvent("showToast", (request) => ask(({ toastHelper }) => toastHelper(request)));
  onIPCEvent("showAlert", (alert, replyChannel) => {
    ask(({ confirm }) => confirm(alert).then(() => replyChannel && sendIPCEvent(replyChannel)));
  });
  onIPCEvent("revealInFinderNotification", (title, body, path, sound) => {
    desktopShell.notify({ title, body, silent: !sound }, () => desktopShell.showItemInFolder(path));
  });

  onIPCEvent("handleTarnwellAuth", (address) => ask(({ receiveTarnwellLink }) => receiveTarnwellLink(address)));
  onIPCEvent("handleVelAuthSuccess", () => {
    analyticsV2.trackEventWithStatus("v2_connect_host_authed", { host: "Vel" })("success");
  });
  onIPCEvent("capi:installReady", (install) => ask(({ tellInstallReady }) => tellInstallReady(install)));
  onIPCEvent("backup:requestPassword", (...request) => {
    ask(({ askForBackupPassword }) => askForBackupPassword(...request));
  });
  onIPCEvent("backup:closePasswordModal", () => ask(({ closePasswordModal }) => closePasswordModal()));
}

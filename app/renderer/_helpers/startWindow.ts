import { moveEndpoints } from "../../shared/constants/endpoints.ts";
import type { ThemeName } from "../../shared/constants/themes.ts";
import { themes } from "../../shared/constants/themes.ts";
import { connectBroadcast } from "../../shared/ipc/sendIPCEvent.ts";
import { setRootLogger } from "../../shared/logging.ts";
import { processContext } from "../../shared/processContext.ts";
import { reportWindowErrors } from "./errorReporting.ts";
import { onIPCEvent } from "./onIPCEvent.ts";
import { openLinksInBrowser } from "./openLinksInBrowser.ts";
import { pageContext } from "./pageContext.ts";
import { createWindowLogger } from "./windowLogger.ts";

declare global {
  /** For add-ons. */
  interface Window {
    orvelPreferences: { currentThemeName: string | null };
  }
}

// Every window runs this before its own code. It sets up the globals that shared code also uses in the main process.
const { desktopShell } = window;

Object.assign(processContext, pageContext.processContext);
moveEndpoints(pageContext.endpoints);
Object.assign(globalThis, {
  // Add-ons read the application's paths and version from here.
  process: Object.assign(processContext, pageContext.process),
  sessionId: pageContext.sessionId,
  localhostRouting: pageContext.localhostRouting,
  graphqlConnectionInfo: pageContext.graphqlConnectionInfo,
});
connectBroadcast({
  toWindow: (channel, args) => desktopShell.emit(channel, ...(JSON.parse(args) as unknown[])),
  toMainProcess: (channel, args) => desktopShell.send(channel, ...(JSON.parse(args) as unknown[])),
});
onIPCEvent("graphqlServerStarted", (connection) => {
  globalThis.graphqlConnectionInfo = connection;
});
setRootLogger(createWindowLogger());
reportWindowErrors();
openLinksInBrowser();

window.orvelPreferences = { currentThemeName: pageContext.currentThemeName };
desktopShell.on("osThemeChange", (_event, name: ThemeName, previousName: ThemeName | null) => {
  const { classList } = document.documentElement;
  if (previousName) classList.remove(themes[previousName].bodyClass);
  classList.add(themes[name].bodyClass);
  window.orvelPreferences.currentThemeName = name;
});

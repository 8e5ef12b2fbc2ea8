import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { processContext, type UserInfo } from "../../shared/processContext.ts";
import { orvelLogger } from "../../node/orvelLogger.ts";
import { startLauncher } from "../platform/processes/LaunchedProgram.ts";
import type { Services } from "./Services.ts";
import type { MainWindow } from "./MainWindow.ts";
import { PendingOpens } from "./PendingOpens.ts";
import { bringForward } from "../platform/windows/openSmallWindow.ts";
import type { SystemTrayManager } from "../platform/windows/SystemTrayManager.ts";
import type { QuitSequence } from "./QuitSequence.ts";

const logger = orvelLogger.child({ thread: "main", class: "main" });

/** What else a start brings would hold up the first window, or the answers to what people do in it first. */
const settlingMs = 1000;

interface ShellListeners extends Pick<Services, "desktopShell" | "deepLink" | "updater"> {
  mainWindow: MainWindow;
  quitSequence: QuitSequence;
  systemTray: SystemTrayManager;
}

/** Handles the system's requests to the application: opening files and links, showing windows, and quitting. */
export function listenToShell(listeners: ShellListeners): void {
  const { desktopShell, mainWindow, quitSequence, systemTray, deepLink, updater } = listeners;
  const { app, messages } = desktopShell;
  const pendingOpens = new PendingOpens(() => mainWindow.open());
  const openArchive = (path: string) =>
    pendingOpens.handle(() => {
      sendIPCEvent("goToRoute", `/main/import-site-analyze/?file=${encodeURIComponent(path)}`);
    });

  const openLink = (link: string) => {
    deepLink.handleUrl(link).catch((error: unknown) => logger.warn("Not a deep link.", { error }));
  };

  app.on("second-instance", (argv) => {
    logger.info("second-instance");
    // The user has started the application again while it is quitting, so restart it.
    if (globalThis.quitFlags.willQuitApp) {
      app.relaunch();
      return;
    }
    mainWindow.show();
    const link = argv.find((argument) => argument.startsWith("tarnwell-orvel://"));
    if (link) openLink(link);
  });
  app.on("open-url", (link) => {
    logger.info("open-url");
    pendingOpens.handle(() => openLink(link));
  });
  app.on("open-file", (path) => {
    logger.info("open-file");
    openArchive(path);
  });
  app.on("activate", () => {
    logger.info("activate");
    mainWindow.show();
    for (const window of [globalThis.aboutWindow, updater.window]) if (window) bringForward(window);
  });
  app.on("all-windows-closed", () => {
    logger.info("all-windows-closed");
    if (process.platform !== "darwin" && !systemTray.isActive()) app.quit();
  });
  // The system is shutting down or the terminal was closed, so nobody can answer a question.
  for (const signal of ["SIGTERM", "SIGHUP"] as const) {
    process.prependOnceListener(signal, () => {
      globalThis.quitFlags.willQuitApp = true;
    });
  }
  app.on("before-quit", quitSequence.beforeQuit);
  globalThis.promptQuit = () => quitSequence.prompt();
  globalThis.beforeQuit = quitSequence.beforeQuit;

  app.on("quit", () => systemTray.destroy());
  messages.on("systemTray:sync", () => systemTray.sync());

  messages.on("main-window-ready", () => {
    logger.info("The first screen is shown", { sinceStartMs: Math.round(performance.now()) });
    pendingOpens.release();
    setTimeout(() => {
      startLauncher();
      void updater.checkForUpdates(true);
    }, settlingMs).unref();
  });
  messages.on("getAttention", () => {
    if (app.bounceDock) app.bounceDock("critical");
    else globalThis.mainWindow?.flash(true);
  });
  messages.on("updateProcessUserInfo", (_event, userInfo: UserInfo) => {
    processContext.userInfo = userInfo;
  });
}

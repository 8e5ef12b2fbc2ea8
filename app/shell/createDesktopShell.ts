import { join } from "node:path";
import { ShellLog } from "./main/ShellLog.ts";
import { Application } from "./main/Application.ts";
import { copyText } from "./main/clipboard.ts";
import { Desktop } from "./main/Desktop.ts";
import { Dialogs } from "./main/Dialogs.ts";
import { Instance } from "./main/Instance.ts";
import { Menus } from "./main/Menus.ts";
import { Messages } from "./main/Messages.ts";
import { rethrowAsync } from "./main/failures.ts";
import { createNotificationClass, Notifier } from "./main/notifications.ts";
import { PageRequests } from "./main/PageRequests.ts";
import { PageServer } from "./main/PageServer.ts";
import { PlacementStore } from "./main/PlacementStore.ts";
import { RemoteObjects } from "./main/RemoteObjects.ts";
import { Secrets } from "./main/Secrets.ts";
import { Theme } from "./main/Theme.ts";
import { openTray } from "./main/tray.ts";
import { Windows } from "./main/Windows.ts";
import type { DesktopShell } from "./shell.ts";

interface DesktopShellOptions {
  /** The folder that holds the application's manifest. */
  appPath: string;
  userDataPath: string;
  productName: string;
  iconPath: string;
  /** The folder with the built pages: flat files that link to each other by relative URLs. */
  pagesPath: string;
  /** In production, the test settings `ORVEL_WINDOWS`, `ORVEL_SHELL_LOG` and `ORVEL_SHELL_ANSWERS` are ignored. */
  production: boolean;
}

/**
 * Builds the desktop layer. It starts no process and writes no file until something is called. `instance` may have begun
 * already.
 */
export function createDesktopShell(options: DesktopShellOptions, instance = new Instance(options)): DesktopShell {
  const { userDataPath, productName, pagesPath, production } = options;
  const settings = production ? {} : process.env;
  const { browser, areWindowsOpenedByAddress: areOpenedByAddress } = instance;

  const shellLog = new ShellLog({ logPath: settings.ORVEL_SHELL_LOG, answersPath: settings.ORVEL_SHELL_ANSWERS });
  const messages = new Messages();
  const remote = new RemoteObjects();
  const theme = new Theme();
  const desktop = new Desktop(shellLog);
  const server = new PageServer(pagesPath, {
    describe: (window) => {
      const { documentClass, context } = windows.describe(window);
      const { title, backgroundColor } = window.options;
      const start = { context, notices: menus.describeFor(window) };
      return { title, documentClass, backgroundColor, scripts: windows.listScripts(window), start };
    },
    readFile: (address) => windows.readServedFile(address),
    answerNow: (...asked) => requests.answerNow(...asked),
  });
  const windows = new Windows({
    browser,
    server,
    placements: new PlacementStore(join(userDataPath, "window-bounds.json")),
    productName,
    areOpenedByAddress,
    onMessage: (...received) => requests.receive(...received),
    onAllClosed: () => app.tell("all-windows-closed"),
    notify: (title, body) => void notifier.show({ title, body }, false).catch(rethrowAsync),
  });
  const app = new Application(options, { instance, server, windows });
  const menus = new Menus(windows, () => app.quit());
  const dialogs = new Dialogs(windows, shellLog);
  const notifier = new Notifier(windows, shellLog, options);
  const copy = (text: string) => copyText(text, windows, shellLog);
  const requests = new PageRequests({
    messages,
    remote,
    menus,
    dialogs,
    desktop,
    notifier,
    theme,
    copyText: copy,
    quit: () => app.quit(),
  });

  return {
    app,
    windows,
    messages,
    remote,
    dialogs,
    menus,
    desktop,
    secrets: new Secrets(productName, join(userDataPath, "secrets.key")),
    theme,
    clipboard: { writeText: (text) => void copy(text).catch(rethrowAsync) },
    Notification: createNotificationClass(notifier),
    shortcuts: {
      register: (accelerator, listener) => menus.registerShortcut(accelerator, listener),
      unregister: (accelerator) => menus.unregisterShortcut(accelerator),
    },
    tray: (tray) => (process.platform === "win32" ? openTray(tray) : null),
  };
}

/*
 * Builds the application's menus and carries out what is chosen in them. `initMenu` collects the
 * menus from `getMenus`, passes them through the filters of add-ons and hands the result to the
 * desktop shell. Clicks mostly go on to other services or send the window a route to open;
 * importing and checking for updates have methods here. The main window is looked up at the moment
 * of a click, because it may not exist.
 */
import { join } from "node:path";
import { HooksMain } from "../../shared/hooks/HooksMain.ts";
import type { Logger } from "../../shared/logging.ts";
import type { MenuItem } from "../../shell/shell.ts";
import { logLocation } from "../../node/orvelLogger.ts";
import { endpoints } from "../../shared/constants/endpoints.ts";
import { analyticsV2 } from "../platform/analytics/analyticsV2.ts";
import type { Services } from "./Services.ts";
import { openAbout } from "../platform/windows/openAbout.ts";
import { RouterPaths } from "../sites/router/RouterPaths.ts";

type Collaborators = Pick<
  Services,
  | "addonDevelopment"
  | "browserManager"
  | "desktopShell"
  | "errorHandler"
  | "orvelLogger"
  | "sendIPCEvent"
  | "support"
  | "updater"
>;

/**
 * One object serves as every separator in these menus, so changing it in one place would change it
 * everywhere.
 */
const separator: MenuItem = { type: "separator" };

/** The menus at the top of the main window. */
export class AppMenu {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #platform: string;

  /**
   * The platform can be passed in, so that tests see the same shortcuts on each system.
   */
  constructor(services: Collaborators, platform: string = process.platform) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "AppMenu" });
    this.#platform = platform;
  }

  listen(): void {
    // Another part of the app can ask for the import dialog by message; it then takes the same
    // path as the menu item, including how errors are told.
    this.#services.desktopShell.messages.on("openImportDialog", () => this.#chooseArchive());
  }

  /** Replaces the menu that is shown. Add-ons can change it; if one of them fails, the others still do. */
  initMenu(): void {
    const { menus } = this.#services.desktopShell;
    try {
      // Besides failing filters, the shell itself may refuse what add-ons made of the menu, which
      // is why showing it is inside the `try` too.
      menus.setApplicationMenu(HooksMain.tryFilters("appMenu", this.getMenus(), this.#platform));
    } catch (error) {
      this.#logger.error("With the changes of add-ons, the menu can't be shown.", { error });
      // The menus are built anew here, since add-ons had the first list in hand and may have
      // changed its items.
      menus.setApplicationMenu(this.getMenus());
    }
  }

  getMenus(): MenuItem[] {
    // Whether Develop appears, between Window and Help, is decided at each call. After that
    // setting changes, the menu shows it only once `initMenu` runs again.
    const { addonDevelopment } = this.#services;
    return [
      this.orvelMenu(),
      this.fileMenu(),
      this.editMenu(),
      this.viewMenu(),
      this.windowMenu(),
      ...(addonDevelopment.isEnabled() ? [this.developMenu()] : []),
      this.helpMenu(),
    ];
  }

  orvelMenu(): MenuItem {
    // Items wrapped in `tracked` are counted in analytics when clicked; the others, such as hiding
    // the windows, are not.
    const { app, windows } = this.#services.desktopShell;
    return {
      label: "Orvel",
      submenu: [
        tracked({ label: "About Orvel", click: () => openAbout(this.#services.desktopShell) }),
        tracked({ label: "Check for updates", click: () => void this.checkForUpdate() }),
        separator,
        tracked({
          label: "Preferences...",
          accelerator: "CommandOrControl+,",
          click: () => this.#services.sendIPCEvent("goToRoute", "/settings", true),
        }),
        separator,
        // Only macOS has services and can hide other applications.
        { label: "Services", enabled: false },
        separator,
        {
          label: "Hide Orvel",
          accelerator: "CommandOrControl+H",
          // Windows are looked up on each click, so those opened after the menu was built are
          // hidden as well.
          click: () => windows.all().forEach((window) => window.hide()),
        },
        { label: "Hide others", accelerator: "CommandOrControl+Shift+H", enabled: false },
        { label: "Show all", click: () => windows.all().forEach((window) => window.show()) },
        separator,
        tracked({ label: "Quit", accelerator: "CommandOrControl+Q", click: () => app.quit() }),
      ],
    };
  }

  /**
   * "Close" carries a role instead of a click handler, so the shell performs it and it is not
   * counted.
   */
  fileMenu(): MenuItem {
    return {
      label: "File",
      submenu: [
        tracked({ label: "Add new site", accelerator: "CommandOrControl+N", click: () => this.#addSite() }),
        tracked({ label: "Import site", accelerator: "CommandOrControl+I", click: () => this.#chooseArchive() }),
        separator,
        { label: "Close", accelerator: "CommandOrControl+W", role: "close" },
      ],
    };
  }

  /**
   * Each of these items has only a role: the shell applies it, and no code here deals with the
   * text or the clipboard.
   */
  editMenu(): MenuItem {
    return {
      label: "Edit",
      submenu: [
        { label: "Undo", accelerator: "CommandOrControl+Z", role: "undo" },
        { label: "Redo", accelerator: "Shift+CommandOrControl+Z", role: "redo" },
        separator,
        { label: "Cut", accelerator: "CommandOrControl+X", role: "cut" },
        { label: "Copy", accelerator: "CommandOrControl+C", role: "copy" },
        { label: "Paste", accelerator: "CommandOrControl+V", role: "paste" },
        { label: "Select all", accelerator: "CommandOrControl+A", role: "selectAll" },
      ],
    };
  }

  viewMenu(): MenuItem {
    return {
      label: "View",
      submenu: [
        {
          label: "Toggle full screen",
          accelerator: this.#platform === "darwin" ? "Ctrl+Command+F" : "F11",
          // Without a main window nothing happens. Otherwise the window's present state is read
          // and reversed.
          click: () => globalThis.mainWindow?.setFullScreen(!globalThis.mainWindow.isFullScreen()),
        },
      ],
    };
  }

  windowMenu(): MenuItem {
    const { windows } = this.#services.desktopShell;
    return {
      label: "Window",
      submenu: [
        { label: "Minimize", accelerator: "CommandOrControl+M", role: "minimize" },
        { label: "Close", accelerator: "CommandOrControl+W", role: "close" },
        separator,
        { label: "Bring all to front", click: () => windows.all().forEach((window) => window.moveTop()) },
      ],
    };
  }

  /** On other systems than macOS, `AddonDevelopment` listens for the shortcuts itself. */
  developMenu(): MenuItem {
    const { addonDevelopment } = this.#services;
    // With no accelerator the item shows no shortcut and the menu does not react to one, so the
    // keys are not handled twice.
    const isMacOs = this.#platform === "darwin";
    return {
      label: "Develop",
      submenu: [
        {
          label: "Open Development tools",
          accelerator: isMacOs ? "Cmd+Alt+I" : undefined,
          click: () => addonDevelopment.openDevTools(),
        },
        {
          label: "Refresh window",
          accelerator: isMacOs ? "CmdOrCtrl+R" : undefined,
          click: () => addonDevelopment.refresh(),
        },
      ],
    };
  }

  helpMenu(): MenuItem {
    const { browserManager, desktopShell, support } = this.#services;
    const { desktop } = desktopShell;
    // The menu does not wait for the promises that these clicks start, hence `void`.
    return {
      label: "Help",
      submenu: [
        { label: "Community", click: () => void browserManager.openInBrowser(`${endpoints.website}/community`) },
        separator,
        { label: "Download Orvel logs", click: () => void support.downloadLogs() },
        {
          label: "Reveal Orvel router's logs",
          click: () => desktop.showItemInFolder(join(RouterPaths.runPath, "logs")),
        },
        { label: "Reveal Orvel's log", click: () => desktop.showItemInFolder(logLocation()) },
      ],
    };
  }

  /** Looks for a release at the user's request, so it also finds those that only some machines get for now. */
  async checkForUpdate(): Promise<void> {
    const { desktopShell, errorHandler, updater } = this.#services;
    try {
      // `skipRollout` includes releases that are still being handed out in steps. A found release
      // leads to the prompt and ends the method, so the message below means that there was none.
      if (await updater.findRelease({ skipRollout: true })) {
        updater.showPrompt();
        return;
      }
      // The dialog belongs to the main window if there is one and stands alone otherwise.
      await desktopShell.dialogs.showMessageBox(globalThis.mainWindow ?? null, {
        type: "info",
        title: "Up to date",
        message: "You are on the latest version of Orvel.",
        buttons: ["OK"],
      });
    } catch (error) {
      // Errors are told here and not passed on, so the menu item can call this method without
      // catching anything. A failing prompt or dialog ends up here as well.
      errorHandler.tell({ title: "Orvel could not check for updates", error });
    }
  }

  /** Lets the user choose an archive, and leads to the screen that imports it. */
  async openImportDialog(): Promise<void> {
    const { desktopShell, sendIPCEvent } = this.#services;
    const { filePaths } = await desktopShell.dialogs.showOpenDialog(globalThis.mainWindow ?? null, {
      title: "Browse for archive to import",
      filters: [{ name: "Zip Archives", extensions: ["zip", "tar.gz", "tgz"] }],
      properties: ["openFile"],
    });
    // The list is empty when the user cancels. Then the window is left as it was and no route is
    // sent.
    const [path] = filePaths;
    if (path === undefined) return;
    globalThis.mainWindow?.show();
    // Encoding keeps characters of the path from being read as part of the route: `/tmp/a&b.zip`
    // becomes `file=%2Ftmp%2Fa%26b.zip`.
    sendIPCEvent("goToRoute", `/main/import-site-analyze/?file=${encodeURIComponent(path)}`);
  }

  /**
   * Neither the menu nor the message handler waits for a promise, so a failure has to be caught
   * and told here.
   */
  #chooseArchive(): void {
    this.openImportDialog().catch((error: unknown) =>
      this.#services.errorHandler.tell({ title: "Uh-oh! Unable to choose an archive.", error }),
    );
  }

  #addSite(): void {
    // The window may be hidden, for example by "Hide Orvel", and the new screen would then open
    // unseen.
    globalThis.mainWindow?.show();
    this.#services.sendIPCEvent("goToRoute", "/main/create-site");
  }
}

/** Records clicks on the item in usage analytics. */
function tracked(item: { label: string; accelerator?: string; click: () => void }): MenuItem {
  return {
    ...item,
    // Stands after the spread so that it replaces the item's own handler. That one is still
    // reached through `item`, which is not changed.
    click: () => {
      // Counting comes first, so that "Quit" is recorded before the app begins to end. The label
      // is the name in the statistics: a new wording there counts as a new item.
      analyticsV2.trackEvent("v2_menu_bar_item_click", { name: item.label });
      item.click();
    },
  };
}

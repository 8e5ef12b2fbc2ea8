import type { MenuItem } from "../../../shell/shell.ts";
import { analyticsV2 } from "../analytics/analyticsV2.ts";
import type { Services } from "../serviceContainer/Services.ts";
import { AboutWindow } from "./AboutWindow.ts";

type Collaborators = Pick<Services, "desktopShell" | "errorHandler" | "sendIPCEvent">;

const separator: MenuItem = { type: "separator" };

/** The menus at the top of the main window or, on macOS, of the screen. */
export class AppMenu {
  readonly #services: Collaborators;
  readonly #aboutWindow: AboutWindow;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#aboutWindow = new AboutWindow(services);
  }

  listen(): void {
    this.initMenu();
    this.#services.desktopShell.messages.on("openImportDialog", () => {
      this.openImportDialog().catch((error: unknown) =>
        this.#services.errorHandler.tell({ title: "Uh-oh! Unable to choose an archive.", error }),
      );
    });
  }

  /** Lets the user choose an archive, and leads to the screen that imports it. */
  async openImportDialog(): Promise<void> {
    const { desktopShell, sendIPCEvent } = this.#services;
    const { filePaths } = await desktopShell.dialogs.showOpenDialog(globalThis.mainWindow ?? null, {
      title: "Browse for archive to import",
      filters: [{ name: "Zip Archives", extensions: ["zip", "tar.gz", "tgz"] }],
      properties: ["openFile"],
    });
    const [path] = filePaths;
    if (path === undefined) return;
    globalThis.mainWindow?.show();
    sendIPCEvent("goToRoute", `/main/import-site-analyze/?file=${encodeURIComponent(path)}`);
  }

  /** Replaces the menu that is shown. */
  initMenu(): void {
    this.#services.desktopShell.menus.setApplicationMenu(this.getMenus());
  }

  getMenus(): MenuItem[] {
    const { sendIPCEvent } = this.#services;
    return [
      trackClicks({
        label: "Orvel",
        submenu: [
          { label: "About Orvel", click: () => this.#aboutWindow.show() },
          separator,
          {
            label: "Preferences...",
            accelerator: "CommandOrControl+,",
            click: () => sendIPCEvent("goToRoute", "/settings", true),
          },
          separator,
          { label: "Quit", accelerator: "CommandOrControl+Q", role: "quit" },
        ],
      }),
      trackClicks({
        label: "File",
        submenu: [
          { label: "Add new site", accelerator: "CommandOrControl+N", click: () => this.#addSite() },
          separator,
          { label: "Close", accelerator: "CommandOrControl+W", role: "close" },
        ],
      }),
      {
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
      },
      {
        label: "View",
        submenu: [
          {
            label: "Toggle full screen",
            accelerator: process.platform === "darwin" ? "Ctrl+Command+F" : "F11",
            click: () => globalThis.mainWindow?.setFullScreen(!globalThis.mainWindow.isFullScreen()),
          },
        ],
      },
      {
        label: "Window",
        submenu: [{ label: "Minimize", accelerator: "CommandOrControl+M", role: "minimize" }],
      },
    ];
  }

  #addSite(): void {
    globalThis.mainWindow?.show();
    this.#services.sendIPCEvent("goToRoute", "/main/create-site");
  }
}

/** Records clicks on the items of a menu in usage analytics. */
function trackClicks(menu: MenuItem): MenuItem {
  const track = (item: MenuItem): MenuItem => ({
    ...item,
    click: () => {
      trackMenuClickEvent(item.label ?? "");
      item.click?.();
    },
  });
  return { ...menu, submenu: menu.submenu?.map((item) => (item.click ? track(item) : item)) };
}

export function trackMenuClickEvent(name: string): void {
  analyticsV2.trackEvent("v2_menu_bar_item_click", { name });
}

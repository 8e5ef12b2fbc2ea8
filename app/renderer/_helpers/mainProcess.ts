import type { CliInstaller as CliInstallerClass } from "../../main/features/cli/CliInstaller.ts";
import type { AddonDevelopment as AddonDevelopmentClass } from "../../main/platform/addons/AddonDevelopment.ts";
import type { Updater } from "../../main/features/updater/Updater.ts";
import type { ThemeCop as ThemeCopClass } from "../../main/platform/theme/ThemeCop.ts";
import type { SiteData as SiteDataClass } from "../../main/sites/registry/SiteData.ts";
import type { AppMenu as AppMenuClass } from "../../main/start/AppMenu.ts";

// Objects of the main process that windows may use. Change what people see before you wait for them, and say what fails:
// on a full disk, nothing can be stored.

const { desktopShell } = window;

interface Records {
  get(name: string): unknown;
  set(options: { name: string; data: unknown; encrypted?: boolean }): boolean;
  remove(name: string): void;
}

export const UserData = desktopShell.remoteAsync<Records>("UserData");

export const SiteRegistry = desktopShell.remoteAsync<Pick<typeof SiteDataClass, "updateSite">>("SiteData");

export const CliInstaller =
  desktopShell.remoteAsync<Pick<CliInstallerClass, "getInfo" | "install" | "uninstall">>("CliInstaller");

export const ThemeCop = desktopShell.remoteAsync<Pick<ThemeCopClass, "onSettingsThemeChange">>("ThemeCop");

export const AppMenu = desktopShell.remoteAsync<Pick<AppMenuClass, "initMenu">>("AppMenu");

export const AddonDevelopment = desktopShell.remoteAsync<Pick<AddonDevelopmentClass, "init">>("AddonDevelopment");

export const updater = desktopShell.remoteAsync<Pick<Updater, "showPrompt">>("updater");

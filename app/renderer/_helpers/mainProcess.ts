import type { CliInstaller as CliInstallerClass } from "../../main/features/cli/CliInstaller.ts";
import type { AddonDevelopment as AddonDevelopmentClass } from "../../main/platform/addons/AddonDevelopment.ts";
import type { Updater } from "../../main/features/updater/Updater.ts";
import type { UserData as UserDataClass } from "../../main/platform/app/UserData.ts";
import type { ThemeCop as ThemeCopClass } from "../../main/platform/theme/ThemeCop.ts";
import type { SiteData as SiteDataClass } from "../../main/sites/registry/SiteData.ts";
import type { AppMenu as AppMenuClass } from "../../main/start/AppMenu.ts";

// Objects of the main process that windows may use. Each call blocks the window until the answer arrives, so never call
// them while rendering. Read a value once, then follow its changes through events.

export const UserData = window.desktopShell.remote<Pick<typeof UserDataClass, "get" | "set" | "remove">>("UserData");

export const SiteRegistry = window.desktopShell.remote<Pick<typeof SiteDataClass, "updateSite">>("SiteData");

export const CliInstaller =
  window.desktopShell.remote<Pick<CliInstallerClass, "getInfo" | "install" | "uninstall">>("CliInstaller");

export const ThemeCop = window.desktopShell.remote<Pick<ThemeCopClass, "onSettingsThemeChange">>("ThemeCop");

export const AppMenu = window.desktopShell.remote<Pick<AppMenuClass, "initMenu">>("AppMenu");

export const AddonDevelopment = window.desktopShell.remote<Pick<AddonDevelopmentClass, "init">>("AddonDevelopment");

export const updater = window.desktopShell.remote<Pick<Updater, "latestRelease" | "showPrompt">>("updater");

import type { AddonRecord } from "../types/AddonRecord.ts";
import type { CatalogueRelease } from "../types/CatalogueAddon.ts";

/** An installed add-on, or one from the catalogue, which has its package name in `npmPackageName`. */
export interface AddonReference {
  name?: string;
  npmPackageName?: string;
  slug?: unknown;
  productName?: string;
}

export type AddonDownload = Pick<CatalogueRelease, "downloadUrl"> &
  Partial<Pick<CatalogueRelease, "version" | "sha256">>;

/** Commands to the service that installs add-ons, and its progress. */
export interface AddonEvents {
  "addonInstallerService:install": [addon: AddonReference, release: AddonDownload];
  /** The name is that of the installed package. */
  "addonInstallerService:update": [name: string, release: AddonDownload];
  "addonInstallerService:installFromDisk": [archivePath: string];
  "addonInstallerService:enable": [addon: AddonReference];
  "addonInstallerService:disable": [addon: AddonReference];
  "addonInstallerService:toggle": [addon: AddonReference];
  "addonInstallerService:setEnabledAddons": [enabledAddons: Record<string, true>];
  "addonInstallerService:uninstall": [addon: AddonReference & Pick<AddonRecord, "name">];
  "addonInstallerService:relaunch": [];
  /** From the main window: the add-on whose code begins to run there, or null when it has returned. */
  "addonWatch:running": [addonName: string | null];
  /** From the main window: an add-on that has failed while it started. */
  "addonWatch:failed": [addonName: string, reason: string];
  /** From 0 to 1. The channel has the add-on's slug, or else its name, or else the name of its archive. */
  [progress: `addonInstaller.${string}.update`]: [fraction: number];
}

/** Windows send these requests with `desktopShell.invoke`. The same channels also work as events. */
export interface AddonCommands {
  "addonInstallerService:install": (addon: AddonReference, release: AddonDownload) => { success: boolean };
  "addonInstallerService:enable": (addon: AddonReference) => { success: boolean };
  "addonInstallerService:relaunch": () => { success: boolean };
}

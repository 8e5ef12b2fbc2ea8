import type { RadioBlockOption } from "../../renderer/_components/inputs/RadioBlock.tsx";
import type { CreateSiteStep } from "../../renderer/_stores/createSite/createSiteDefinitions.tsx";
import type { PreferencesMenuItem } from "../../renderer/preferences/addonMenuItems.ts";
import type { MoreMenuItem } from "../../renderer/sitePage/MoreMenu.tsx";
import type { SiteTool } from "../../renderer/sitePage/tools/SiteInfoTools.tsx";
import type { Process } from "../../main/platform/processes/Process.ts";
import type { ReactNode } from "react";
import type { MenuItem } from "../../shell/shell.ts";
import type { Site } from "../models/Site.ts";
import type { NewSiteInfo } from "../types/AddSiteRequest.ts";
import type { AddonSection } from "../types/AddonSection.ts";
import type { ServiceSettings, SiteJSON, SiteServices } from "../types/SiteJSON.ts";
import { getLogger } from "../logging.ts";
import { getRunningAddon, runAddonCode } from "./addonCode.ts";

// `docs/addons.md` shows these lists as they are.

/** Actions, with the arguments of their callbacks. Add-ons can extend this interface with their own. */
export interface ActionHooks {
  /** A site is complete and runs. */
  siteAdded: [site: Site];
  siteDeleted: [siteId: string];
  siteStarted: [site: Site, processes: Process[]];
  siteStopped: [site: Site];
  changeSiteDomain: [site: Site, oldDomain: string, newDomain: string];
  /** The new domain stands in the database. `subSiteURLs` are the sites of a network. */
  searchReplaceWPDatabase: [change: { site: Site; oldDomain: string; newDomain: string; subSiteURLs: string[] }];
  /** WordPress was installed in a new site. */
  "wordPressInstaller:standardInstall": [site: Site];
  /** An imported site has got a WordPress, since its archive contained none. */
  "wordPressInstaller:import": [site: Site];
  /** The archive of an imported site contained WordPress. */
  "wordPressInstaller:import:includesWP": [site: Site];
  /** An imported site is about to get its new domain. */
  importSiteChangeDomain: [site: Site];
  /** Window: the screen that creates sites has opened. */
  "CreateSite:Mounted": [];
  /** Window: the user has set up a site from a Blueprint that an add-on offers. */
  "FromBlueprintSiteDetails:OnContinue": [settings: NewSiteInfo];
  /** Window: a site's page has read the versions of WordPress. */
  siteInfoGetVersions: [];
}

/** Filters. Callbacks can replace the first value; the others are for information. Add-ons can add filters too. */
export interface FilterHooks {
  /** The menus at the top of the window. `platform` is "darwin", "linux" or "win32". */
  appMenu: [menu: MenuItem[], platform: string];
  /** Work that is done once on each computer, by names that are no numbers. */
  migrations: [migrations: Record<string, { label: string; migrate(): void }>];
  /** What a new site runs on. */
  defaultSiteServices: [services: SiteServices, settings: ServiceSettings];
  /** A new site before anything of it exists. Change the site itself. */
  modifyAddSiteObjectBeforeCreation: [site: Site, newSiteInfo: NewSiteInfo];
  /** The record of a copied site before it is stored. Change the record itself. */
  updateCloneSiteMetadata: [site: SiteJSON];
  /** Asked in the process that packs a site. For this, main entries run once more there, without services. */
  exportSiteFileFilter: [isIncluded: boolean, file: string, pathInArchive: string];
  /** What is known about a site that is about to be imported. */
  importSiteManifest: [manifest: unknown, site: unknown];
  /** How nginx sends visitors to a site, as in "proxy_pass http://127.0.0.1:10004;". */
  routerServiceProxyPass: [target: string, site: Site];
  /** Further `location` blocks of nginx for a site's visitors. */
  routerServiceLocationBlocks: [blocks: string, site: Site];
  /** Where on this computer a Live Link leads to. */
  liveLinksServiceStartPort: [port: number, site: Site];
  liveLinksServiceStartHostname: [hostname: string, site: Site];
  /** Addresses as they are everywhere. Main process and windows both ask. */
  siteUrl: [url: string, site: Site];
  siteAdminUrl: [url: string, site: Site];
  /** Window: the addresses that "Open site" and "WP Admin" open. */
  openSiteUrl: [url: string, site: Site];
  openSiteAdminUrl: [url: string, site: Site];
  /** Window: panes in the preferences. */
  preferencesMenuItems: [items: PreferencesMenuItem[]];
  /** Window: the menu "More" on a site's page. */
  siteInfoMoreMenu: [items: MoreMenuItem[], site: Site];
  /** Window: the tab "Tools" of a site's page. */
  siteInfoToolsItem: [tools: SiteTool[], page: { routeChildrenProps: object }];
  /** Window: sections below the lists of a site's overview. */
  SiteInfoOverview_Addon_Section: [sections: AddonSection[], site: Site, status: string];
  /** Window: the domain in a site's overview. */
  "SiteInfoOverview:localHostURLContent": [content: ReactNode, siteId: string];
  /** Window: the statuses in which a site's page is covered. */
  allowedSiteOverlayStatuses: [statuses: string[]];
  /** Window: the ways to create a site, and the steps of the chosen one. */
  "CreateSite:RadioOptions": [options: Record<string, RadioBlockOption>];
  "CreateSite:Steps": [steps: CreateSiteStep[]];
  /** Window: the settings from the chosen Blueprint. May become a promise. */
  Blueprints_FromBlueprintsContinue: [settings: Partial<NewSiteInfo> | Promise<Partial<NewSiteInfo>>];
}

export interface Registration {
  callback: (...args: unknown[]) => unknown;
  /** Not used for actions and filters, which run in the order of their registration. */
  priority: number;
  /** The add-on that has registered this callback, if it did so while it started. */
  addon?: string | null;
  hasReturned?: boolean;
}

/** Registrations by the name of the hook. */
export type Registrations = Map<string, Registration[]>;

export const actions: Registrations = new Map();
export const filters: Registrations = new Map();

export function register(
  hooks: Registrations,
  name: string,
  callback: (...args: never[]) => unknown,
  priority: number,
): void {
  const registrations = hooks.get(name) ?? [];
  const registration = { callback: callback as Registration["callback"], priority, addon: getRunningAddon() };
  hooks.set(name, [...registrations, registration]);
}

/** Only the first call of an add-on's callback is watched, because that costs time and most faults show at once. */
export function runCallback(registration: Registration, registry: object, args: unknown[]): unknown {
  const { addon, callback, hasReturned } = registration;
  if (!addon || hasReturned) return callback.apply(registry, args);
  const result = runAddonCode(addon, () => callback.apply(registry, args));
  registration.hasReturned = true;
  return result;
}

/** Returns undefined if the callback fails, so that what other add-ons do still appears. */
export function tryCallback(hook: string, registration: Registration, registry: object, args: unknown[]): unknown {
  try {
    return runCallback(registration, registry, args);
  } catch (error) {
    const culprit = registration.addon ? `The add-on ${registration.addon}` : "An add-on";
    getLogger({ class: "Hooks" }).error(`${culprit} has failed in the hook "${hook}".`, { error });
    return undefined;
  }
}

/** An error in an add-on's callback, to distinguish it from the application's own errors. */
export class HookError extends Error {
  override readonly name = "HookError";
}

/** The add-ons whose callbacks have failed, by their errors. Callers of filters get the errors as they are. */
const culprits = new WeakMap<WeakKey, string>();

function blame({ addon }: Registration, error: unknown): void {
  if (addon && error instanceof Error) culprits.set(error, addon);
}

/** Returns the add-on whose callback has failed with this error. */
export function findCulprit(error: unknown): string | undefined {
  return culprits.get(error as WeakKey);
}

/** Add-ons use this registry to change what the application does. Each process has its own. Entries are permanent. */
export class HooksMain {
  static addAction<Name extends keyof ActionHooks>(
    name: Name,
    callback: (...args: ActionHooks[Name]) => unknown,
    priority = 10,
  ): void {
    register(actions, name, callback, priority);
  }

  /** Runs the callbacks one after another and returns their results, or undefined if there are no callbacks. */
  static async doActions<Name extends keyof ActionHooks>(
    name: Name,
    ...args: ActionHooks[Name]
  ): Promise<unknown[] | undefined> {
    const registrations = actions.get(name);
    if (!registrations) return undefined;
    const results: unknown[] = [];
    for (const registration of registrations) {
      try {
        results.push(await runCallback(registration, this, args));
      } catch (error) {
        blame(registration, error);
        const stack = error instanceof Error ? error.stack : String(error);
        throw new HookError(`Error calling "${registration.callback.name}" method in "${name}" hook.\n\n${stack}`, {
          cause: error,
        });
      }
    }
    return results;
  }

  static addFilter<Name extends keyof FilterHooks>(
    name: Name,
    callback: (...args: FilterHooks[Name]) => FilterHooks[Name][0],
    priority = 10,
  ): void {
    register(filters, name, callback, priority);
  }

  /** Passes the value through the callbacks. Each one receives the result of the previous one. */
  static applyFilters<Name extends keyof FilterHooks>(
    name: Name,
    ...[value, ...args]: FilterHooks[Name]
  ): FilterHooks[Name][0] {
    let current: unknown = value;
    for (const registration of filters.get(name) ?? []) {
      try {
        current = runCallback(registration, this, [current, ...args]);
      } catch (error) {
        blame(registration, error);
        throw error;
      }
    }
    return current as FilterHooks[Name][0];
  }

  /** Like `applyFilters`, but leaves out callbacks that fail, return nothing, or return something else in place of a list. */
  static tryFilters<Name extends keyof FilterHooks>(
    name: Name,
    ...[value, ...args]: FilterHooks[Name]
  ): FilterHooks[Name][0] {
    let current: unknown = value;
    for (const registration of filters.get(name) ?? []) {
      const next = tryCallback(name, registration, this, [current, ...args]);
      if (next !== undefined && (Array.isArray(next) || !Array.isArray(value))) current = next;
    }
    return current as FilterHooks[Name][0];
  }
}

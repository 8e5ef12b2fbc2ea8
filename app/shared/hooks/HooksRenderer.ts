import type { ReactNode } from "react";
import type { RouteChildrenProps } from "../../renderer/app/routeChildrenProps.ts";
import type { SiteRouteChildrenProps } from "../../renderer/sitePage/routeChildrenProps.ts";
import type { SiteStatus } from "../constants/siteStatuses.ts";
import type { Site } from "../models/Site.ts";
import type { NewSiteInfo } from "../types/AddSiteRequest.ts";
import {
  actions,
  type FilterHooks,
  filters,
  HooksMain,
  register,
  type Registrations,
  tryCallback,
} from "./HooksMain.ts";

/** Places for content on the screens, with what the callbacks learn there. `docs/addons.md` shows this list as it is. */
export interface ContentHooks {
  /** For `<link rel="stylesheet">`, drawn once. */
  stylesheets: [];
  /** Pages beside the navigation, with paths below "/main/". */
  "routes[main]": [page: { routeChildrenProps: RouteChildrenProps }];
  /** Pages below the tabs of a site, with paths below "/main/site-info/:siteID/". */
  "routes[site-info]": [page: { routeChildrenProps: SiteRouteChildrenProps }];
  /** Pages that fill the whole window, with any other path. */
  routesRoot: [page: { routeChildrenProps: RouteChildrenProps }];
  /** Above and below the list of sites. */
  "SitesSidebar_SiteList:Before": [];
  SitesSidebar_SiteList: [];
  /** Beside a site's name, and beside its tabs. */
  SiteInfo_Top_TopRight: [site: Site, status: SiteStatus | undefined];
  SiteInfo_TabNav_Items: [site: Site];
  /** Above and below everything in a site's overview. */
  "SiteInfoOverview:Before": [site: Site, status: SiteStatus | undefined];
  SiteInfoOverview: [site: Site, status: SiteStatus | undefined];
  /** Rows: before the domain, and at the end of the list. */
  "SiteInfoOverview_TableList:Before": [site: Site, host: string];
  SiteInfoOverview_TableList: [site: Site, status: SiteStatus | undefined];
  /** Within the row "SSL". */
  SiteInfoSSL_TableList: [site: Site];
  SiteInfoSSL: [site: Site];
  /** Rows of the tab "Database": before "Connect", and at the end. Then below the list. */
  "SiteInfoDatabase_TableList_TableListRow[Connect]:Before": [site: Site];
  SiteInfoDatabase_TableList: [site: Site];
  SiteInfoDatabase: [site: Site];
  /** Each element becomes an entry of the tab "Tools". Its property `label` is the entry's name. */
  SiteInfoTools_TableList: [site: Site];
  /** Below the list of Blueprints. */
  "Blueprints_BlueprintsList:after": [];
  /** While a site is created: below the Blueprints, below the environment, and beside "Continue". */
  "Blueprints_FromBlueprints:after": [
    selected: string,
    select: (name: string) => void,
    setIsContinueDisabled: (isDisabled: boolean) => void,
  ];
  NewSiteEnvironment_EnvironmentDetails: [step: { disableButton: (isDisabled: boolean) => void }];
  /** `connectRemote` is the environment of a site that is pulled. Missing until people have chosen it. */
  NewSiteSite_AfterContent: [
    place: Pick<NewSiteInfo, "siteName" | "siteDomain" | "sitePath"> & { connectRemote?: string | undefined },
  ];
}

declare global {
  /** All hooks of a window. This is global, because add-ons may bring their own copies of this module. */
  var registeredHooks: Record<"actions" | "content" | "filters", Registrations> | undefined;
}

/** Parts of old hook names that add-ons may still use, and their replacements. Only the first match is replaced. */
const deprecatedHooks: Record<"content", [match: string | RegExp, replacement: string][]> = {
  content: [
    // Since 2.3.3.
    ["siteInfoDatabase:Connect", "SiteInfoDatabase_TableList_TableListRow[Connect]:Before"],
    [/siteInfo:webServer:(.*?):(.*)/, "SiteInfoEnvironmentWebServer[$1][$2]"],
    [/siteInfo:mysqlVersion:(.*?):(.*)/, "SiteInfoEnvironmentMySQL[$1][$2]"],
    [/siteInfo:phpVersion:(.*?):(.*)/, "SiteInfoEnvironmentPHP[$1][$2]"],
    ["routesMain", "routes[main]"],
    ["routesSiteInfo", "routes[site-info]"],
    [/environmentDetails:(.*?):(.*)/, "NewSiteEnvironment[$1][$2]_AddSiteContent_Inner"],
    [/saveBlueprint:(.*?):(.*)/, "SaveBlueprintPage[$1][$2]_SettingsPane_TableList"],
    [/settings:newSiteDefaults:(.*?):(.*)/, "SettingsNewSiteDefaults[$1][$2]"],
    ["siteInfoUtilities", "SiteInfoTools_TableList"],
    ["siteInfoTopRight", "SiteInfo_Top_TopRight"],
    ["siteInfoNavigation", "SiteInfo_TabNav_Items"],
    // Since 5.10.5.
    ["SiteInfoUtilities_TableList", "SiteInfoTools_TableList"],
    ["SiteInfoUtilities", "SiteInfoTools_TableList"],
  ],
};

/** The registry of a window. In addition, it has content, which add-ons add to certain places on the screens. */
export class HooksRenderer extends HooksMain {
  static addContent(hook: string, callback: (...args: never[]) => ReactNode, priority = 10): void {
    register(getContent(), this.maybeUpgradeDeprecatedHook("content", hook), callback, priority);
  }

  /** Returns what the callbacks for this place want to show, lowest priority number first. */
  static doContent<Name extends keyof ContentHooks>(hook: Name, ...args: ContentHooks[Name]): ReactNode[] {
    return HooksRenderer.findContent(hook, ...args).map(({ content }) => content);
  }

  /** Like `doContent`, but also says from which add-on each content comes. */
  static findContent<Name extends keyof ContentHooks>(
    hook: Name,
    ...args: ContentHooks[Name]
  ): { addon: string | null; content: ReactNode }[] {
    const registrations = getContent().get(hook) ?? [];
    return registrations
      .toSorted((one, other) => one.priority - other.priority)
      .map((registration) => ({
        addon: registration.addon ?? null,
        content: tryCallback(hook, registration, HooksRenderer, args) as ReactNode,
      }))
      .filter(({ content }) => Boolean(content));
  }

  /** Screens call this while they are drawn. So unlike in the main process, one that fails stops nothing. */
  static override applyFilters<Name extends keyof FilterHooks>(
    name: Name,
    ...values: FilterHooks[Name]
  ): FilterHooks[Name][0] {
    return super.tryFilters(name, ...values);
  }

  static maybeUpgradeDeprecatedHook(type: keyof typeof deprecatedHooks, hook: string): string {
    const renamed = deprecatedHooks[type].find(([match]) => hook.search(match) >= 0);
    return renamed ? hook.replace(...renamed) : hook;
  }
}

function getContent(): Registrations {
  globalThis.registeredHooks ??= { actions, content: new Map(), filters };
  return globalThis.registeredHooks.content;
}

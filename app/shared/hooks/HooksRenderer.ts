import type { ReactNode } from "react";
import {
  actions,
  type FilterHooks,
  filters,
  HooksMain,
  register,
  type Registrations,
  tryCallback,
} from "./HooksMain.ts";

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
  static doContent(hook: string, ...args: unknown[]): ReactNode[] {
    return HooksRenderer.findContent(hook, ...args).map(({ content }) => content);
  }

  /** Like `doContent`, but also says from which add-on each content comes. */
  static findContent(hook: string, ...args: unknown[]): { addon: string | null; content: ReactNode }[] {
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

import { type OrvelSettings, readSettings } from "../../shared/constants/settings.ts";
import { endpoints } from "../../shared/constants/endpoints.ts";
import type { IpcEvents } from "../../shared/ipc/messages.ts";
import { logLevels } from "../../shared/logging.ts";
import { processContext } from "../../shared/processContext.ts";
import type { HubUser } from "../../shared/types/HubUser.ts";
import type { AppState } from "../../shared/types/AppState.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import type { DesktopShell } from "../../shell/shell.ts";
import { orvelLogger } from "../../node/orvelLogger.ts";
import type { CliInstaller } from "../features/cli/CliInstaller.ts";
import type { AppStateService } from "../platform/app/AppStateService.ts";
import { getHubAddress } from "../accounts/hub/getHubAddress.ts";
import { getTarnwellAddress } from "../accounts/tarnwell/getTarnwellAddress.ts";
import { getCatalogueAddress } from "../platform/addons/getCatalogueAddress.ts";
import { UserData } from "../platform/app/UserData.ts";
import { SiteData } from "../sites/registry/SiteData.ts";
import type { SitesOrganizationService } from "../sites/registry/SitesOrganizationService.ts";
import type { ThemeCop } from "../platform/theme/ThemeCop.ts";
import type { ReleaseRecord } from "../features/updater/findRelease.ts";
import type { Env } from "../platform/env.ts";
import type { Services } from "./Services.ts";

interface Collaborators extends Pick<Services, "addonDevelopment" | "appMenu" | "updater" | "workspaceCache"> {
  appState: AppStateService;
  cliInstaller: CliInstaller;
  desktopShell: DesktopShell;
  env: Env;
  sitesOrganization: SitesOrganizationService;
  themeCop: ThemeCop;
}

/** The data that every page has from its first line of code on. */
export interface PageContext {
  processContext: typeof processContext;
  /** Shared code checks this to find out where it runs. */
  process: { type: "renderer"; platform: string; arch: string; env: Record<string, string | undefined> };
  sessionId: string | undefined;
  localhostRouting: boolean | undefined;
  endpoints: typeof endpoints;
  addonsCatalogueAddress: string;
  graphqlConnectionInfo: typeof globalThis.graphqlConnectionInfo;
  productName: string;
  currentThemeName: string | null;
  /** What the settings of a new site start with. */
  newSiteDefaults: OrvelSettings["new-site-defaults"];
  appState: AppState;
  /** The one that the update window offers. */
  latestRelease: ReleaseRecord | null;
  /** The banners of sites that the user never wants to see again. */
  dismissedBanners: readonly string[];
  /** The site registry by site id. Only the main window gets it, because other windows don't show sites. */
  sites: Record<string, SiteJSON>;
  /** How the sidebar arranges them. Without it, the sidebar would stay empty until the GraphQL server answers. */
  sidebar: ReturnType<SitesOrganizationService["describeSidebar"]> | null;
  /** Who was last signed in to Orvel Hub. Its answer tells whether they still are. */
  hubUser: HubUser | null;
}

/** The only environment variables that pages get, because they don't need the others. */
const pageVariables = [
  "NODE_ENV",
  "UI_AUTOMATION_USER_DATA_DIR",
  "ORVEL_RELEASE_CHANNEL",
  "PROCESSOR_ARCHITECTURE",
  "PROCESSOR_ARCHITEW6432",
];

/** Everything that windows can access in the main process, apart from messages, is listed here. */
export function openToWindows({
  addonDevelopment,
  appMenu,
  appState,
  cliInstaller,
  desktopShell,
  env,
  sitesOrganization,
  themeCop,
  updater,
  workspaceCache,
}: Collaborators): void {
  const { platform, arch } = process;
  const readSites = () => ({ sites: SiteData.getSites(), sidebar: sitesOrganization.describeSidebar() });
  let lastSites: ReturnType<typeof readSites> | undefined;
  /** While the list of sites is damaged, windows still open. There people read that, and can stop their sites. */
  const describeSites = () => {
    try {
      lastSites = readSites();
    } catch (error) {
      if (!lastSites) throw error;
    }
    return lastSites;
  };
  desktopShell.windows.describePages((window) => ({
    documentClass: themeCop.currentTheme.bodyClass,
    context: {
      processContext,
      process: {
        type: "renderer",
        platform,
        arch,
        env: Object.fromEntries(pageVariables.map((name) => [name, process.env[name]])),
      },
      sessionId: globalThis.sessionId,
      localhostRouting: globalThis.localhostRouting,
      endpoints: listEndpoints(),
      addonsCatalogueAddress: getCatalogueAddress(UserData),
      graphqlConnectionInfo: globalThis.graphqlConnectionInfo,
      productName: env.productName,
      currentThemeName: themeCop.currentThemeName,
      newSiteDefaults: readSettings(UserData, "new-site-defaults"),
      appState: appState.getState(),
      latestRelease: updater.latestRelease,
      dismissedBanners: UserData.get<readonly string[]>("dismissed-banners", []),
      ...(window === globalThis.mainWindow ? describeSites() : { sites: {}, sidebar: null }),
      hubUser: workspaceCache.getProfiles("hub")?.[0] ?? null,
    } satisfies PageContext,
  }));

  const windowLogger = orvelLogger.child({ thread: "renderer" });
  desktopShell.messages.on("orvelLogger:log", (_event, ...[level, message, meta]: IpcEvents["orvelLogger:log"]) => {
    if (logLevels.includes(level)) windowLogger.log(level, message, meta);
  });

  const { remote } = desktopShell;
  remote.expose("AddonDevelopment", addonDevelopment, ["init"]);
  remote.expose("AppMenu", appMenu, ["initMenu"]);
  remote.expose("updater", updater, ["showPrompt"]);
  remote.expose("UserData", UserData, ["get", "set", "remove"]);
  remote.expose("CliInstaller", cliInstaller, ["getInfo", "install", "uninstall"]);
  remote.expose("SiteData", SiteData, [
    "getSites",
    "getSite",
    "getSiteByProperty",
    "addSite",
    "updateSite",
    "deleteSite",
  ]);
  remote.expose("ThemeCop", themeCop, ["currentThemeName", "currentTheme", "themes", "onSettingsThemeChange"]);
}

/** With the accounts' servers that developers have chosen. Whoever signs in there hears if these can't be used. */
function listEndpoints(): typeof endpoints {
  try {
    return { ...endpoints, hub: getHubAddress(UserData), olderHosting: getTarnwellAddress(UserData) };
  } catch {
    return endpoints;
  }
}

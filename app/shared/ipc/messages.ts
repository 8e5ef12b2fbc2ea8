import type { ServiceDownload } from "../../main/sites/vuzererorServices/planDownload.ts";
import type { VuzererorServiceJSON } from "../../main/sites/vuzererorServices/VuzererorService.ts";
import type { SiteFolderState } from "../../main/platform/windows/WindowFilesService.ts";
import type { WpCliOptions } from "../../main/sites/wordpress/WpCliService.ts";
import type { RouterMode } from "../constants/settings.ts";
import type { SiteServiceRole } from "../constants/siteRecords.ts";
import type { SiteStatus } from "../constants/siteStatuses.ts";
import type { GraphQLConnectionInfo } from "../globals.ts";
import type { LogLevel } from "../logging.ts";
import type { UserInfo } from "../processContext.ts";
import type { AddSiteRequest } from "../types/AddSiteRequest.ts";
import type { AlertRequest } from "../types/AlertRequest.ts";
import type { AppState } from "../types/AppState.ts";
import type { AvailableServices } from "../types/AvailableService.ts";
import type { DownloadItem } from "../types/DownloadItem.ts";
import type { HubUser } from "../types/HubUser.ts";
import type { ImportSiteSettings } from "../types/ImportSiteSettings.ts";
import type { InstallReady } from "../types/InstallReady.ts";
import type { SiteBanner } from "../types/SiteBanner.ts";
import type { SiteJSON, SiteService } from "../types/SiteJSON.ts";
import type { SiteMessage } from "../types/SiteMessage.ts";
import type { ToastRequest } from "../types/ToastRequest.ts";
import type { WordPressTranslation } from "../types/WordPressTranslation.ts";

// Every message between windows and main process, by its channel. Both sides take their types from here, and add-ons
// may add channels of their own by declaring these interfaces again. Where the service behind a channel is still to
// come, its arguments are `unknown`.

/** Events without an answer, by their arguments. */
export interface IpcEvents {
  "appStateService:setState": [state: Partial<AppState>];
  "appStateService:updated": [changes: Partial<AppState>];

  // The sites, as every window and service follows them.
  updateSiteStatus: [siteId: string, status: SiteStatus];
  /** A text stands for a label with stripes; null takes the site's overlay away. */
  updateSiteMessage: [siteId: string, message: SiteMessage | string | null];
  /** All of them, by their ids. */
  refreshSites: [sites: Record<string, SiteJSON>];
  /** Group membership has changed; windows read the groups again. */
  refetchGroups: [];
  siteAdded: [site: unknown];
  siteStarted: [site: unknown];
  siteStopped: [site: unknown];
  "siteStopped:before": [site: unknown];
  /** One of its services has given way to another one or to another version. */
  siteServiceSwapped: [site: unknown];
  siteCertTrusted: [site: unknown, isTrusted: boolean];
  showSiteBanner: [banner: SiteBanner];
  clearSiteBanner: [banner: Pick<SiteBanner, "siteID" | "id">];
  /** The hosts file may have changed. */
  checkHostsEntry: [];

  // What the main window is told to show.
  goToRoute: [route: string, keepReturnPath?: boolean];
  selectSite: [siteId: string, goToRoute?: boolean, replace?: boolean];
  unselectSite: [siteId: string];
  unselectAllSites: [];
  /** Windows read all statuses again. */
  refreshSiteStatuses: [];
  showToast: [toast: ToastRequest];
  /** The answer, an event on the channel, comes only when the user presses the button. */
  showAlert: [alert: AlertRequest, replyChannel?: string | null];
  revealInFinderNotification: [title: string, body: string, path: string, sound?: boolean];
  refreshTroubleshootingBar: [];
  "vuzererorServices:deregisteredService": [];
  "router:setMode": [mode: RouterMode];
  osThemeChange: [themeName: string, previousThemeName: string | null];

  // Accounts on the hosting platforms.
  handleTarnwellAuth: [address: string];
  refreshTarnAPI: [];
  handleVelAuthSuccess: [];
  "capi:installReady": [install: InstallReady];

  /** Answered on the channel with `submitted` and `password`. */
  "backup:requestPassword": [
    request: { provider: string; ownerEmail?: string; loadingTitle?: string },
    replyChannel?: string | null,
  ];
  "backup:closePasswordModal": [];

  // What windows ask for without waiting; they follow the work through the events above.
  addSite: [request: AddSiteRequest];
  "sites:clone": [request: { site: Pick<SiteJSON, "id">; newSiteName: string }];
  deleteSite: [request: { site: Pick<SiteJSON, "id">; trashFiles: boolean; updateHosts?: boolean }];
  deleteSites: [request: { siteIds: string[]; trashFiles: boolean; updateHosts?: boolean }];
  changeSiteDomain: [
    site: Pick<SiteJSON, "id">,
    domains: { old: string; new: string },
    silent?: boolean,
    updateSite?: boolean,
  ];
  changeSiteDomainToHost: [];
  "SiteProvisionerService:swapServiceMain": [
    site: Pick<SiteJSON, "id">,
    role: SiteServiceRole | undefined,
    serviceName: string,
    serviceBinVersion: string,
  ];
  "adminer:open": [site: Partial<SiteJSON>];
  /** The text is run in the shell before the user gets it. */
  "siteShellEntry:launch": [site: Partial<SiteJSON>, customShellEntry?: string];
  "vsCode:launch": [site: Partial<SiteJSON>];
  importSite: [settings: ImportSiteSettings];
  exportSite: [request: { site: Pick<SiteJSON, "id" | "name">; outputPath: string; filter: string }];
  [cancelPull: `pullService.cancel.${string}`]: [];
  [cancelPush: `ConnectV2.push.${string}.cancel`]: [];
  [cancelManifest: `manifestService.${string}.cancel`]: [];
  "routerService:restart": [updateHosts?: boolean];
  "routerService:stop": [];
  setRoutingMode: [mode: RouterMode];
  useLocalhostRouting: [];
  /** Of any download queue; the next one tells which. */
  "downloaderQueue.update": [items: DownloadItem[], siteId: string | null];
  [downloadsChanged: `downloaderQueue.${string}.update`]: [items: DownloadItem[], siteId: string | null];
  [cancelDownload: `downloaderQueue.${string}.cancel`]: [];

  // The account of Orvel Hub.
  "orvelHubOauth:authenticate": [];
  "orvelHubOauth:success": [];
  "orvelHubAPI:getMe": [];
  "orvelHubAPI:getUserSucces": [user: HubUser];

  // The application itself.
  "main-window-ready": [];
  graphqlServerStarted: [connection: GraphQLConnectionInfo];
  getAttention: [];
  "systemTray:sync": [];
  updateProcessUserInfo: [userInfo: UserInfo];
  handleError: [
    report: { error: unknown; message?: string; dialogTitle: string; dialogMessage: string; info?: unknown },
  ];
  /** Windows write to the application's log. */
  "orvelLogger:log": [level: LogLevel, message: string, meta: Record<string, unknown>];
  /** The choice about error reports has changed. */
  reinitSentry: [];
  updateSentryUser: [];
  "errorReporting:capture": [eventId: string, error: { name: string; message: string; stack?: string }];
  /** For add-ons; the application records its own use where it happens. */
  "analyticsV2:identify": [identity: { traits: Record<string, unknown> }];
  "analyticsV2:track": [event: string, properties?: Record<string, unknown>];
  /** From the application's own windows, with all its properties. */
  "analyticsV2:deliver": [event: string, properties: Record<string, unknown>];
}

/** Requests with one answer, as the functions that answer them. */
export interface IpcRequests {
  startSite: (site: Pick<SiteJSON, "id">, updateStatus?: boolean) => void;
  startSites: (siteIds: string[]) => void;
  stopSite: (site: Partial<SiteJSON>) => void;
  stopSites: (siteIds: string[]) => void;
  restartSite: (site: Partial<SiteJSON>) => void;
  restartSites: (siteIds: string[]) => void;
  stopAllSites: () => void;
  getSiteStatus: (site: Pick<SiteJSON, "id">) => SiteStatus;
  getSiteStatuses: () => Record<string, SiteStatus>;
  "siteDatabase:waitForDB": (site: Partial<SiteJSON>) => boolean;
  "siteDatabase:runQuery": (site: Partial<SiteJSON>, query: string) => string;
  "siteDatabase:getTablePrefix": (site: Partial<SiteJSON>) => string;
  getFeaturesArray: () => Record<string, boolean>;
  isFeatureEnabled: (featureName: string) => boolean;
  /** Gives a token that is good for some time yet, if someone is signed in. */
  "orvelHubOauth:refreshAccessTokens": () => string | null;
  "orvelHubOauth:unauthenticate": () => void;
  "orvelHubAPI:logout": () => void;
  "multiSite:syncSubdomains": (site: Pick<SiteJSON, "id">) => void;
  "routerService:doesSiteNeedHostsUpdate": (site: Partial<SiteJSON>) => boolean;
  /** Done when the hosts file has been checked and, if the user allowed it, corrected. */
  "hostsFile:update": () => void;
  trustSiteCert: (site: Partial<SiteJSON>) => void;
  siteCertTrustStatus: (site: Partial<SiteJSON>) => boolean;
  "vuzererorServices:getSiteService": (
    site: Partial<SiteJSON>,
    serviceName: string,
  ) => VuzererorServiceJSON | undefined;
  "vuzererorServices:getSiteServiceByRole": (
    site: Partial<SiteJSON>,
    role: SiteServiceRole,
  ) => VuzererorServiceJSON | undefined;
  "vuzererorServices:getServices": (role?: SiteServiceRole) => AvailableServices;
  /** Done when the swap has ended, well or not. */
  "SiteProvisionerService:swapService": (
    site: Pick<SiteJSON, "id">,
    role: SiteServiceRole,
    serviceName: string,
    serviceBinVersion: string,
  ) => void;
  /** By name and version. */
  "vuzererorServices:getRequiredDownloads": (services: Record<string, string>) => ServiceDownload[];
  "vuzererorServices:getMissingServices": (site: Partial<SiteJSON>) => SiteService[];
  "velPushService:push": (install: InstallReady) => void;
  "downloaderService:getQueue": (queueId: string) => DownloadItem[];
  /** Besides the one that every system has. */
  "siteShellEntry:getTerminals": () => string[];
  "vsCode:isInstalled": () => boolean;
  "browserService:launch": (address: string) => void;
  /** A key that lets the user into the site's dashboard once. */
  "oneClickAdmin:issueKey": (siteId: string) => string;
  "windowFiles:inspectSiteFolder": (path: string) => SiteFolderState;
  "windowFiles:readCredits": () => string;
  getWordpressTranslations: () => WordPressTranslation[];
  "wpCli:run": (site: Partial<SiteJSON>, args: string[], options?: WpCliOptions) => string | null;
  "wpCli:coreUpdate": (site: Partial<SiteJSON>, version?: string) => void;
  "wpCli:isInstalled": (site: Partial<SiteJSON>) => boolean;
  "wpCli:isMultisite": (site: Partial<SiteJSON>) => boolean;
  "wpCli:getOption": (site: Partial<SiteJSON>, name: string) => string | null;
  "wpCli:getWpVersion": (site: Partial<SiteJSON>) => string | null;
  "wpCli:getWpLatestVersion": (site: Partial<SiteJSON>) => string | null;
  "wpCli:hasXdebugInfo": (site: Partial<SiteJSON>) => true | null;
}

/** Reads during which the window waits. Each costs a person's time, so there are few. */
export interface IpcReads {
  "appStateService:getState": () => AppState;
}

/**
 * The arguments of a declared channel. A name that is only known at run time, such as an add-on's or that of a single
 * reply, takes any; a misspelt one none, so that the compiler finds it.
 */
export type EventArguments<Name extends string> = Name extends keyof IpcEvents
  ? IpcEvents[Name]
  : string extends Name
    ? unknown[]
    : never;

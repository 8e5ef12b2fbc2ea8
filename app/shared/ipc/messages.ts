import type { SiteStatus } from "../constants/siteStatuses.ts";
import type { LogLevel } from "../logging.ts";
import type { UserInfo } from "../processContext.ts";
import type { AppState } from "../types/AppState.ts";
import type { SiteMessage } from "../types/SiteMessage.ts";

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
  refreshSites: [sites: Record<string, unknown>];
  /** Group membership has changed; windows read the groups again. */
  refetchGroups: [];
  siteAdded: [site: unknown];
  siteStarted: [site: unknown];
  siteStopped: [site: unknown];
  "siteStopped:before": [site: unknown];
  siteCertTrusted: [site: unknown, isTrusted: boolean];

  // What the main window is told to show.
  goToRoute: [route: string, keepReturnPath?: boolean];
  selectSite: [siteId: string, goToRoute?: boolean, replace?: boolean];
  unselectSite: [siteId: string];
  showToast: [toast: { toastTrigger: "import" | "backup"; toastType: "success" | "error"; message?: unknown }];
  revealInFinderNotification: [title: string, body: string, path: string, sound?: boolean];
  refreshTroubleshootingBar: [];
  osThemeChange: [themeName: string, previousThemeName: string | null];

  // What windows ask for without waiting; they follow the work through the events above.
  addSite: [request: unknown];
  "sites:clone": [request: { site: unknown; newSiteName: string }];
  deleteSite: [request: { site: unknown; trashFiles: boolean; updateHosts?: boolean }];
  deleteSites: [request: { siteIds: string[]; trashFiles: boolean; updateHosts?: boolean }];
  changeSiteDomain: [site: unknown, domains: { old: string; new: string }, silent?: boolean, updateSite?: boolean];
  changeSiteDomainToHost: [];
  importSite: [settings: unknown];
  exportSite: [request: { site: unknown; outputPath: string; filter: string }];
  [cancelPull: `pullService.cancel.${string}`]: [];
  "routerService:restart": [updateHosts?: boolean];
  "routerService:stop": [];
  [downloadsChanged: `downloaderQueue.${string}.update`]: [items: unknown[], siteId: string | null];
  [cancelDownload: `downloaderQueue.${string}.cancel`]: [];

  // The application itself.
  "main-window-ready": [];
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
}

/** Requests with one answer, as the functions that answer them. */
export interface IpcRequests {
  getSiteStatuses: () => Record<string, SiteStatus>;
  getFeaturesArray: () => Record<string, boolean>;
  isFeatureEnabled: (featureName: string) => boolean;
  "multiSite:syncSubdomains": (site: unknown) => void;
  "routerService:doesSiteNeedHostsUpdate": (site: unknown) => boolean;
  "downloaderService:getQueue": (queueId: string) => unknown[];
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

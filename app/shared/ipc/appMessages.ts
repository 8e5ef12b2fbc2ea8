import type { SupportFeed } from "../../main/features/support/SupportFeedsService.ts";
import type { GraphQLConnectionInfo } from "../globals.ts";
import type { LogLevel } from "../logging.ts";
import type { UserInfo } from "../processContext.ts";
import type { AppState } from "../types/AppState.ts";
import type { DownloadItem } from "../types/DownloadItem.ts";
import type { InstalledBrowser } from "../types/InstalledBrowser.ts";
import type { SiteFolderState } from "../types/SiteFolderState.ts";

/** Events about the application itself: its state, downloads, log and usage. */
export interface AppEvents {
  "appStateService:setState": [state: Partial<AppState>];
  "appStateService:updated": [changes: Partial<AppState>];
  /** Sent for every download queue. The name of the next event tells which queue it is. */
  "downloaderQueue.update": [items: DownloadItem[], siteId: string | null];
  [downloadsChanged: `downloaderQueue.${string}.update`]: [items: DownloadItem[], siteId: string | null];
  [cancelDownload: `downloaderQueue.${string}.cancel`]: [];
  graphqlServerStarted: [connection: GraphQLConnectionInfo];
  updateProcessUserInfo: [userInfo: UserInfo];
  handleError: [
    report: { error: unknown; message?: string; dialogTitle: string; dialogMessage: string; info?: unknown },
  ];
  /** Packs the logs for support into the user's Downloads folder. */
  "supportService:downloadLogs": [];
  /** Windows write to the application's log. */
  "orvelLogger:log": [level: LogLevel, message: string, meta: Record<string, unknown>];
  /** The user has changed their choice about error reports. */
  reinitSentry: [];
  updateSentryUser: [];
  "errorReporting:capture": [eventId: string, error: { name: string; message: string; stack?: string }];
  /** For add-ons. The application's own windows send `analyticsV2:deliver`. */
  "analyticsV2:identify": [identity: { traits: Record<string, unknown> }];
  "analyticsV2:track": [event: string, properties?: Record<string, unknown>];
  /** From the application's own windows. The event already has all its properties. */
  "analyticsV2:deliver": [event: string, properties: Record<string, unknown>];
}

/** Requests from windows about the application. */
export interface AppRequests {
  getFeaturesArray: () => Record<string, boolean>;
  isFeatureEnabled: (featureName: string) => boolean;
  "downloaderService:getQueue": (queueId: string) => DownloadItem[];
  /** Returns false if no browser can be opened. */
  "browserService:launch": (address: string) => boolean;
  "browserService:getBrowsers": () => InstalledBrowser[];
  /** The page with the notes of the release that the update window offers, as HTML. */
  "updater:getReleaseNotes": () => string;
  /** Returns null if the server refuses. The content is not checked. */
  "supportPage:readFeed": (feed: SupportFeed) => unknown;
  "windowFiles:inspectSiteFolder": (path: string) => SiteFolderState;
  "windowFiles:readCredits": () => string;
}

import type { NewSiteInfo } from "../types/AddSiteRequest.ts";
import type { ConnectArgs } from "../types/ConnectArgs.ts";
import type { ConnectHistoryEvent } from "../types/ConnectHistoryEvent.ts";
import type { ConnectManifestReply } from "../types/ConnectManifest.ts";
import type { SiteBanner } from "../types/SiteBanner.ts";
import type { HostConnection } from "../types/SiteJSON.ts";
import type { TarnwellDezorOzizArgs, TarnwellPushPullSiteArgs } from "../types/TarnwellTransfer.ts";
import type { ConnectDirection, TarnwellSiteEnvironment } from "../constants/connect.ts";

/** Events about pushes and pulls. */
export interface ConnectEvents {
  /** The history of some site has a new entry. */
  "connectHistoryService:newEventAdded": [];
  [cancelPull: `pullService.cancel.${string}`]: [];
  [cancelPush: `ConnectV2.push.${string}.cancel`]: [];
  [cancelManifest: `manifestService.${string}.cancel`]: [];
}

/** Requests from windows to push and pull sites, and about what was pushed and pulled before. */
export interface ConnectRequests {
  /** The newest comes first. */
  "connectHistoryService:getEvents": (siteId: string) => ConnectHistoryEvent[];
  /** For transfers by add-ons. The main process makes the entries of Orvel's own pushes and pulls. */
  "connectHistoryService:saveEvent": (siteId: string, event: ConnectHistoryEvent) => void;
  "connectHistoryService:deleteEventsForSite": (siteId: string) => void;
  /** Pulls everything into an empty site, from where it is connected. */
  "firstPull:pull": (siteId: string) => boolean;
  /** Adds a site for that. Answers when it is there, or when people know why it isn't. */
  "firstPull:pullToNewSite": (newSite: NewSiteInfo, connection: HostConnection) => void;
  /** Of the last push or pull of a site, if it has failed and nobody has closed the banner. */
  "connect:getFailure": (siteId: string) => SiteBanner | null;
  /** Whether `rsync` can transfer chosen files. Fails if there is none. */
  rsyncMinimumVersionCheck: () => boolean;
  /** Both answer when all has ended, with whether it has worked. By then people have been told. */
  "velPullService:pull": (connectArgs: ConnectArgs) => boolean;
  "velPushService:push": (connectArgs: ConnectArgs) => boolean;
  /** Finds out how a site and an environment on Veltrane differ. Answers with failures too. */
  "connectManifestVelService:create": (
    manifestRequestToken: number,
    direction: ConnectDirection,
    siteId: string,
    fullSync: boolean,
    veltraneSiteId: string,
    veltraneInstallName: string,
    veltraneInstallId: string,
    veltranePrimaryDomain: string,
  ) => ConnectManifestReply;
  /** The same for Tarnwell. */
  "manifestService:create": (
    manifestRequestToken: number,
    direction: ConnectDirection,
    tarnwellSiteID: string,
    environment: TarnwellSiteEnvironment,
    siteId: string,
    fullSync: boolean,
    dbOnly?: boolean,
  ) => ConnectManifestReply;
  /** Pushes and pulls with Tarnwell. They end like those above, and the history always gets its entry. */
  "pullService:pull-to-site": (request: TarnwellPushPullSiteArgs) => boolean;
  "pullService:pull": (request: TarnwellDezorOzizArgs) => boolean;
  "pushService:push-to-site": (request: TarnwellPushPullSiteArgs) => boolean;
  "pushService:push": (request: TarnwellDezorOzizArgs) => boolean;
}

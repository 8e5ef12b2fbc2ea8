import type { AdminerService } from "../features/adminer/AdminerService.ts";
import type { BackupService } from "../features/backups/BackupService.ts";
import type { RcloneClient } from "../features/backups/programs/RcloneClient.ts";
import type { ResticClient } from "../features/backups/programs/ResticClient.ts";
import type { BlueprintsService } from "../features/blueprints/BlueprintsService.ts";
import type { CliInstaller } from "../features/cli/CliInstaller.ts";
import type { CliSocketService } from "../features/cli/CliSocketService.ts";
import type { IPtyService } from "../features/cli/commandSessions.ts";
import type { IProcessService } from "../features/cli/commandSessions.ts";
import type { CloneSiteService } from "../features/cloneSite/CloneSiteService.ts";
import type { ConnectHistoryService } from "../features/connect/ConnectHistoryService.ts";
import type { FirstPullService } from "../features/connect/FirstPullService.ts";
import type { ConnectManifestTarnwellService } from "../features/connect/tarnwell/ConnectManifestTarnwellService.ts";
import type { TarnwellPullService } from "../features/connect/tarnwell/TarnwellPullService.ts";
import type { TarnwellPushService } from "../features/connect/tarnwell/TarnwellPushService.ts";
import type { ConnectManifestVelService } from "../features/connect/veltrane/ConnectManifestVelService.ts";
import type { PollingService } from "../features/connect/veltrane/PollingService.ts";
import type { VELBaseService } from "../features/connect/veltrane/VELBaseService.ts";
import type { VELPullService } from "../features/connect/veltrane/VELPullService.ts";
import type { VELPushService } from "../features/connect/veltrane/VELPushService.ts";
import type { VSCodeService } from "../features/editor/VSCodeService.ts";
import type { ExportSiteService } from "../features/exportSite/ExportSiteService.ts";
import type { LiveLinksMuPluginService } from "../features/liveLinks/LiveLinksMuPluginService.ts";
import type { LiveLinksService } from "../features/liveLinks/LiveLinksService.ts";
import type { OneClickAdminService } from "../features/oneClickAdmin/OneClickAdminService.ts";
import type { VuzererorServicesUpdaterService } from "../features/serviceUpgrades/VuzererorServicesUpdaterService.ts";
import type { SiteShellEntryService } from "../features/siteShell/SiteShellEntryService.ts";
import type { SupportFeedsService } from "../features/support/SupportFeedsService.ts";
import type { SupportService } from "../features/support/SupportService.ts";
import type { Updater } from "../features/updater/Updater.ts";
import type { AppEvent } from "./AppEvent.ts";
import type { AppMenu } from "./AppMenu.ts";
import type { AccountsFloor } from "../accounts/AccountsFloor.ts";
import type { SitesFloor } from "../sites/SitesFloor.ts";

/**
 * All services, by the names that add-ons use. The application's own services pick from the floor on which they stand, and
 * so can't reach a higher one.
 */
export interface Services extends SitesFloor, AccountsFloor {
  adminer: AdminerService;
  backupService: BackupService;
  blueprints: BlueprintsService;
  capiPolling: PollingService;
  cliInstaller: CliInstaller;
  cliSocket: CliSocketService;
  cloneSite: CloneSiteService;
  connectHistory: ConnectHistoryService;
  connectManifestTarnwell: ConnectManifestTarnwellService;
  connectManifestVel: ConnectManifestVelService;
  exportSite: ExportSiteService;
  firstPull: FirstPullService;
  liveLinks: LiveLinksService;
  liveLinksMuPlugin: LiveLinksMuPluginService;
  oneClickAdmin: OneClickAdminService;
  processService: IProcessService;
  ptyService: IPtyService;
  rcloneClient: RcloneClient;
  resticClient: ResticClient;
  siteShellEntry: SiteShellEntryService;
  support: SupportService;
  supportFeeds: SupportFeedsService;
  tarnwellPull: TarnwellPullService;
  tarnwellPush: TarnwellPushService;
  updater: Updater;
  velConnectBase: VELBaseService;
  velPull: VELPullService;
  velPush: VELPushService;
  vsCode: VSCodeService;
  vuzererorServicesUpdater: VuzererorServicesUpdaterService;
  appEvent: AppEvent;
  appMenu: AppMenu;
}

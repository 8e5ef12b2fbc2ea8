import os from "node:os";
import { formatHomePath } from "../../shared/helpers/formatHomePath.ts";
import { orvelSemVerCheck } from "../../shared/helpers/orvelSemVerCheck.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { addIpcAsyncListener } from "../platform/messages/addIpcAsyncListener.ts";
import { orvelLogger } from "../../node/orvelLogger.ts";
import { AppEvent } from "./AppEvent.ts";
import { AppMenu } from "./AppMenu.ts";
import { AppStateService } from "../platform/app/AppStateService.ts";
import { ErrorHandlerService } from "../platform/app/ErrorHandlerService.ts";
import { UserData } from "../platform/app/UserData.ts";
import { UserEvent } from "../platform/app/UserEvent.ts";
import { Cache } from "../platform/http/Cache.ts";
import { HttpGateway } from "../platform/http/HttpGateway.ts";
import { AddonDevelopment } from "../platform/addons/AddonDevelopment.ts";
import { AddonInstallerService } from "../platform/addons/AddonInstallerService.ts";
import { AddonLoaderService } from "../platform/addons/AddonLoaderService.ts";
import { AddonWatchService } from "../platform/addons/AddonWatchService.ts";
import { WindowAddonsService } from "../platform/addons/WindowAddonsService.ts";
import { AddSiteService } from "../sites/newSites/AddSiteService.ts";
import { UnfinishedSites } from "../sites/newSites/UnfinishedSites.ts";
import { AdminerService } from "../features/adminer/AdminerService.ts";
import { AnalyticsV2Service } from "../platform/analytics/AnalyticsV2Service.ts";
import { DropboxService } from "../accounts/cloudStorage/DropboxService.ts";
import { GoogleDriveService } from "../accounts/cloudStorage/GoogleDriveService.ts";
import { BackupService } from "../features/backups/BackupService.ts";
import { RcloneClient } from "../features/backups/programs/RcloneClient.ts";
import { ResticClient } from "../features/backups/programs/ResticClient.ts";
import { BlueprintsService } from "../features/blueprints/BlueprintsService.ts";
import { BrowserManagerService } from "../platform/browser/BrowserManagerService.ts";
import { CAPIService } from "../accounts/veltrane/CAPIService.ts";
import { SSHKeyService } from "../accounts/veltrane/SSHKeyService.ts";
import { VelOAuthService } from "../accounts/veltrane/VelOAuthService.ts";
import { OrvelHubApiService } from "../accounts/hub/OrvelHubApiService.ts";
import { OrvelHubClient } from "../accounts/hub/OrvelHubClient.ts";
import { OrvelHubOAuthService } from "../accounts/hub/OrvelHubOAuthService.ts";
import { TarnwellAPI } from "../accounts/tarnwell/TarnwellAPI.ts";
import { WorkspaceCacheService } from "../accounts/profiles/WorkspaceCacheService.ts";
import { X509CertService } from "../sites/certificates/X509CertService.ts";
import { ChangeSiteDomainService } from "../sites/addresses/ChangeSiteDomainService.ts";
import { MultiSiteService } from "../sites/addresses/MultiSiteService.ts";
import { CliInstaller } from "../features/cli/CliInstaller.ts";
import { CliSocketService } from "../features/cli/CliSocketService.ts";
import { NodeProcessService } from "../features/cli/NodeProcessService.ts";
import { NodePtyService } from "../features/cli/NodePtyService.ts";
import { CloneSiteService } from "../features/cloneSite/CloneSiteService.ts";
import { ConfigTemplatesService } from "../sites/configTemplates/ConfigTemplatesService.ts";
import { DeepLinkService } from "../platform/deepLinks/DeepLinkService.ts";
import { DeleteSiteService } from "../sites/removal/DeleteSiteService.ts";
import { DownloaderService } from "../platform/downloads/DownloaderService.ts";
import { ConnectHistoryService } from "../features/connect/ConnectHistoryService.ts";
import { FirstPullService } from "../features/connect/FirstPullService.ts";
import { ConnectManifestTarnwellService } from "../features/connect/tarnwell/ConnectManifestTarnwellService.ts";
import { TarnwellPullService } from "../features/connect/tarnwell/TarnwellPullService.ts";
import { TarnwellPushService } from "../features/connect/tarnwell/TarnwellPushService.ts";
import { ConnectManifestVelService } from "../features/connect/veltrane/ConnectManifestVelService.ts";
import { PollingService } from "../features/connect/veltrane/PollingService.ts";
import { VELBaseService } from "../features/connect/veltrane/VELBaseService.ts";
import { VELPullService } from "../features/connect/veltrane/VELPullService.ts";
import { VELPushService } from "../features/connect/veltrane/VELPushService.ts";
import { VSCodeService } from "../features/editor/VSCodeService.ts";
import { ExportSiteService } from "../features/exportSite/ExportSiteService.ts";
import { FeatureFlagService } from "../platform/featureFlags/FeatureFlagService.ts";
import { GraphQLService } from "../platform/graphql/GraphQLService.ts";
import { ImportAnalyzerService } from "../sites/importers/analysis/ImportAnalyzerService.ts";
import { ImportSiteService } from "../sites/importers/ImportSiteService.ts";
import { JobsService } from "../platform/jobs/JobsService.ts";
import { LiveLinksMuPluginService } from "../features/liveLinks/LiveLinksMuPluginService.ts";
import { LiveLinksService } from "../features/liveLinks/LiveLinksService.ts";
import { OneClickAdminService } from "../features/oneClickAdmin/OneClickAdminService.ts";
import { RouterService } from "../sites/router/RouterService.ts";
import { VuzererorServicesUpdaterService } from "../features/serviceUpgrades/VuzererorServicesUpdaterService.ts";
import { createImportSQLFile } from "../sites/siteDatabase/importSQLFile.ts";
import { createRunSiteSQLCmd } from "../sites/siteDatabase/runSiteSQLCmd.ts";
import { SiteDatabaseService } from "../sites/siteDatabase/SiteDatabaseService.ts";
import { SiteProcessManagerService } from "../sites/siteProcesses/SiteProcessManagerService.ts";
import { HostsFileService } from "../sites/hostsFile/HostsFileService.ts";
import { SiteProgress } from "../sites/siteProcesses/SiteProgress.ts";
import { SiteQueue } from "../sites/registry/SiteQueue.ts";
import { SiteChanges } from "../sites/undo/SiteChanges.ts";
import { SiteProvisionerService } from "../sites/siteProvisioner/SiteProvisionerService.ts";
import { PortsService } from "../sites/registry/PortsService.ts";
import { SiteDataService } from "../sites/registry/SiteDataService.ts";
import { SitesOrganizationService } from "../sites/registry/SitesOrganizationService.ts";
import { SiteShellEntryService } from "../features/siteShell/SiteShellEntryService.ts";
import { SupportService } from "../features/support/SupportService.ts";
import { SupportFeedsService } from "../features/support/SupportFeedsService.ts";
import { RsyncService } from "../platform/ssh/RsyncService.ts";
import { SshService } from "../platform/ssh/SshService.ts";
import { Updater } from "../features/updater/Updater.ts";
import { VuzererorServicesService } from "../sites/servicePackages/VuzererorServicesService.ts";
import { WindowFilesService } from "../platform/windows/WindowFilesService.ts";
import { addDirenv } from "../sites/wordpress/addDirenv.ts";
import { setWpConfigEnvironmentType } from "../sites/wordpress/setWpConfigEnvironmentType.ts";
import { WordpressAPIService } from "../sites/wordpress/WordpressAPIService.ts";
import { WpCliService } from "../sites/wordpress/WpCliService.ts";
import type { Entries } from "../platform/serviceContainer/ServiceContainer.ts";
import type { Services } from "./Services.ts";

/** The services that only start-up can provide. */
export type StartValues = Pick<Services, "desktopShell" | "env">;

/** Add-ons use these names, so they can't change. */
export function createEntries({ desktopShell, env }: StartValues): Entries<Services> {
  return {
    addDirenv: { value: addDirenv },
    addIpcAsyncListener: { value: addIpcAsyncListener },
    desktopShell: { value: desktopShell },
    env: { value: env },
    formatHomePath: { value: formatHomePath },
    orvelLogger: { value: orvelLogger },
    orvelSemVerCheck: { value: orvelSemVerCheck },
    os: { value: os },
    sendIPCEvent: { value: sendIPCEvent },
    setWpConfigEnvironmentType: { value: setWpConfigEnvironmentType },
    tempDir: { value: os.tmpdir() },
    userData: { value: UserData },

    addonDevelopment: { singleton: AddonDevelopment },
    addonInstaller: { singleton: AddonInstallerService },
    addonLoader: { singleton: AddonLoaderService },
    addonWatch: { singleton: AddonWatchService },
    addSite: { singleton: AddSiteService },
    adminer: { singleton: AdminerService },
    analyticsV2: { singleton: AnalyticsV2Service },
    appEvent: { transient: AppEvent },
    appMenu: { singleton: AppMenu },
    appState: { singleton: AppStateService },
    backupService: { singleton: BackupService },
    blueprints: { singleton: BlueprintsService },
    browserManager: { singleton: BrowserManagerService },
    cache: { transient: Cache },
    capi: { singleton: CAPIService },
    capiPolling: { singleton: PollingService },
    changeSiteDomain: { singleton: ChangeSiteDomainService },
    cliInstaller: { singleton: CliInstaller },
    cliSocket: { singleton: CliSocketService },
    cloneSite: { singleton: CloneSiteService },
    configTemplates: { singleton: ConfigTemplatesService },
    connectHistory: { singleton: ConnectHistoryService },
    connectManifestTarnwell: { singleton: ConnectManifestTarnwellService },
    connectManifestVel: { singleton: ConnectManifestVelService },
    deepLink: { singleton: DeepLinkService },
    deleteSite: { singleton: DeleteSiteService },
    downloader: { singleton: DownloaderService },
    dropbox: { singleton: DropboxService },
    errorHandler: { singleton: ErrorHandlerService },
    exportSite: { singleton: ExportSiteService },
    featureFlags: { singleton: FeatureFlagService },
    firstPull: { singleton: FirstPullService },
    googleDrive: { singleton: GoogleDriveService },
    graphql: { singleton: GraphQLService },
    hostsFile: { value: HostsFileService },
    httpGateway: { singleton: HttpGateway },
    importAnalyzerService: { singleton: ImportAnalyzerService },
    importSite: { singleton: ImportSiteService },
    importSQLFile: { factory: createImportSQLFile },
    jobs: { singleton: JobsService },
    liveLinks: { singleton: LiveLinksService },
    liveLinksMuPlugin: { singleton: LiveLinksMuPluginService },
    multiSite: { singleton: MultiSiteService },
    oneClickAdmin: { singleton: OneClickAdminService },
    orvelHubAPI: { singleton: OrvelHubApiService },
    orvelHubClient: { singleton: OrvelHubClient },
    orvelHubOAuth: { singleton: OrvelHubOAuthService },
    ports: { singleton: PortsService },
    processService: { singleton: NodeProcessService },
    ptyService: { singleton: NodePtyService },
    rcloneClient: { singleton: RcloneClient },
    resticClient: { singleton: ResticClient },
    router: { singleton: RouterService },
    rsync: { singleton: RsyncService },
    runSiteSQLCmd: { factory: createRunSiteSQLCmd },
    siteChanges: { singleton: SiteChanges },
    siteData: { singleton: SiteDataService },
    siteDatabase: { singleton: SiteDatabaseService },
    siteProcessManager: { singleton: SiteProcessManagerService },
    siteProgress: { singleton: SiteProgress },
    siteProvisioner: { singleton: SiteProvisionerService },
    siteQueue: { singleton: SiteQueue },
    siteShellEntry: { singleton: SiteShellEntryService },
    sitesOrganization: { singleton: SitesOrganizationService },
    sshKey: { singleton: SSHKeyService },
    ssh: { singleton: SshService },
    support: { singleton: SupportService },
    supportFeeds: { singleton: SupportFeedsService },
    tarnwellAPI: { singleton: TarnwellAPI },
    tarnwellPull: { singleton: TarnwellPullService },
    tarnwellPush: { singleton: TarnwellPushService },
    unfinishedSites: { singleton: UnfinishedSites },
    updater: { singleton: Updater },
    userEvent: { transient: UserEvent },
    velConnectBase: { singleton: VELBaseService },
    velOAuth: { singleton: VelOAuthService },
    velPull: { singleton: VELPullService },
    velPush: { singleton: VELPushService },
    vsCode: { singleton: VSCodeService },
    vuzererorServices: { singleton: VuzererorServicesService },
    vuzererorServicesUpdater: { singleton: VuzererorServicesUpdaterService },
    windowAddons: { singleton: WindowAddonsService },
    windowFiles: { singleton: WindowFilesService },
    wordpressAPIService: { singleton: WordpressAPIService },
    workspaceCache: { singleton: WorkspaceCacheService },
    wpCli: { singleton: WpCliService },
    x509Cert: { singleton: X509CertService },
  };
}

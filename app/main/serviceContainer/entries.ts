import os from "node:os";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { addIpcAsyncListener } from "../_helpers/addIpcAsyncListener.ts";
import { orvelLogger } from "../_helpers/orvelLogger.ts";
import { AppEvent } from "../app/AppEvent.ts";
import { AppStateService } from "../app/AppStateService.ts";
import { ErrorHandlerService } from "../app/ErrorHandlerService.ts";
import { UserData } from "../app/UserData.ts";
import { UserEvent } from "../app/UserEvent.ts";
import { Cache } from "../http/Cache.ts";
import { HttpGateway } from "../http/HttpGateway.ts";
import { AddonInstallerService } from "../addons/AddonInstallerService.ts";
import { AddonLoaderService } from "../addons/AddonLoaderService.ts";
import { AddSiteService } from "../addSite/AddSiteService.ts";
import { UnfinishedSites } from "../addSite/UnfinishedSites.ts";
import { AdminerService } from "../adminer/AdminerService.ts";
import { AnalyticsV2Service } from "../analytics/AnalyticsV2Service.ts";
import { BrowserManagerService } from "../browser/BrowserManagerService.ts";
import { X509CertService } from "../certificates/X509CertService.ts";
import { ChangeSiteDomainService } from "../changeSiteDomain/ChangeSiteDomainService.ts";
import { MultiSiteService } from "../changeSiteDomain/MultiSiteService.ts";
import { CliInstaller } from "../cli/CliInstaller.ts";
import { CliSocketService } from "../cli/CliSocketService.ts";
import { NodeProcessService } from "../cli/NodeProcessService.ts";
import { NodePtyService } from "../cli/NodePtyService.ts";
import { CloneSiteService } from "../cloneSite/CloneSiteService.ts";
import { ConfigTemplatesService } from "../configTemplates/ConfigTemplatesService.ts";
import { DeepLinkService } from "../deepLinks/DeepLinkService.ts";
import { DeleteSiteService } from "../deleteSite/DeleteSiteService.ts";
import { DownloaderService } from "../downloads/DownloaderService.ts";
import { VSCodeService } from "../editor/VSCodeService.ts";
import { ExportSiteService } from "../exportSite/ExportSiteService.ts";
import { FeatureFlagService } from "../featureFlags/FeatureFlagService.ts";
import { GraphQLService } from "../graphql/GraphQLService.ts";
import { ImportSiteService } from "../importSite/ImportSiteService.ts";
import { JobsService } from "../jobs/JobsService.ts";
import { OneClickAdminService } from "../oneClickAdmin/OneClickAdminService.ts";
import { RouterService } from "../router/RouterService.ts";
import { VuzererorServicesUpdaterService } from "../serviceUpgrades/VuzererorServicesUpdaterService.ts";
import { createImportSQLFile } from "../siteDatabase/importSQLFile.ts";
import { createRunSiteSQLCmd } from "../siteDatabase/runSiteSQLCmd.ts";
import { SiteDatabaseService } from "../siteDatabase/SiteDatabaseService.ts";
import { SiteProcessManagerService } from "../siteProcesses/SiteProcessManagerService.ts";
import { SiteQueue } from "../siteProcesses/SiteQueue.ts";
import { SiteProvisionerService } from "../siteProvisioner/SiteProvisionerService.ts";
import { PortsService } from "../sites/PortsService.ts";
import { SiteDataService } from "../sites/SiteDataService.ts";
import { SitesOrganizationService } from "../sites/SitesOrganizationService.ts";
import { SiteShellEntryService } from "../siteShell/SiteShellEntryService.ts";
import { SshService } from "../ssh/SshService.ts";
import { VuzererorServicesService } from "../vuzererorServices/VuzererorServicesService.ts";
import { AppMenu } from "../windows/AppMenu.ts";
import { WindowFilesService } from "../windows/WindowFilesService.ts";
import { addDirenv } from "../wordpress/addDirenv.ts";
import { setWpConfigEnvironmentType } from "../wordpress/setWpConfigEnvironmentType.ts";
import { WordpressAPIService } from "../wordpress/WordpressAPIService.ts";
import { WpCliService } from "../wordpress/WpCliService.ts";
import type { Entries } from "./ServiceContainer.ts";
import type { Services } from "./Services.ts";

/** What start-up brings along. */
export type StartValues = Pick<Services, "desktopShell" | "env">;

/** Add-ons know these names. */
export function createEntries({ desktopShell, env }: StartValues): Entries<Services> {
  return {
    addDirenv: { value: addDirenv },
    addIpcAsyncListener: { value: addIpcAsyncListener },
    desktopShell: { value: desktopShell },
    env: { value: env },
    orvelLogger: { value: orvelLogger },
    os: { value: os },
    sendIPCEvent: { value: sendIPCEvent },
    setWpConfigEnvironmentType: { value: setWpConfigEnvironmentType },
    tempDir: { value: os.tmpdir() },
    userData: { value: UserData },

    addonInstaller: { singleton: AddonInstallerService },
    addonLoader: { singleton: AddonLoaderService },
    addSite: { singleton: AddSiteService },
    adminer: { singleton: AdminerService },
    analyticsV2: { singleton: AnalyticsV2Service },
    appEvent: { transient: AppEvent },
    appMenu: { singleton: AppMenu },
    appState: { singleton: AppStateService },
    browserManager: { singleton: BrowserManagerService },
    cache: { transient: Cache },
    changeSiteDomain: { singleton: ChangeSiteDomainService },
    cliInstaller: { singleton: CliInstaller },
    cliSocket: { singleton: CliSocketService },
    cloneSite: { singleton: CloneSiteService },
    configTemplates: { singleton: ConfigTemplatesService },
    deepLink: { singleton: DeepLinkService },
    deleteSite: { singleton: DeleteSiteService },
    downloader: { singleton: DownloaderService },
    errorHandler: { singleton: ErrorHandlerService },
    exportSite: { singleton: ExportSiteService },
    featureFlags: { singleton: FeatureFlagService },
    graphql: { singleton: GraphQLService },
    httpGateway: { singleton: HttpGateway },
    importSite: { singleton: ImportSiteService },
    importSQLFile: { factory: createImportSQLFile },
    jobs: { singleton: JobsService },
    multiSite: { singleton: MultiSiteService },
    oneClickAdmin: { singleton: OneClickAdminService },
    ports: { singleton: PortsService },
    processService: { singleton: NodeProcessService },
    ptyService: { singleton: NodePtyService },
    router: { singleton: RouterService },
    runSiteSQLCmd: { factory: createRunSiteSQLCmd },
    siteData: { singleton: SiteDataService },
    siteDatabase: { singleton: SiteDatabaseService },
    siteProcessManager: { singleton: SiteProcessManagerService },
    siteProvisioner: { singleton: SiteProvisionerService },
    siteQueue: { singleton: SiteQueue },
    siteShellEntry: { singleton: SiteShellEntryService },
    sitesOrganization: { singleton: SitesOrganizationService },
    ssh: { singleton: SshService },
    unfinishedSites: { singleton: UnfinishedSites },
    userEvent: { transient: UserEvent },
    vsCode: { singleton: VSCodeService },
    vuzererorServices: { singleton: VuzererorServicesService },
    vuzererorServicesUpdater: { singleton: VuzererorServicesUpdaterService },
    windowFiles: { singleton: WindowFilesService },
    wordpressAPIService: { singleton: WordpressAPIService },
    wpCli: { singleton: WpCliService },
    x509Cert: { singleton: X509CertService },
  };
}

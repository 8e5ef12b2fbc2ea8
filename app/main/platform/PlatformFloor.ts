import type { formatHomePath } from "../../shared/helpers/formatHomePath.ts";
import type { orvelSemVerCheck } from "../../shared/helpers/orvelSemVerCheck.ts";
import type { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { Logger } from "../../shared/logging.ts";
import type { DesktopShell } from "../../shell/shell.ts";
import type { AddonDevelopment } from "./addons/AddonDevelopment.ts";
import type { AddonInstallerService } from "./addons/AddonInstallerService.ts";
import type { AddonLoaderService } from "./addons/AddonLoaderService.ts";
import type { AddonWatchService } from "./addons/AddonWatchService.ts";
import type { WindowAddonsService } from "./addons/WindowAddonsService.ts";
import type { AnalyticsV2Service } from "./analytics/AnalyticsV2Service.ts";
import type { AppStateService } from "./app/AppStateService.ts";
import type { ErrorHandlerService } from "./app/ErrorHandlerService.ts";
import type { UserData } from "./app/UserData.ts";
import type { UserEvent } from "./app/UserEvent.ts";
import type { BrowserManagerService } from "./browser/BrowserManagerService.ts";
import type { DeepLinkService } from "./deepLinks/DeepLinkService.ts";
import type { DownloaderService } from "./downloads/DownloaderService.ts";
import type { Env } from "./env.ts";
import type { FeatureFlagService } from "./featureFlags/FeatureFlagService.ts";
import type { GraphQLService } from "./graphql/GraphQLService.ts";
import type { Cache } from "./http/Cache.ts";
import type { HttpGateway } from "./http/HttpGateway.ts";
import type { JobsService } from "./jobs/JobsService.ts";
import type { addIpcAsyncListener } from "./messages/addIpcAsyncListener.ts";
import type { RsyncService } from "./ssh/RsyncService.ts";
import type { SshService } from "./ssh/SshService.ts";
import type { WindowFilesService } from "./windows/WindowFilesService.ts";
import type os from "node:os";

/**
 * What the services of the platform reach by name. A service picks what it uses: `Pick<PlatformFloor, "userData">`. This file
 * only imports types, so using a service's type never loads its module.
 */
export interface PlatformFloor {
  addIpcAsyncListener: typeof addIpcAsyncListener;
  desktopShell: DesktopShell;
  env: Env;
  formatHomePath: typeof formatHomePath;
  orvelLogger: Logger;
  orvelSemVerCheck: typeof orvelSemVerCheck;
  os: typeof os;
  sendIPCEvent: typeof sendIPCEvent;
  tempDir: string;
  userData: typeof UserData;
  addonDevelopment: AddonDevelopment;
  addonInstaller: AddonInstallerService;
  addonLoader: AddonLoaderService;
  addonWatch: AddonWatchService;
  analyticsV2: AnalyticsV2Service;
  appState: AppStateService;
  browserManager: BrowserManagerService;
  cache: Cache;
  deepLink: DeepLinkService;
  downloader: DownloaderService;
  errorHandler: ErrorHandlerService;
  featureFlags: FeatureFlagService;
  graphql: GraphQLService;
  httpGateway: HttpGateway;
  jobs: JobsService;
  rsync: RsyncService;
  ssh: SshService;
  userEvent: UserEvent;
  windowAddons: WindowAddonsService;
  windowFiles: WindowFilesService;
}

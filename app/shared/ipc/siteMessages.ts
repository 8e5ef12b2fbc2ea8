import type { RouterMode } from "../constants/settings.ts";
import type { SiteServiceRole } from "../constants/siteRecords.ts";
import type { SiteStatus } from "../constants/siteStatuses.ts";
import type { AddSiteRequest } from "../types/AddSiteRequest.ts";
import type { AvailableServices } from "../types/AvailableService.ts";
import type { Blueprint } from "../types/Blueprint.ts";
import type { DatabaseDefinitions } from "../types/DatabaseDefinitions.ts";
import type { ImportAnalysis } from "../types/ImportAnalysis.ts";
import type { ImportManifest } from "../types/ImportManifest.ts";
import type { ImportData, ImportSiteSettings } from "../types/ImportSiteSettings.ts";
import type { ServiceDownload } from "../types/ServiceDownload.ts";
import type { SiteBanner } from "../types/SiteBanner.ts";
import type { SiteJSON, SiteService } from "../types/SiteJSON.ts";
import type { SiteMessage } from "../types/SiteMessage.ts";
import type { VuzererorServiceJSON } from "../types/VuzererorServiceJSON.ts";
import type { WordPressTranslation } from "../types/WordPressTranslation.ts";
import type { WpCliOptions } from "../types/WpCliOptions.ts";

/** Events about sites, for all windows and services. */
export interface SiteNews {
  updateSiteStatus: [siteId: string, status: SiteStatus];
  /** A text is shown as a label with an animated bar. Null removes the site's overlay. */
  updateSiteMessage: [siteId: string, message: SiteMessage | string | null];
  /** All sites by id. */
  refreshSites: [sites: Record<string, SiteJSON>];
  /** Group membership has changed, so windows have to read the groups again. */
  refetchGroups: [];
  siteAdded: [site: unknown];
  /** The request to add a site with this name has failed. The user has been told why. */
  siteNotAdded: [siteName: string];
  siteStarted: [site: unknown];
  siteStopped: [site: unknown];
  "siteStopped:before": [site: unknown];
  /** One of the site's services was replaced by another one or by another version. */
  siteServiceSwapped: [site: unknown];
  siteCertTrusted: [site: unknown, isTrusted: boolean];
  showSiteBanner: [banner: SiteBanner];
  clearSiteBanner: [banner: Pick<SiteBanner, "siteID" | "id">];
  /** The database of a pulled site is there. */
  "importSite:done": [];
  /** Removes the banners with the results of earlier pushes and pulls. */
  clearConnectBanners: [siteId: string];
  sitePulled: [site: unknown];
  /** The hosts file may have changed. */
  checkHostsEntry: [];
  /** Tells windows to read all statuses again. */
  refreshSiteStatuses: [];
  /** The site's page reads the versions of WordPress again. */
  refreshSiteVersions: [];
  "vuzererorServices:deregisteredService": [];
  "router:setMode": [mode: RouterMode];
  /** Tells windows to read the Blueprints again. */
  "blueprints:refreshUIState": [];
}

/** Commands from windows that don't wait for an answer. They follow the progress through `SiteNews`. */
export interface SiteCommands {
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
  /** Without a site, the selected one is moved. */
  changeSiteDomainToHost: [site?: Pick<SiteJSON, "id">];
  "SiteProvisionerService:swapServiceMain": [
    site: Pick<SiteJSON, "id">,
    role: SiteServiceRole | undefined,
    serviceName: string,
    serviceBinVersion: string,
  ];
  "adminer:open": [site: Partial<SiteJSON>];
  /** `customShellEntry` runs in the shell before the user can use it. */
  "siteShellEntry:launch": [site: Partial<SiteJSON>, customShellEntry?: string];
  "vsCode:launch": [site: Partial<SiteJSON>];
  importSite: [settings: ImportSiteSettings];
  exportSite: [request: { site: Pick<SiteJSON, "id" | "name">; outputPath: string; filter: string }];
  /** `filter` is a list of patterns, separated by commas. Files that match one are left out. */
  "blueprintsService:saveBlueprint": [request: { name: string; siteId: string; filter: string }];
  goToBlueprintPage: [];
  "routerService:restart": [updateHosts?: boolean];
  "routerService:stop": [];
  setRoutingMode: [mode: RouterMode];
  useLocalhostRouting: [];
}

/** Requests from windows about sites and their services. */
export interface SiteRequests {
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
  "siteDatabase:readDefinitions": (site: Partial<SiteJSON>) => DatabaseDefinitions;
  "multiSite:syncSubdomains": (site: Pick<SiteJSON, "id">) => void;
  /** Whether WordPress has its addresses at the host where the site answers. Only running sites can be asked. */
  "siteDomain:isAtHost": (site: Pick<SiteJSON, "id">) => boolean;
  /** The banner that tells why the router doesn't run; null if it does. */
  "routerService:getTrouble": () => SiteBanner | null;
  "routerService:doesSiteNeedHostsUpdate": (site: Partial<SiteJSON>) => boolean;
  /** Resolves when the hosts file was checked and, if the user allowed it, corrected. */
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
  /** Resolves when the swap has ended, even if it failed. */
  "SiteProvisionerService:swapService": (
    site: Pick<SiteJSON, "id">,
    role: SiteServiceRole,
    serviceName: string,
    serviceBinVersion: string,
  ) => void;
  /** `services` contains versions by service name. */
  "vuzererorServices:getRequiredDownloads": (services: Record<string, string>) => ServiceDownload[];
  "vuzererorServices:getMissingServices": (site: Partial<SiteJSON>) => SiteService[];
  /** Does not include the terminal that every system has. */
  "siteShellEntry:getTerminals": () => string[];
  "vsCode:isInstalled": () => boolean;
  /** Returns a key that opens the site's dashboard once for the user. */
  "oneClickAdmin:issueKey": (siteId: string) => string;
  getWordpressTranslations: () => WordPressTranslation[];
  "wpCli:run": (site: Partial<SiteJSON>, args: string[], options?: WpCliOptions) => string | null;
  "wpCli:coreUpdate": (site: Partial<SiteJSON>, version?: string) => void;
  "wpCli:isInstalled": (site: Partial<SiteJSON>) => boolean;
  "wpCli:isMultisite": (site: Partial<SiteJSON>) => boolean;
  "wpCli:getOption": (site: Partial<SiteJSON>, name: string) => string | null;
  "wpCli:getWpVersion": (site: Partial<SiteJSON>) => string | null;
  "wpCli:getWpLatestVersion": (site: Partial<SiteJSON>) => string | null;
  "wpCli:hasXdebugInfo": (site: Partial<SiteJSON>) => true | null;
  "blueprintsService:getBlueprints": () => Blueprint[];
  /** If the new name is taken or empty, the user has been told before this fails. */
  "blueprintsService:renameBlueprint": (names: { newName: string; oldName: string }) => void;
  "blueprintsService:deleteBlueprint": (name: string) => void;
  /** Finds out what kind of archive a file is. A file that can't be imported is an answer too, not a failure. */
  "import:analyze": (request: { archive: string }) => ImportAnalysis;
  /** Reads what an archive says about its site, before it is imported. */
  importGetManifest: (archivePath: string, importData: ImportData) => ImportManifest;
  /** Writes the page `orvel-phpinfo.php` into the site. */
  "phpInfo:write": (site: Partial<SiteJSON>) => void;
}

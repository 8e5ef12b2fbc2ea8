import type { RouterMode } from "../constants/settings.ts";
import type { SiteServiceRole } from "../constants/siteRecords.ts";
import type { SiteStatus } from "../constants/siteStatuses.ts";
import type { AddSiteRequest } from "../types/AddSiteRequest.ts";
import type { AvailableServices } from "../types/AvailableService.ts";
import type { ImportSiteSettings } from "../types/ImportSiteSettings.ts";
import type { ServiceDownload } from "../types/ServiceDownload.ts";
import type { SiteBanner } from "../types/SiteBanner.ts";
import type { SiteJSON, SiteService } from "../types/SiteJSON.ts";
import type { SiteMessage } from "../types/SiteMessage.ts";
import type { VuzererorServiceJSON } from "../types/VuzererorServiceJSON.ts";
import type { WordPressTranslation } from "../types/WordPressTranslation.ts";
import type { WpCliOptions } from "../types/WpCliOptions.ts";

/** What becomes of the sites, as every window and service follows it. */
export interface SiteNews {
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
  /** Windows read all statuses again. */
  refreshSiteStatuses: [];
  "vuzererorServices:deregisteredService": [];
  "router:setMode": [mode: RouterMode];
}

/** What windows ask for without waiting; they follow the work through the news. */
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
  "routerService:restart": [updateHosts?: boolean];
  "routerService:stop": [];
  setRoutingMode: [mode: RouterMode];
  useLocalhostRouting: [];
}

/** What windows ask of the sites' services. */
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
  /** Besides the one that every system has. */
  "siteShellEntry:getTerminals": () => string[];
  "vsCode:isInstalled": () => boolean;
  /** A key that lets the user into the site's dashboard once. */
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
}

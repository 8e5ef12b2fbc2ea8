import type { Site } from "../../../shared/models/Site.ts";
import type { ImportData } from "../../../shared/types/ImportSiteSettings.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { ImporterBackupBuddy } from "./ImporterBackupBuddy.ts";
import { ImporterConnectV2 } from "./ImporterConnectV2.ts";
import { ImporterGeneric } from "./ImporterGeneric.ts";
import { ImporterOrvelBlueprint, ImporterOrvelExport } from "./ImporterOrvelExport.ts";
import { ImporterVel } from "./ImporterVel.ts";

/** What importers may use. */
export type ImporterServices = Pick<
  SitesFloor,
  | "analyticsV2"
  | "appState"
  | "browserManager"
  | "changeSiteDomain"
  | "deleteSite"
  | "desktopShell"
  | "errorHandler"
  | "httpGateway"
  | "importSQLFile"
  | "multiSite"
  | "orvelLogger"
  | "router"
  | "runSiteSQLCmd"
  | "sendIPCEvent"
  | "siteChanges"
  | "siteData"
  | "siteDatabase"
  | "siteProcessManager"
  | "siteProgress"
  | "siteProvisioner"
  | "siteQueue"
  | "sitesOrganization"
  | "unfinishedSites"
  | "userData"
  | "vuzererorServices"
  | "wpCli"
>;

export interface ImporterSettings {
  /** A new site has no id yet. */
  site: Partial<SiteJSON>;
  /** Empty when there is no archive. */
  archivePath: string;
  importData: ImportData;
}

export interface Importer {
  /** Done when the site runs. When the import was cancelled, the site's `customOptions` have `cancelled` set. */
  run(): Promise<Site>;
}

/** For sites on Tarnwell. */
export interface PullImporter extends Importer {
  /** Imports into an existing site. Call this in a change of the site, which puts everything back after a failure. */
  runExisting(): Promise<void>;
}

type ImporterClass<Kind extends Importer = Importer> = new (
  services: ImporterServices,
  settings: ImporterSettings,
) => Kind;

export interface Importers {
  ImporterOrvelExport: ImporterClass;
  ImporterOrvelBlueprint: ImporterClass;
  ImporterOrvelSiteBackup: ImporterClass;
  ImporterBackupBuddy: ImporterClass;
  ImporterGeneric: ImporterClass;
  ImporterConnectV2: ImporterClass<PullImporter>;
  ImporterVel: ImporterClass;
}

/** By the type of the archive. */
export const importerNames: Record<string, keyof Importers> = {
  "orvel-export": "ImporterOrvelExport",
  "orvel-blueprint": "ImporterOrvelBlueprint",
  "orvel-backup": "ImporterOrvelSiteBackup",
  backupbuddy: "ImporterBackupBuddy",
  "wpferrow-export": "ImporterGeneric",
  "generic-archive": "ImporterGeneric",
};

/** Those of this floor. Features enter theirs with `importSite.addImporter`. */
export const importers: Partial<Importers> = {
  ImporterOrvelExport,
  ImporterOrvelBlueprint,
  ImporterBackupBuddy,
  ImporterGeneric,
  ImporterConnectV2,
  ImporterVel,
};

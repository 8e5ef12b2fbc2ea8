import { action, computed, makeObservable, observableRef } from "mobx";
import { MultiSite } from "../../shared/constants/siteRecords.ts";
import { proposeSiteNicename } from "../../shared/helpers/proposeSiteNicename.ts";
import { joinPaths } from "../../shared/helpers/joinPaths.ts";
import { VuzererorServiceSharedUtils } from "../../shared/helpers/VuzererorServiceSharedUtils.ts";
import { processContext } from "../../shared/processContext.ts";
import type { NewSiteInfo } from "../../shared/types/AddSiteRequest.ts";
import type { BackupMetadata } from "../../shared/types/BackupMetadata.ts";
import type { ImportSiteSettings } from "../../shared/types/ImportSiteSettings.ts";
import { pageContext } from "../_helpers/pageContext.ts";
import { SiteData } from "../_helpers/SiteData.ts";

/** Where the user has found the backup. */
export type BackupSource = "connect_tab" | "create_site_flow" | "site_backups_tab";

const noSettings: NewSiteInfo = { siteName: "", sitePath: "", siteDomain: "", multiSite: MultiSite.No };

/** The new site that the user is making from a backup. */
export class ImportBackupStore {
  backupMetadata: BackupMetadata | null = null;
  source: BackupSource | undefined;
  /** What the user has changed. Everything else follows the backup, also when they choose another one. */
  edits: Partial<NewSiteInfo> = {};

  constructor() {
    makeObservable(this, {
      backupMetadata: observableRef,
      source: observableRef,
      edits: observableRef,
      siteSettings: computed,
      fullImportSettings: computed,
      setBackupMetadata: action,
      updateSiteSettings: action,
      reset: action,
    });
  }

  get siteSettings(): NewSiteInfo {
    return { ...(this.backupMetadata ? describeSite(this.backupMetadata) : noSettings), ...this.edits };
  }

  /** What the main process makes the site from. Null while something is missing. */
  get fullImportSettings(): ImportSiteSettings | null {
    const { backupMetadata, siteSettings, source } = this;
    const { siteName, sitePath, siteDomain } = siteSettings;
    if (!backupMetadata || !siteName || !sitePath || !siteDomain) return null;
    const oldSite = { domain: backupMetadata.siteDomain };
    return {
      ...siteSettings,
      zip: "",
      importData: { type: "orvel-backup", oldSite, metadata: { ...backupMetadata, source } },
    };
  }

  readonly setBackupMetadata = (backup: BackupMetadata, source: BackupSource): void => {
    this.backupMetadata = backup;
    this.source = source;
  };

  readonly updateSiteSettings = (changes: Partial<NewSiteInfo>): void => {
    const { siteSettings } = this;
    // Screens also report what the user has left as it was. For the preferred services they report none.
    const hasPreferred = VuzererorServiceSharedUtils.isPreferredDefaultsMatch(siteSettings);
    const edits = Object.entries(changes).filter(
      ([name, value]) => value !== siteSettings[name as keyof NewSiteInfo] && !(value === undefined && hasPreferred),
    );
    this.edits = { ...this.edits, ...Object.fromEntries(edits) };
  };

  readonly reset = (): void => {
    this.backupMetadata = null;
    this.edits = {};
  };
}

/** What a site needs to become the one that was backed up. Files of others and of old versions may say little. */
function describeSite({
  siteName = "",
  siteDomain = "",
  services = {},
  multiSite,
  paths,
}: Partial<BackupMetadata>): NewSiteInfo {
  const { sitesPath, tld } = pageContext.newSiteDefaults;
  const niceName = proposeSiteNicename(siteName, tld, SiteData.getSites());
  const network = [MultiSite.Subdir, MultiSite.Subdomain].find((mode) => multiSite?.enabled && multiSite.mode === mode);
  return {
    ...VuzererorServiceSharedUtils.getNewSiteValuesFromService(services),
    siteName,
    siteDomain,
    sitePath: isOwnPath(paths?.site) ? paths!.site : joinPaths(sitesPath, niceName),
    multiSite: network ?? MultiSite.No,
  };
}

/** Folders of other computers and users can't be made here. */
function isOwnPath(path = ""): boolean {
  return [`${processContext.homePath}/`, `${processContext.homePath}\\`, "~/", "~\\"].some((home) =>
    path.startsWith(home),
  );
}

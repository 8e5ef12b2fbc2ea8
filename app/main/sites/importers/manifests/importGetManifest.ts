import { readSettings } from "../../../../shared/constants/settings.ts";
import { isHostName } from "../../../../shared/helpers/isHostName.ts";
import { proposeSiteNicename } from "../../../../shared/helpers/proposeSiteNicename.ts";
import { HooksMain } from "../../../../shared/hooks/HooksMain.ts";
import { Site } from "../../../../shared/models/Site.ts";
import type { ImportManifest } from "../../../../shared/types/ImportManifest.ts";
import type { ImportData } from "../../../../shared/types/ImportSiteSettings.ts";
import type { SiteJSON } from "../../../../shared/types/SiteJSON.ts";
import { orvelLogger } from "../../../../node/orvelLogger.ts";
import { UserData } from "../../../platform/app/UserData.ts";
import type { SitesFloor } from "../../SitesFloor.ts";
import { ZipReader } from "../../siteArchive/ZipReader.ts";
import { siteRecordNames, wpFerrowRecordName } from "../analysis/importAnalyzerChecks.ts";
import { importGetWpFerrowManifest, type WpFerrowRecord } from "./importGetWpFerrowManifest.ts";
import { proposeFolder } from "./proposeFolder.ts";
import { readBackupBuddyData } from "./readBackupBuddyData.ts";
import { sanitizeDomain, withoutScheme } from "../sanitizeDomain.ts";

const logger = orvelLogger.child({ thread: "main", worker: "importGetManifest" });
const maxRecordSize = 10 * 1024 * 1024;

type OldRecord = SiteJSON & { mysqlVersion?: string };

/** Reads what an archive says about its site, as settings for the new one. */
export async function importGetManifest(
  { siteData, vuzererorServices }: Pick<SitesFloor, "siteData" | "vuzererorServices">,
  archivePath: string,
  importData: ImportData,
): Promise<ImportManifest> {
  try {
    const manifest = await describeSite(vuzererorServices, { importData, zip: archivePath });
    return isHostName(manifest.siteDomain ?? "") ? manifest : { ...manifest, ...proposePlace(siteData, manifest) };
  } catch (error) {
    logger.error("Unable to get manifest", { error });
    throw error;
  }
}

async function describeSite(
  vuzererorServices: SitesFloor["vuzererorServices"],
  given: ImportManifest,
): Promise<ImportManifest> {
  const { importData, zip: archivePath } = given;
  switch (importData.type) {
    case "orvel-export":
    case "orvel-blueprint":
      return describeOwnSite(given, await readRecord<OldRecord>(archivePath, siteRecordNames));
    case "wpferrow-export": {
      const record = await readRecord<WpFerrowRecord>(archivePath, [wpFerrowRecordName]);
      return await importGetWpFerrowManifest(vuzererorServices, { ...record, zip: archivePath });
    }
    case "backupbuddy":
      return await describeBackupBuddySite(given);
    default:
      return { ...given, ...describeByName(archivePath) };
  }
}

/** For names in other alphabets, which are in no domain that works here. */
function proposePlace(siteData: SitesFloor["siteData"], { siteName = "" }: ImportManifest): Partial<ImportManifest> {
  const { tld } = readSettings(UserData, "new-site-defaults");
  const niceName = proposeSiteNicename(siteName, tld, siteData.getSites());
  return { siteDomain: niceName + tld, sitePath: proposeFolder(niceName, niceName) };
}

function describeOwnSite(given: ImportManifest, record: OldRecord): ImportManifest {
  if (!record.name) throw new Error("The archive doesn't say how its site is named.");
  const site = new Site(record);
  const siteDomain = sanitizeDomain(record.domain ?? "");
  const manifest: ImportManifest = {
    ...given,
    importData: { ...given.importData, oldSite: record },
    siteName: record.name,
    siteDomain,
    sitePath: proposeFolder(toFolderName(record.name), siteDomain),
    ...(record.services ? describeServices(site) : describeOldServices(record)),
    environment: record.environment ?? "tarnwell",
    ...(record.multiSite != null && { multiSite: record.multiSite }),
    customOptions: {},
  };
  return HooksMain.applyFilters("importSiteManifest", manifest, site) as ImportManifest;
}

async function describeBackupBuddySite({ importData, zip }: ImportManifest): Promise<ImportManifest> {
  const text = await readEntry(zip, [String(importData.metadata?.dat_path)]);
  const { blogname, siteurl, abspath } = readBackupBuddyData(text);
  const domain = withoutScheme(siteurl);
  const siteDomain = sanitizeDomain(domain);
  return {
    zip,
    importData: { ...importData, oldSite: { name: blogname, domain, path: abspath } },
    siteName: blogname,
    siteDomain,
    sitePath: proposeFolder(toFolderName(blogname), siteDomain),
  };
}

/** Backup tools add dates and keys to the name of the site. */
function describeByName(archivePath: string): Partial<ImportManifest> {
  const siteName = archivePath
    .replace(/^.*[\\/]/, "")
    .replace(/\.zip/, "")
    .replace(/\.tar\.gz/, "")
    .replace(/\.tgz/, "")
    .replace(/(backup|archive)[-_]+/gi, "")
    .replace(/[-_]+(backup|archive)/gi, "")
    .replace(/20\d{6}[-_]+/g, "")
    .replace(/[\da-f]{32}[-_]+/g, "")
    .replace(/[-_]+[\da-f]{32}/g, "")
    .slice(0, 50);
  const folderName = toFolderName(siteName);
  const { tld } = readSettings(UserData, "new-site-defaults");
  const siteDomain = sanitizeDomain(folderName + tld);
  return { siteName, siteDomain, sitePath: proposeFolder(folderName, siteDomain) };
}

const toFolderName = (name: string): string => name.replace(/[^a-z\d]/gi, "-").toLowerCase();

async function readRecord<Record extends object>(archivePath: string, names: string[]): Promise<Record> {
  const text = await readEntry(archivePath, names);
  let record: unknown;
  try {
    record = JSON.parse(text);
  } catch (error) {
    throw new Error("The archive's description of its site is damaged.", { cause: error });
  }
  if (typeof record !== "object" || record === null) throw new Error("The archive doesn't say which site it contains.");
  return record as Record;
}

/** The first of these names that the archive has. */
async function readEntry(archivePath: string, names: string[]): Promise<string> {
  await using archive = await ZipReader.open(archivePath);
  const item = names.map((name) => archive.find(name)).find(Boolean);
  if (!item) throw new Error("The archive doesn't say which site it contains.");
  return await archive.readText(item, maxRecordSize);
}

function describeServices(site: Site): Partial<ImportManifest> {
  const [php, database, webServer] = (["php", "db", "http"] as const).map((role) => site.getSiteServiceByRole(role));
  const phpVersion = php?.version ?? site.phpVersion;
  return {
    ...(phpVersion && { phpVersion }),
    ...(database && { database: `${database.name}-${database.version}` }),
    ...(webServer && { webServer: `${webServer.name}-${webServer.version}` }),
  };
}

function describeOldServices({ phpVersion, mysqlVersion }: OldRecord): Partial<ImportManifest> {
  return { ...(phpVersion && { phpVersion }), ...(mysqlVersion && { database: `mysql-${mysqlVersion}` }) };
}

import { MultiSite } from "../../../../shared/constants/siteRecords.ts";
import { formatSiteNicename } from "../../../../shared/helpers/formatSiteNicename.ts";
import type { ImportManifest } from "../../../../shared/types/ImportManifest.ts";
import type { SitesFloor } from "../../SitesFloor.ts";
import { proposeFolder } from "./proposeFolder.ts";
import { sanitizeDomain, withoutScheme } from "../sanitizeDomain.ts";

/** What the migration plugin writes about the site that it has exported. */
export interface WpFerrowRecord {
  name?: string;
  /** The old address, with its scheme. */
  domain?: string;
  path?: string;
  wpVersion?: string;
  services?: WpFerrowServices;
}

/** Versions are texts of the original server, with all kinds of endings. */
export type WpFerrowServices = Record<string, { name?: string; version?: string } | undefined>;

type VuzererorServices = Pick<SitesFloor["vuzererorServices"], "getClosestServiceString" | "getServices">;

/** By name and version, the newest version first. */
interface Catalogue {
  services: Record<string, Record<string, unknown>>;
  findClosest: (serviceName: string, version: string) => string | undefined;
}

export async function importGetWpFerrowManifest(
  vuzererorServices: VuzererorServices,
  record: WpFerrowRecord & { zip: string },
): Promise<ImportManifest> {
  const { name = "", domain, services = {}, zip } = record;
  const wpVersion = record.wpVersion || "latest";
  if (!domain) throw new Error("The archive doesn't say where its site was.");
  const available = await vuzererorServices.getServices();
  const catalogue: Catalogue = {
    services: available,
    findClosest: (serviceName, version) => vuzererorServices.getClosestServiceString(serviceName, version, available),
  };
  const siteDomain = sanitizeDomain(withoutScheme(domain));
  return {
    // Of the record's members, only those count that records of sites have too.
    importData: {
      oldSite: record as object,
      sql: ["database.sql"],
      fileDir: "files",
      type: "wpferrow-export",
      wpVersion,
    },
    zip,
    siteName: name,
    siteDomain,
    sitePath: proposeFolder(formatSiteNicename(name), siteDomain),
    multiSite: MultiSite.No,
    phpVersion: getPhpVersionFromWpFerrowServices(services, catalogue),
    database: getDatabaseFromWpFerrowServices(services, catalogue),
    webServer: getWebServerFromWpFerrowServices(services, catalogue),
  };
}

export function getPhpVersionFromWpFerrowServices({ php }: WpFerrowServices, { findClosest }: Catalogue): string {
  const version = findVersion(php?.version ?? "");
  if (!version) return "php";
  return findClosest("php", version)?.replace("php-", "") ?? version;
}

/** The version tells which of the two servers it was: plugins take each for the other one. */
export function getDatabaseFromWpFerrowServices(
  { mariadb, mysql }: WpFerrowServices,
  { findClosest }: Catalogue,
): string {
  const found = sanitizeDbVersionString((mariadb ?? mysql)?.version ?? "");
  if (!found) return mariadb ? "mariadb" : "mysql";
  const [serviceName, version] = found.split("-") as [string, string];
  return findClosest(serviceName, version) ?? found;
}

/** Always the newest version, since sites don't depend on it. */
export function getWebServerFromWpFerrowServices({ apache }: WpFerrowServices, { services }: Catalogue): string {
  const name = apache ? "apache" : "nginx";
  return [name, ...Object.keys(services[name] ?? {}).slice(0, 1)].join("-");
}

/** MariaDB may name a version of MySQL first, for old clients. */
export function sanitizeDbVersionString(version: string): string | undefined {
  const mariaDb = /(\d+\.\d+\.\d+)-MariaDB/.exec(version)?.[1];
  if (mariaDb) return `mariadb-${mariaDb}`;
  const mysql = findVersion(version);
  return mysql && `mysql-${mysql}`;
}

const findVersion = (text: string): string | undefined => /\d+\.\d+\.\d+/.exec(text)?.[0];

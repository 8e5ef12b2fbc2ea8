import { join } from "node:path";
import { getPreferredVersions } from "../../../shared/constants/preferredVersions.ts";
import { HostId, MultiSite } from "../../../shared/constants/siteRecords.ts";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import { getVuzererorServicePlatform } from "../../../shared/helpers/getVuzererorServicePlatform.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { Logger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import {
  detectDatabaseFromRunDir,
  detectMySQLVersionFromRunDir,
  detectPHPVersionFromRunDir,
  detectWebServerFromSitePath,
} from "./detectSiteServices.ts";
import { findNewestMailpit } from "./findNewestMailpit.ts";
import { isRecord } from "./isRecord.ts";
import { recoverServiceMetadata } from "./recoverServiceMetadata.ts";
import { upgradeServices } from "./upgradeServices.ts";

interface Collaborators {
  userData: SitesFloor["userData"];
  logger: Logger;
}

/** Kept elsewhere, part of an answer to a query, or a secret of old versions. */
const strayMembers = [
  "status",
  "siteLastStartedTimestamp",
  "__typename",
  "adminUsername",
  "adminPassword",
  "adminEmail",
];

/** One record with a number or a gap in their place would stop whoever goes through all sites. */
const requiredTexts = ["name", "path", "domain"] as const;

/**
 * Brings a record of any earlier version into today's form, in place. True when that should be stored at once; all else
 * is found again at the next read, whatever the file holds.
 */
export function repairSite(
  id: string,
  site: SiteJSON,
  { userData, logger }: Collaborators,
  newestMailpit = findNewestMailpit(),
): boolean {
  for (const name of strayMembers) delete (site as unknown as Record<string, unknown>)[name];
  // Of a record that someone has copied by hand, the key is the copy's own.
  site.id = id;
  for (const name of requiredTexts) site[name] = String(site[name] ?? "");
  if (/^[^.]+\.[^.]+$/.test(site.environmentVersion ?? "")) site.environmentVersion += ".0";
  site.workspace ||= null;
  if ((site.multiSite as string) === "no") site.multiSite = MultiSite.No;
  if (site.tarnwellConnect && site.hostConnections === undefined) {
    const { username } = userData.get<{ username?: string }>("profiles-user", {});
    const account = username === undefined ? {} : { accountId: username, userId: username };
    site.hostConnections = [{ hostId: HostId.TARNWELL, remoteSiteId: site.tarnwellConnect, ...account }];
  }

  if (site.services === undefined) site.services = upgradeServices(site);
  // Not before the services, which take over the ports of an old record.
  if (site.ports === undefined) site.ports = {};
  const hasNewMailpit = updateServices(site, newestMailpit);
  const { recovered, repairedFields } = recoverServices(id, site);
  if (recovered) logger.info("Recovered missing service metadata for site.", { siteId: id, repairedFields });
  return hasNewMailpit || recovered;
}

/** Keeps the services on the versions that ship with the application. True when Mailpit has another one now. */
function updateServices(site: SiteJSON, newestMailpit: string | undefined): boolean {
  if (!isRecord(site.services)) site.services = {};
  const { services } = site;
  for (const [name, service] of Object.entries(services)) if (!isRecord(service)) delete services[name];

  const preferred = getPreferredVersions();
  if (services.mailhog) {
    services.mailpit = { ...services.mailhog, name: "mailpit", version: preferred.mailpit.binVersion };
    delete services.mailhog;
  }
  const { mailpit, mysql, nginx } = services;
  if (nginx) nginx.version = preferred.nginx.binVersion;
  // The first version that is built for these processors.
  if (mysql?.version === "8.0.16" && getVuzererorServicePlatform() === "darwin-arm64") mysql.version = "8.0.35";
  if (!mailpit || !newestMailpit || mailpit.version === newestMailpit) return false;
  mailpit.version = newestMailpit;
  return true;
}

/** What a site lacks is taken from its own files, so that it goes on with the servers that wrote its data. */
function recoverServices(id: string, { path, services }: SiteJSON): ReturnType<typeof recoverServiceMetadata> {
  const runFolder = join(processContext.shellPaths!.userDataPath, "run", id);
  const missing: string[] = [];
  if (!services.mailpit) missing.push("mailpit");
  if (!services.php) missing.push("php");
  if (!services.mysql && !services.mariadb) {
    const preferred = "mysql" in VuzererorServiceSharedUtils.getPreferredServices() ? "mysql" : "mariadb";
    missing.push(detectDatabaseFromRunDir(runFolder) ?? preferred);
  }
  if (!services.nginx && !services.apache) {
    missing.push((path && detectWebServerFromSitePath(formatHomePath(path))) || "nginx");
  }
  const lacksVersion = (name: string) => missing.includes(name) || (services[name] && !services[name].version);
  const versionHints = {
    mysql: lacksVersion("mysql") ? detectMySQLVersionFromRunDir(runFolder) : undefined,
    php: lacksVersion("php") ? detectPHPVersionFromRunDir(runFolder) : undefined,
  };
  return recoverServiceMetadata(services, versionHints, missing);
}

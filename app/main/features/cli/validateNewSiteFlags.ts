import { type MultiSiteType, multiSiteTypeNames } from "../../../shared/cli/multiSiteTypes.ts";
import type { NewSiteFlags } from "../../../shared/cli/records.ts";
import { regexPatterns } from "../../../shared/constants/regexPatterns.ts";
import { SiteServiceRole } from "../../../shared/constants/siteRecords.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { CliValidationError } from "./errors/CliValidationError.ts";

type Collaborators = Pick<SitesFloor, "vuzererorServices" | "wordpressAPIService">;

/**
 * Refuses choices that aren't available, before anything is created. Empty flags count as not given, and only given ones
 * are looked up.
 */
export async function validateNewSiteFlags(flags: NewSiteFlags, services: Collaborators): Promise<void> {
  checkMultisite(flags.multisite);
  if (flags.wpEmail.trim() && !regexPatterns.email.test(flags.wpEmail)) {
    refuse("wpEmail", flags.wpEmail, `"${flags.wpEmail}" is not a valid email address.`);
  }
  if (flags.php) await checkPhp(flags.php, services);
  if (flags.webServer) await checkService("webServer", flags.webServer, services);
  if (flags.database) await checkService("database", flags.database, services);
  if (flags.language && flags.language !== "en_US") await checkLanguage(flags.language, services);
}

function refuse(field: keyof NewSiteFlags, provided: string, message: string, available: string[] = []): never {
  throw new CliValidationError(message, { field, provided, available });
}

function checkMultisite(multisite: string): void {
  if (multisite && !multiSiteTypeNames.includes(multisite as MultiSiteType)) {
    refuse("multisite", multisite, `"${multisite}" is not a valid multisite mode.`, multiSiteTypeNames);
  }
  if (multisite === "subdomain" && globalThis.localhostRouting) {
    refuse("multisite", multisite, "Subdomain multisite is not available while Orvel is using localhost routing.");
  }
}

async function checkPhp(version: string, { vuzererorServices }: Collaborators): Promise<void> {
  const { php = {} } = await vuzererorServices.getServices(SiteServiceRole.PHP);
  if (Object.hasOwn(php, version)) return;
  refuse("php", version, `PHP version "${version}" is not available.`, Object.keys(php));
}

async function checkService(
  field: "webServer" | "database",
  choice: string,
  { vuzererorServices }: Collaborators,
): Promise<void> {
  const [role, label] =
    field === "database"
      ? ([SiteServiceRole.DATABASE, "Database"] as const)
      : ([SiteServiceRole.HTTP, "Web server"] as const);
  const services = await vuzererorServices.getServices(role);
  const available = Object.entries(services).flatMap(([name, versions]) =>
    Object.keys(versions).map((version) => `${name}-${version}`),
  );
  const { serviceName, binVersion } = VuzererorServiceSharedUtils.getServiceSettingValueDetails(choice);
  if (!binVersion) refuse(field, choice, `${label} "${choice}" must be in the form <name>-<version>.`, available);
  if (!available.includes(`${serviceName}-${binVersion}`)) {
    refuse(field, choice, `${label} "${choice}" is not available.`, available);
  }
}

async function checkLanguage(language: string, { wordpressAPIService }: Collaborators): Promise<void> {
  const available = (await wordpressAPIService.getWordpressTranslations()).map(({ value }) => value);
  // If there is only English, the list could not be fetched. People can create sites offline.
  if (available.length > 1 && !available.includes(language)) {
    refuse("language", language, `Language "${language}" is not available.`, available);
  }
}

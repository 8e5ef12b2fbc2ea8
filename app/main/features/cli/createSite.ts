/*
 * Turns a name and loosely typed flags into a request for `addSite`, then stores the new site's
 * administrator for one-click login. The name, leftovers of earlier runs, the folder and the flags
 * are dealt with first, in that order, so that a refusal comes before anything is created. Errors
 * after `addSite` don't undo the site, and those about the administrator therefore say that it was
 * created.
 */
import { randomInt } from "node:crypto";
import { readdirSync, statSync } from "node:fs";
import { type MultiSiteType, multiSiteTypes } from "../../../shared/cli/multiSiteTypes.ts";
import { type CliNewSite, newSiteFlagNames, type NewSiteFlags } from "../../../shared/cli/records.ts";
import { readSettings } from "../../../shared/constants/settings.ts";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import { joinPaths } from "../../../shared/helpers/joinPaths.ts";
import { proposeSiteNicename } from "../../../shared/helpers/proposeSiteNicename.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { validateNewSiteFlags } from "./validateNewSiteFlags.ts";

const letters = "abcdefghijklmnopqrstuvwxyz";
const digits = "0123456789";

export type CreateSiteCollaborators = Pick<
  SitesFloor,
  | "addSite"
  | "router"
  | "siteData"
  | "unfinishedSites"
  | "userData"
  | "vuzererorServices"
  | "wordpressAPIService"
  | "wpCli"
>;

/** Creates a site as the window does, with the user's defaults for all that isn't given. */
export async function createSite(
  argument: string | undefined,
  givenFlags: Record<string, unknown>,
  services: CreateSiteCollaborators,
): Promise<CliNewSite> {
  const { addSite, router, siteData, unfinishedSites, userData, vuzererorServices, wordpressAPIService, wpCli } =
    services;
  const siteName = argument?.trim();
  if (!siteName) throw new Error("A site name is required.");
  // Letters and digits of any script count, so "Ж" passes and "?!" doesn't.
  if (!/[\p{L}\p{N}]/u.test(siteName)) throw new Error("The site name must contain at least one letter or number.");
  const defaults = readSettings(userData, "new-site-defaults");
  // One name serves for both folder and domain: "My Site!" gives `my-site` and, with the ending
  // ".test", `my-site.test`. The existing sites are passed so that a shortened name already in use
  // gets a number.
  const niceName = proposeSiteNicename(siteName, defaults.tld, siteData.getSites());

  const sitePath = joinPaths(defaults.sitesPath, niceName);
  // An earlier attempt, cut short by a crash, may have left the same folder.
  await unfinishedSites.recover();
  // The path may begin with `~`, which the file system doesn't know, so it is resolved for this
  // check only. The request and the message keep the short form.
  if (hasEntries(formatHomePath(sitePath))) {
    throw new Error(`The path "${sitePath}" already exists and is not empty.`);
  }
  const flags = readFlags(givenFlags);
  await validateNewSiteFlags(flags, { vuzererorServices, wordpressAPIService });

  const { php, database, webServer } = flags;
  // Kept in a variable because it is needed twice: for the credentials, and as the display name if
  // WordPress gives none.
  const adminUsername = orElse(flags.wpUsername, generateAdminUsername);
  // Flags that weren't given are empty text here. Spreading that adds no key, so `addSite` sees a
  // version only where one was chosen.
  const site = await addSite.addSite({
    newSiteInfo: {
      siteName,
      sitePath,
      siteDomain: niceName + defaults.tld,
      environment: php || database || webServer ? "custom" : "tarnwell",
      multiSite: multiSiteTypes[(flags.multisite || "no") as MultiSiteType],
      ...(php && { phpVersion: php }),
      ...(database && { database }),
      ...(webServer && { webServer }),
    },
    wpCredentials: {
      adminUsername,
      adminPassword: orElse(flags.wpPassword, generatePassword),
      adminEmail: orElse(flags.wpEmail, () => defaults.adminEmail),
    },
    goToSite: false,
    siteLanguage: flags.language || defaults.siteLanguage,
  });
  // The only user of a new site. By name, a network may not find them: it rewrites letters such as "ö" in its own language.
  const answer = await wpCli.run(site, ["user", "get", "1", "--format=json", "--fields=ID,display_name"]);
  siteData.updateSite(site.id, toOneClickAdmin(answer, siteName, adminUsername));
  const { id, name, domain, url } = site;
  return { id, name, domain, url: router.getDetour(site) ?? url, status: "running" };
}

/** Flags should be text. Others are turned into text, so that the check refuses them and lists the valid choices. */
function readFlags(given: Record<string, unknown>): NewSiteFlags {
  // Only known names are read, and anything else in `given` is ignored. A missing or null flag
  // becomes "", and the number 8.2 becomes "8.2".
  const flags = newSiteFlagNames.map((name) => {
    const value = given[name] ?? "";
    return [name, typeof value === "string" ? value : JSON.stringify(value)];
  });
  return Object.fromEntries(flags) as NewSiteFlags;
}

function hasEntries(path: string): boolean {
  // False for a missing path, a plain file and an empty folder. The folder test must come first,
  // since `readdirSync` throws for the other two.
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() === true && readdirSync(path).length > 0;
}

/**
 * Blank text counts as not given, but other text is returned untrimmed, as spaces may belong to a
 * password.
 */
function orElse(value: string, getDefault: () => string): string {
  return value.trim() ? value : getDefault();
}

function generateAdminUsername(): string {
  return `orvel-${pick(letters, 1)}-${pick(digits, 2)}`;
}

/**
 * Draws 32 times from 62 characters: 26 small letters, 26 capitals and 10 digits.
 */
function generatePassword(): string {
  return pick(letters + letters.toUpperCase() + digits, 32);
}

function pick(characters: string, count: number): string {
  // `randomInt` is cryptographically secure and excludes its upper bound, so the index stays
  // within the text.
  return Array.from({ length: count }, () => characters[randomInt(characters.length)]).join("");
}

/** With these fields in its record, people can open the site's dashboard without a password. */
function toOneClickAdmin(answer: string, siteName: string, adminUsername: string): Partial<SiteJSON> {
  const created = `Site "${siteName}" was created, but`;
  if (!answer) throw new Error(`${created} one-click admin could not be enabled.`);
  let user: { ID?: unknown; display_name?: string };
  try {
    // `Object` turns null into an empty object, so reading `ID` can't throw and the check below
    // refuses it.
    user = Object(JSON.parse(answer)) as typeof user;
  } catch (error) {
    throw new Error(`${created} its WordPress admin user could not be read.`, { cause: error });
  }
  // Accepts 7 as well as "7". A missing ID becomes NaN and fails, as do 0 and 1.5.
  const id = Number(user.ID);
  if (!Number.isSafeInteger(id) || id < 1) throw new Error(`${created} its WordPress admin user ID was invalid.`);
  return { oneClickAdminID: id, oneClickAdminDisplayName: user.display_name ?? adminUsername };
}

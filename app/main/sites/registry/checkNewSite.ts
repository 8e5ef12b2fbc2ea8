import { isAbsolute } from "node:path";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { AddSiteRequest, NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import { findForeignContent, findOuterSite } from "./siteFolders.ts";

/** Throws when there can't be a new site with this name, domain and folder beside the others. */
export function checkNewSite({ siteName, siteDomain, sitePath }: NewSiteInfo, sites: Site[]): void {
  const folder = formatHomePath(sitePath);
  for (const { name, domain, longPath } of sites) {
    if (isSameText(name, siteName)) throw new Error(`A site named "${siteName}" already exists.`);
    if (isSameText(domain, siteDomain)) {
      throw new Error(`The domain "${siteDomain}" is already used by another site.`);
    }
    if (longPath === folder) throw new Error(`The path "${sitePath}" is already used by another site.`);
  }
  checkSiteFolder(sitePath, sites);
}

/** Throws when a new site can't have this folder for itself. */
export function checkSiteFolder(sitePath: string, sites: Site[]): void {
  const folder = formatHomePath(sitePath);
  if (!isAbsolute(folder)) throw new Error(`"${sitePath}" can't be the folder of a site.`);
  const foreignContent = findForeignContent(folder, sites);
  if (foreignContent) {
    throw new Error(`A site needs a folder of its own. The path "${sitePath}" holds ${foreignContent}.`);
  }
  const outerSite = findOuterSite(folder, sites);
  if (outerSite) {
    throw new Error(`A site needs a folder of its own. The path "${sitePath}" lies in the site "${outerSite.name}".`);
  }
}

/** Throws when WordPress can't have an administrator of this name. Only plain letters and their accents count there. */
export function checkAdministrator({ adminUsername }: AddSiteRequest["wpCredentials"]): void {
  if (adminUsername.length <= 60 && /[\p{Script=Latin}\d_.@-]/u.test(adminUsername)) return;
  throw new Error(`WordPress can't have an administrator named "${adminUsername}".`);
}

function isSameText(one: string | undefined, other: string): boolean {
  return one?.toLocaleLowerCase() === other.toLocaleLowerCase();
}

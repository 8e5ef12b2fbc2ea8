import { formatHomePath } from "../../shared/helpers/formatHomePath.ts";
import { isHostName } from "../../shared/helpers/isHostName.ts";
import { joinPaths } from "../../shared/helpers/joinPaths.ts";
import { toComparableDomain } from "../../shared/helpers/toComparableDomain.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";

interface Problem {
  title: "Invalid Domain" | "Invalid Name" | "Invalid Path";
  text: string;
}

/** People edit the list of sites by hand, so records may be incomplete. */
type KnownSite = Partial<Pick<SiteJSON, "name" | "domain" | "path">>;

const expand = (path: string) => joinPaths(formatHomePath(path));

export const isDomainTaken = (domain: string, sites: readonly KnownSite[]): boolean =>
  sites.some((site) => site.domain && toComparableDomain(site.domain) === toComparableDomain(domain));

/** Returns why a new site can't have this domain, or undefined if it can. */
export function findDomainProblem(domain: string, sites: readonly KnownSite[]): Problem | undefined {
  const reason = isDomainTaken(domain, sites)
    ? "is already taken by another site"
    : !isHostName(domain) && "is not a valid local domain";
  return reason
    ? { title: "Invalid Domain", text: `${domain} ${reason}. Please choose a different domain.` }
    : undefined;
}

/** Returns why a new site can't have this name, or undefined if it can. */
export function findNameProblem(name: string, sites: readonly KnownSite[]): Problem | undefined {
  const isTaken = sites.some((site) => site.name?.toLocaleLowerCase() === name.toLocaleLowerCase());
  return isTaken
    ? { title: "Invalid Name", text: `${name} is already taken by another site. Please choose a different name.` }
    : undefined;
}

interface PathConditions {
  sites: readonly KnownSite[];
  /** The folder where new sites are created by default. */
  defaultSitesPath: string;
  /** Whether the folder contains the data of a site. */
  hasSiteData: boolean;
}

/** Returns why a new site can't use this folder, or undefined if it can. */
export function findPathProblem(path: string, conditions: PathConditions): Problem | undefined {
  const text = findPathText(path, conditions);
  return text ? { title: "Invalid Path", text } : undefined;
}

function findPathText(path: string, { sites, defaultSitesPath, hasSiteData }: PathConditions): string | undefined {
  const folder = expand(path);
  const { platform } = process;
  if (platform === "win32") {
    if (/^c:/i.test(folder) && !folder.startsWith("C:\\Users")) {
      return "Sorry! You must provide a path in C:\\Users or in another drive.";
    }
    if (/^[a-z]:$/i.test(folder)) {
      return "Sorry! You must provide a path in a drive. You can't use the root of a drive as the site path.";
    }
    if (folder.startsWith("\\\\")) return "Sorry! You can't use network drives for Orvel sites.";
  }
  const siteFolders = sites.flatMap((site) => (site.path ? [expand(site.path)] : []));
  if (siteFolders.includes(folder)) {
    return `${path} is already taken by another site. Please choose a different path.`;
  }
  if (platform === "darwin" && !/^\/(Users|Volumes)\/./.test(folder)) {
    return "Sorry! You must provide a path in /Users or /Volumes.";
  }
  if (hasSiteData) return `${path} has existing Orvel data. Please choose a different path.`;
  if (folder === expand(defaultSitesPath)) {
    return "Whoops! You can't make the site path the same as the default site path.";
  }
  return findSharedFolder(folder, path, siteFolders);
}

/** Deleting a site moves its whole folder to the trash. The main process checks this again, and follows links too. */
function findSharedFolder(folder: string, path: string, siteFolders: string[]): string | undefined {
  const advice = "A site needs a folder of its own. Please choose a different path.";
  if (!/^([a-z]:)?[\\/]/i.test(formatHomePath(path, false)))
    return `${path} is not a full path. Please choose a different path.`;
  if (holds(folder, expand("~/"))) return `${path} contains your home folder. ${advice}`;
  if (siteFolders.some((other) => holds(folder, other))) return `${path} contains another site. ${advice}`;
  if (siteFolders.some((other) => holds(other, folder))) return `${path} is inside another site. ${advice}`;
  return undefined;
}

function holds(folder: string, path: string): boolean {
  const toComparable = (text: string) => `${text.replaceAll("\\", "/")}/`.replace(/\/+$/, "/");
  return toComparable(path).startsWith(toComparable(folder));
}

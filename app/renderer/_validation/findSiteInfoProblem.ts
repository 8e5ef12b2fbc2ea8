import { regexPatterns } from "../../shared/constants/regexPatterns.ts";
import { formatHomePath } from "../../shared/helpers/formatHomePath.ts";
import { joinPaths } from "../../shared/helpers/joinPaths.ts";
import { toComparableDomain } from "../../shared/helpers/toComparableDomain.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";

interface Problem {
  title: "Invalid Domain" | "Invalid Path";
  text: string;
}

type KnownSite = Pick<SiteJSON, "domain" | "path">;

const expand = (path: string) => joinPaths(formatHomePath(path));

/** Returns why a new site can't have this domain, or undefined if it can. */
export function findDomainProblem(domain: string, sites: readonly KnownSite[]): Problem | undefined {
  const isTaken = sites.some((site) => toComparableDomain(site.domain) === toComparableDomain(domain));
  const reason = isTaken
    ? "is already taken by another site"
    : !regexPatterns.hostname.test(domain) && "is not a valid local domain";
  return reason
    ? { title: "Invalid Domain", text: `${domain} ${reason}. Please choose a different domain.` }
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
  if (sites.some((site) => expand(site.path) === folder)) {
    return `${path} is already taken by another site. Please choose a different path.`;
  }
  if (platform === "darwin" && !/^\/(Users|Volumes)\/./.test(folder)) {
    return "Sorry! You must provide a path in /Users or /Volumes.";
  }
  if (hasSiteData) return `${path} has existing Orvel data. Please choose a different path.`;
  if (folder === expand(defaultSitesPath)) {
    return "Whoops! You can't make the site path the same as the default site path.";
  }
  return undefined;
}

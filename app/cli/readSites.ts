/*
 * Gets sites from the running application, or from its registry on disk when it isn't running.
 * `getSites` and `getSite` send a command first and fall back on `OrvelNotRunningError`. The
 * fallback gives the same kinds of records, brief or full, so callers print both alike.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { toMultiSiteType } from "../shared/cli/multiSiteTypes.ts";
import { type CliSite, type CliSiteDetail, sitePathNames } from "../shared/cli/records.ts";
import type { SiteJSON } from "../shared/types/SiteJSON.ts";
import { OrvelNotRunningError } from "./errors.ts";
import { sendCommand } from "./ipcClient.ts";
import { getAppName, getUserDataPath } from "./places.ts";

export interface ReadOptions {
  json?: boolean;
  full?: boolean;
}

/**
 * Sites on disk may lack some paths or all of them, so readers must supply a default.
 */
type StoredSite = SiteJSON & { paths?: Partial<CliSiteDetail["paths"]> };

export async function getSites(options: ReadOptions): Promise<CliSite[]> {
  try {
    return (await sendCommand("list", [], toFlags(options))) as CliSite[];
  } catch (error) {
    // Any other error comes from a request that failed for another reason, and saved data would
    // hide it.
    if (!(error instanceof OrvelNotRunningError)) throw error;
    tellThatAppIsClosed("showing sites saved on disk", options);
    return readSaved(options);
  }
}

export async function getSite(site: string, options: ReadOptions): Promise<CliSite> {
  try {
    return (await sendCommand("info", [site], toFlags(options))) as CliSite;
  } catch (error) {
    if (!(error instanceof OrvelNotRunningError)) throw error;
    // An exact name or ID matches, and the first such entry in the file wins.
    const saved = readSaved(options).find(({ id, name }) => name === site || id === site);
    // This comes before the notice, which would otherwise promise saved info that doesn't exist.
    if (!saved) throw new Error(`No site found matching "${site}".`, { cause: error });
    tellThatAppIsClosed("showing info saved on disk", options);
    return saved;
  }
}

export function readSitesFromDisk(): CliSite[] {
  // While the application is closed, no site runs.
  return readRegistry().map(({ id, name, path, domain }) => ({ id, name, path, domain, status: "halted" }));
}

export function readSitesFromDiskFull(): CliSiteDetail[] {
  return readRegistry().map(({ id, name, path, domain, protocol, multiSite, services, paths }) => {
    const url = `${protocol ?? "http"}://${domain}/`;
    return {
      id,
      name,
      path,
      domain,
      url,
      adminUrl: `${url}wp-admin/`,
      status: "halted",
      multiSite: toMultiSiteType(multiSite),
      protocol: protocol ?? "http",
      services: Object.fromEntries(
        Object.entries(services ?? {}).map(([key, service]) => [
          key,
          { name: service.name ?? key, version: service.version ?? "unknown" },
        ]),
      ),
      paths: Object.fromEntries(
        sitePathNames.map((pathName) => [pathName, paths?.[pathName] ?? ""]),
      ) as CliSiteDetail["paths"],
    };
  });
}

function readSaved({ full }: ReadOptions): CliSite[] {
  return full ? readSitesFromDiskFull() : readSitesFromDisk();
}

function readRegistry(): StoredSite[] {
  const path = join(getUserDataPath(), "sites.json");
  // A missing file means no sites. A file that isn't valid JSON still throws, and the command
  // reports it.
  if (!existsSync(path)) return [];
  const entries = Object.values(JSON.parse(readFileSync(path, "utf8")) as Record<string, StoredSite | null>);
  // People edit this file by hand. The application repairs their mistakes when it starts.
  return entries.filter((entry): entry is StoredSite => typeof entry?.name === "string");
}

/**
 * Gives undefined instead of an object with a false flag, so a plain request carries no flags.
 */
function toFlags({ full }: ReadOptions): { full: true } | undefined {
  return full ? { full } : undefined;
}

/** With `--json`, scripts get only the sites. */
function tellThatAppIsClosed(what: string, { json }: ReadOptions): void {
  if (!json) process.stdout.write(`${getAppName()} is not running - ${what}.\n\n`);
}

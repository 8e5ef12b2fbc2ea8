import { Site } from "../../../shared/models/Site.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { UserData } from "../app/UserData.ts";

function readSites(): Record<string, SiteJSON> {
  return UserData.get<Record<string, SiteJSON>>("sites", {});
}

export function readSite(id: string): SiteJSON | null {
  const sites = readSites();
  return Object.hasOwn(sites, id) ? sites[id]! : null;
}

function refuse(): never {
  throw new Error("Only the main process can change the site registry.");
}

/** The site registry in a worker, which can only read it. */
export const workerSiteData = {
  getSites: () => Object.fromEntries(Object.entries(readSites()).map(([id, site]) => [id, new Site(site)])),
  getSite: (id: string) => Site.find(id),
  getSiteByProperty: (property: keyof Site, value: unknown) =>
    Object.values(workerSiteData.getSites()).find((site) => site[property] === value) ?? null,
  addSite: refuse,
  updateSite: refuse,
  deleteSite: refuse,
  reformatSites: refuse,
  removeHostConnections: refuse,
};

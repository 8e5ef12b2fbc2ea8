import type { HostConnection, SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import { UnfinishedWork } from "../../sites/registry/UnfinishedWork.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";

type Services = Pick<SitesFloor, "siteData" | "userData">;

/** Connects a site for a transfer. If that doesn't work, nobody should push there by mistake what the site still has. */
export async function connectDuring(
  services: Services,
  siteId: string,
  connection: HostConnection | undefined,
  transfer: () => Promise<boolean>,
): Promise<boolean> {
  if (!connection) return await transfer();
  const { siteData } = services;
  const { hostConnections = null } = findSite(siteData, siteId);
  return await noteConnections(services).during(siteId, { hostConnections }, async () => {
    let hasWorked = false;
    siteData.updateSite(siteId, { hostConnections: [connection] });
    try {
      hasWorked = await transfer();
      return hasWorked;
    } finally {
      if (!hasWorked) siteData.updateSite(siteId, { hostConnections });
    }
  });
}

/**
 * Does the same for transfers that the end of the application has cut short. Call this before anything else settles what it has
 * left.
 */
export async function putBackConnections(services: Services): Promise<void> {
  const notes = noteConnections(services);
  const changes = new UnfinishedWork<{ isDone: boolean }>(services, "unfinished-changes");
  for (const [siteId, earlier] of Object.entries(notes.list())) {
    // After a pull that was done, a site has its new content, and only the old one still had to go.
    if (!changes.get(siteId)?.isDone) services.siteData.updateSite(siteId, earlier);
    notes.forget(siteId);
  }
}

const noteConnections = (services: Services) =>
  new UnfinishedWork<Pick<SiteJSON, "hostConnections">>(services, "unfinished-connections");

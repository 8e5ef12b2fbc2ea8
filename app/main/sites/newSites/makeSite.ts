import { existsSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";
import { isFullDisk } from "../../../node/isFullDisk.ts";
import { createShortId } from "../../../node/createShortId.ts";
import { findSite } from "../registry/findSite.ts";
import { defaultGroupId } from "../registry/organization/siteGroups.ts";
import { holds } from "../registry/siteFolders.ts";
import { flushSite } from "../siteProcesses/flushSite.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { announceNewSite } from "./announceNewSite.ts";
import { listMissingPlaces } from "./listMissingPlaces.ts";

/** What a service needs to make sites. */
export type SiteMakingServices = Pick<
  SitesFloor,
  | "browserManager"
  | "deleteSite"
  | "desktopShell"
  | "orvelLogger"
  | "sendIPCEvent"
  | "siteData"
  | "siteProcessManager"
  | "siteProgress"
  | "siteQueue"
  | "sitesOrganization"
  | "unfinishedSites"
>;

export interface NewSite {
  /**
   * Checks that there can be such a site, and gives its record. It may not wait for anything, so that no other site takes
   * the domain or the folder before this one has them.
   */
  createRecord: (id: string) => Site;
  /**
   * Makes the site whole and lets it run. `newPlaces` are the files and folders that go again if this fails, unless it
   * notes others by `unfinishedSites`.
   */
  fill: (site: Site, newPlaces: string[]) => Promise<unknown>;
  /** All of its files are also elsewhere. After a failure not even its logs go to the trash. */
  isCopy?: boolean;
  /** Whether the main window opens the site's page at once. */
  isShown?: boolean;
  /** Tells everyone that the site is there, in place of the usual news. */
  announce?: (site: Site) => void;
  /** Called after a failure, when nothing of the site is left. */
  onRemoved?: () => Promise<void> | void;
}

/**
 * Makes a site that is whole and runs, or fails and leaves nothing of it. The next start of the application removes what
 * its end cuts short.
 */
export async function makeSite(services: SiteMakingServices, newSite: NewSite): Promise<Site> {
  const { orvelLogger, siteData, siteQueue, unfinishedSites } = services;
  const { createRecord, fill, announce = (site) => announceNewSite(services, site) } = newSite;
  // Sites of an earlier run still have their domains and folders. Later, this would take the new site for one of them.
  await unfinishedSites.recover();
  const id = createShortId();
  return await siteQueue.run(id, async () => {
    const site = createRecord(id);
    const newPlaces = listMissingPlaces(site);
    unfinishedSites.noteNewPlaces(site, newPlaces);
    let finished: Site;
    try {
      register(services, site, newSite);
      await fill(site, newPlaces);
      // Its ports have come meanwhile.
      finished = findSite(siteData, id);
      unfinishedSites.forget(site);
    } catch (error) {
      if (!globalThis.quitFlags.willQuitApp) await remove(services, site, newSite, isFullDisk(error));
      throw error;
    }
    siteQueue.runOutside(() => announce(finished));
    // Nobody waits for this. Without it, a power failure in the next half minute would leave the site with empty files.
    flushSite(site).catch((error: unknown) =>
      orvelLogger.warn("The disk may not have all of a new site yet.", { error }),
    );
    return finished;
  });
}

/** From here on everyone sees the site. */
function register(
  { sendIPCEvent, siteData, sitesOrganization }: SiteMakingServices,
  site: Site,
  { isShown = true }: NewSite,
): void {
  const { id } = site;
  siteData.addSite(id, site);
  sitesOrganization.moveSitesToGroup([id], defaultGroupId, true);
  // Not by `siteProgress.during`: a new site has no earlier status to go back to.
  sendIPCEvent("updateSiteStatus", id, "adding");
  if (!isShown) return;
  sendIPCEvent("selectSite", id, false, true);
  sendIPCEvent("goToRoute", `/main/site-info/${id}`);
}

/** Never fails. What could not be removed now is still noted, and goes at the next start. */
async function remove(
  services: SiteMakingServices,
  site: Site,
  { isCopy, onRemoved }: NewSite,
  mustMakeRoom: boolean,
): Promise<void> {
  const { deleteSite, orvelLogger, sendIPCEvent, siteProcessManager, siteProgress, unfinishedSites } = services;
  try {
    await siteProcessManager.stop(site, {});
    const newPlaces = await unfinishedSites.putBackOldFiles(site);
    const { logs } = site.paths;
    // Otherwise it goes to the trash, since people may have put something of their own there meanwhile.
    if (isCopy || mustMakeRoom) await deleteContent(newPlaces, !isCopy && existsSync(logs) ? logs : undefined);
    await deleteSite.removeSite(site, newPlaces);
    await onRemoved?.();
    unfinishedSites.forget(site);
  } catch (error) {
    orvelLogger.error("A new site that could not be finished could not be removed either.", { error });
    siteProgress.show(site.id, undefined);
    sendIPCEvent("updateSiteStatus", site.id, "halted");
  }
}

/** In the trash it would still fill the disk. Only the logs are left to go there, and what resists. */
async function deleteContent(newPlaces: string[], logs?: string): Promise<void> {
  for (const place of newPlaces) {
    if (logs && holds(logs, place)) continue;
    const holdsLogs = logs !== undefined && holds(place, logs);
    const names = holdsLogs ? (await readdir(place)).filter((name) => join(place, name) !== logs) : [""];
    for (const name of names) {
      await rm(join(place, name), { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
    }
  }
}

import type { Logger } from "../../shared/logging.ts";
import type { Site } from "../../shared/models/Site.ts";
import type { Services } from "../serviceContainer/Services.ts";
import { listMissingPlaces } from "../siteProvisioner/listMissingPlaces.ts";

type Collaborators = Pick<
  Services,
  "deleteSite" | "desktopShell" | "orvelLogger" | "siteData" | "siteQueue" | "userData"
>;

interface UnfinishedRecord {
  id: string;
  /** What the site adds to its folder. */
  places: string[];
}

const recordName = "unfinished-site";

/** Keeps in mind which site is being made, so that a later run can remove what the end of this one cuts short. */
export class UnfinishedSite {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "UnfinishedSite" });
  }

  /** When `make` is done the site is whole, or its failure has been dealt with. */
  async keepInMind<Result>(site: Site, make: () => Promise<Result>): Promise<Result> {
    const { userData } = this.#services;
    userData.set(recordName, { id: site.id, places: listMissingPlaces(site) });
    let isWhole = false;
    try {
      const result = await make();
      isWhole = true;
      return result;
    } finally {
      // What fails because the application ends is put right by its next start.
      if (isWhole || !globalThis.quitFlags.willQuitApp) userData.remove(recordName);
    }
  }

  /** Removes the site of an earlier run, and of its folder what had been added. Never fails. */
  async remove(): Promise<void> {
    const { deleteSite, desktopShell, siteData, siteQueue, userData } = this.#services;
    try {
      const unfinished = userData.get<UnfinishedRecord>(recordName);
      if (!unfinished) return;
      const site = siteData.getSite(unfinished.id);
      if (site) await siteQueue.run(site.id, () => deleteSite.removeSite(site, unfinished.places));
      userData.remove(recordName);
      if (!site) return;
      desktopShell.dialogs.showErrorBox(
        "Uh-oh! Unable to add site.",
        `The site "${site.name}" was not finished when Orvel ended, so it has been removed again. Any files that it had are in the trash.`,
      );
    } catch (error) {
      this.#logger.error("An unfinished site could not be removed.", { error });
    }
  }
}

import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { waitForStrayProcesses } from "../siteProcesses/strayProcesses/strayProcesses.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { listMissingPlaces } from "./listMissingPlaces.ts";

type Collaborators = Pick<
  SitesFloor,
  "deleteSite" | "desktopShell" | "orvelLogger" | "siteData" | "siteQueue" | "userData"
>;

/** What each site adds to its folder, by the sites' ids. */
type UnfinishedRecord = Record<string, string[]>;

const recordName = "unfinished-sites";

/** Notes which sites are being made, so that a later run can remove what the end of this one cuts short. */
export class UnfinishedSites {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  #removal: Promise<void> | undefined;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "UnfinishedSites" });
  }

  /**
   * `make` registers the site, and when it is done the site is whole, or its failure has been dealt with. It is told
   * what may go again then, and begins at once. To be called after `removeLeftovers`, which would take the site for one
   * of an earlier run.
   */
  async whileUnfinished<Result>(site: Site, make: (newPlaces: string[]) => Promise<Result>): Promise<Result> {
    const newPlaces = listMissingPlaces(site);
    this.#save({ ...this.#read(), [site.id]: newPlaces });
    let isWhole = false;
    try {
      const result = await make(newPlaces);
      isWhole = true;
      return result;
    } finally {
      // What fails because the application ends is put right by its next start.
      if (isWhole || !globalThis.quitFlags.willQuitApp) this.#forget(site.id);
    }
  }

  /** While a site is unfinished: replaces the list of what may go again. */
  noteNewPlaces({ id }: Pick<Site, "id">, newPlaces: string[]): void {
    this.#save({ ...this.#read(), [id]: newPlaces });
  }

  /** Removes the sites of an earlier run, and of their folders what had been added. Never fails. */
  removeLeftovers(): Promise<void> {
    return (this.#removal ??= this.#removeLeftovers());
  }

  async #removeLeftovers(): Promise<void> {
    const { deleteSite, desktopShell, siteData, siteQueue } = this.#services;
    // Their servers may still write to the folders that go.
    await waitForStrayProcesses();
    for (const [id, newPlaces] of Object.entries(this.#read())) {
      try {
        const site = siteData.getSite(id);
        if (site) await siteQueue.run(id, () => deleteSite.removeSite(site, newPlaces));
        this.#forget(id);
        if (!site) continue;
        desktopShell.dialogs.showErrorBox(
          "Uh-oh! Unable to add site.",
          `The site "${site.name}" was not finished when Orvel ended, so it has been removed again. Any files that it had are in the trash.`,
        );
      } catch (error) {
        this.#logger.error("An unfinished site could not be removed.", { error });
      }
    }
  }

  #read(): UnfinishedRecord {
    return this.#services.userData.get<UnfinishedRecord>(recordName, {});
  }

  #forget(id: string): void {
    const { [id]: _, ...others } = this.#read();
    this.#save(others);
  }

  #save(record: UnfinishedRecord): void {
    const { userData } = this.#services;
    if (Object.keys(record).length > 0) userData.set(recordName, record);
    else userData.remove(recordName);
  }
}

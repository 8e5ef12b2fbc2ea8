import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { UnfinishedWork } from "../registry/UnfinishedWork.ts";
import { waitForStrayProcesses } from "../siteProcesses/strayProcesses/strayProcesses.ts";
import type { SitesFloor } from "../SitesFloor.ts";

type Collaborators = Pick<
  SitesFloor,
  "deleteSite" | "desktopShell" | "orvelLogger" | "siteData" | "siteQueue" | "userData"
>;

/** Notes which sites are being made, so that a later run can remove what the end of this one cuts short. */
export class UnfinishedSites {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** What each site adds to its folder. PHP reads this record too, and keeps visitors out of the sites in it. */
  readonly #unfinished: UnfinishedWork<string[]>;
  #removal: Promise<void> | undefined;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "UnfinishedSites" });
    this.#unfinished = new UnfinishedWork(services, "unfinished-sites");
  }

  /** To be called before anything of the site is there, and whenever others become new. */
  noteNewPlaces({ id }: Pick<Site, "id">, newPlaces: string[]): void {
    this.#unfinished.note(id, newPlaces);
  }

  /** To be called when the site is whole, or gone. */
  forget({ id }: Pick<Site, "id">): void {
    this.#unfinished.forget(id);
  }

  /** Removes the sites of an earlier run, and of their folders what had been added. Never fails. */
  removeLeftovers(): Promise<void> {
    return (this.#removal ??= this.#removeLeftovers());
  }

  async #removeLeftovers(): Promise<void> {
    const { deleteSite, desktopShell, siteData, siteQueue } = this.#services;
    // Their servers may still write to the folders that go.
    await waitForStrayProcesses();
    for (const [id, newPlaces] of Object.entries(this.#unfinished.list())) {
      try {
        const site = siteData.getSite(id);
        if (site) await siteQueue.run(id, () => deleteSite.removeSite(site, newPlaces));
        this.#unfinished.forget(id);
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
}

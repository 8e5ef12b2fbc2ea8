import { existsSync } from "node:fs";
import { rename, rm } from "node:fs/promises";
import type { Site } from "../../../shared/models/Site.ts";
import type { SiteServices } from "../../../shared/types/SiteJSON.ts";
import { describeReason } from "../../../node/describeReason.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { UnfinishedWork } from "../registry/UnfinishedWork.ts";
import { requireSiteFolder } from "../siteProcesses/requireSiteFolder.ts";
import { waitForStrayProcesses } from "../siteProcesses/strayProcesses/strayProcesses.ts";
import { OldDatabases } from "../siteDatabase/OldDatabases.ts";

type Collaborators = Pick<SitesFloor, "desktopShell" | "errorHandler" | "siteData" | "siteQueue" | "userData">;

/** What an exchange of a site's services changes. */
interface Swap {
  oldServices: SiteServices;
  /** Whether a copy of the databases belongs to the exchange. */
  hasDatabases: boolean;
  /** Where the templates of the old service lie, and where they are kept. */
  oldTemplates?: { place: string; keptPlace: string };
  /** Templates for the new service that the site did not have. */
  newTemplates?: string;
}

/** Notes how to undo each exchange, so that the next start can do it when the application ends too early. */
export class UnfinishedSwaps {
  readonly #services: Collaborators;
  readonly #unfinished: UnfinishedWork<Swap>;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#unfinished = new UnfinishedWork(services, "unfinished-swaps");
  }

  /** To be called before anything changes, when nothing lies in the places where old things are kept. */
  note(siteId: string, swap: Swap): void {
    this.#unfinished.note(siteId, swap);
  }

  forget(siteId: string): void {
    this.#unfinished.forget(siteId);
  }

  /** Puts everything back while none of the site's servers runs. Nothing happens when nothing was changed. */
  async undo(site: Site, discard?: (path: string) => Promise<unknown>): Promise<void> {
    const swap = this.#unfinished.get(site.id);
    if (!swap) return;
    const { oldServices, hasDatabases, oldTemplates, newTemplates } = swap;
    if (hasDatabases) await new OldDatabases(site).putBack(discard);
    this.#services.siteData.updateSite(site.id, { services: oldServices });
    // The templates may be on a drive that is away. A later start puts them back, and nothing else: by then, people may have
    // worked on the site.
    requireSiteFolder(site);
    if (newTemplates) await rm(newTemplates, { recursive: true, force: true });
    if (oldTemplates && existsSync(oldTemplates.keptPlace)) {
      await rm(oldTemplates.place, { recursive: true, force: true });
      await rename(oldTemplates.keptPlace, oldTemplates.place);
    }
    this.forget(site.id);
  }

  /** Undoes the exchanges that the end of an earlier run has cut short. The sites can't start before that. Never fails. */
  async recover(): Promise<void> {
    const { siteQueue } = this.#services;
    await Promise.all(
      Object.keys(this.#unfinished.list()).map((id) => siteQueue.run(id, () => this.#undoLeftover(id))),
    );
  }

  async #undoLeftover(id: string): Promise<void> {
    const { desktopShell, errorHandler, siteData } = this.#services;
    try {
      // The new server may still write to the databases.
      await waitForStrayProcesses();
      const site = siteData.getSite(id);
      if (!site) return this.#unfinished.forgetIfGone(id);
      // If an earlier attempt has failed, people may have worked with the new server since then.
      await this.undo(site, (path) => desktopShell.desktop.trashItem(path));
      errorHandler.tell({
        title: "Uh-oh! Unable to swap services.",
        error: new Error(
          `Orvel ended while the site "${site.name}" got another service. The site is now as it was before.`,
        ),
      });
    } catch (error) {
      // The next start tries again.
      errorHandler.tell({
        title: "Uh-oh! Unable to swap services.",
        text: `Orvel ended while a site got another service, and could not put back what the site had before.\n\n${describeReason(error)}`,
        error,
        info: { siteId: id },
      });
    }
  }
}

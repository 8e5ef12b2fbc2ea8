import { existsSync } from "node:fs";
import { dirname } from "node:path";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { UnfinishedWork } from "../registry/UnfinishedWork.ts";
import { waitForStrayProcesses } from "../siteProcesses/strayProcesses/strayProcesses.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { type OldFiles, putBackOldFiles } from "../undo/oldFiles.ts";

type Collaborators = Pick<
  SitesFloor,
  "deleteSite" | "desktopShell" | "errorHandler" | "orvelLogger" | "siteData" | "siteQueue" | "userData"
>;

/** Notes which sites are being made, so that a later run can remove what the end of this one cuts short. */
export class UnfinishedSites {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /**
   * What each site adds to its folder, or replaces there. PHP reads this record too, and keeps visitors out of the sites
   * in it.
   */
  readonly #unfinished: UnfinishedWork<string[] | OldFiles>;
  #recovery: Promise<void> | undefined;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "UnfinishedSites" });
    this.#unfinished = new UnfinishedWork(services, "unfinished-sites");
  }

  /** To be called before anything of the site is there, and whenever others become new. */
  noteNewPlaces({ id }: Pick<Site, "id">, newPlaces: string[]): void {
    this.#unfinished.note(id, newPlaces);
  }

  /** In place of a list of new places, before any of these files moves away. */
  noteOldFiles({ id }: Pick<Site, "id">, oldFiles: OldFiles): void {
    this.#unfinished.note(id, oldFiles);
  }

  /** Of a site that is stopped. Returns the places that have to go with it. */
  async putBackOldFiles({ id, name }: Site): Promise<string[]> {
    const note = this.#unfinished.get(id) ?? [];
    if (Array.isArray(note)) return note;
    try {
      await putBackOldFiles(note);
    } catch (error) {
      this.#services.errorHandler.tell({
        title: "Uh-oh! Unable to put files back.",
        text: `What was in the folder of "${name}" before is in ${note.folder}. Orvel tries again when it starts next.\n\n${describeReason(error)}`,
        error,
      });
      throw error;
    }
    const newPlaces = [note.folder];
    try {
      // From here on all other places are people's own, also if the site can't be removed before the next start.
      this.#unfinished.note(id, newPlaces);
    } catch (error) {
      // A full disk has room again when the new places have gone.
      this.#logger.warn("It was not noted that old files are back.", { error });
    }
    return newPlaces;
  }

  /** To be called when the site is whole, or gone. */
  forget({ id }: Pick<Site, "id">): void {
    this.#unfinished.forget(id);
  }

  /** Removes the sites of an earlier run, and of their folders what had been added. Never fails. */
  recover(): Promise<void> {
    return (this.#recovery ??= this.#removeAll());
  }

  async #removeAll(): Promise<void> {
    const { deleteSite, desktopShell, siteData, siteQueue } = this.#services;
    // Their servers may still write to the folders that go.
    await waitForStrayProcesses();
    for (const id of Object.keys(this.#unfinished.list())) {
      try {
        const site = siteData.getSite(id);
        if (!site) {
          this.#unfinished.forgetIfGone(id);
          continue;
        }
        const outcome = describeFiles(site);
        await siteQueue.run(id, async () => deleteSite.removeSite(site, await this.putBackOldFiles(site)));
        this.#unfinished.forget(id);
        desktopShell.dialogs.showErrorBox(
          "Uh-oh! Unable to add site.",
          `The site "${site.name}" was not finished when Orvel ended, so it has been removed again.${outcome}`,
        );
      } catch (error) {
        this.#logger.error("An unfinished site could not be removed.", { error });
      }
    }
  }
}

/** To be asked before the site goes. */
function describeFiles({ longPath }: Site): string {
  if (existsSync(longPath)) return " Any files that it had are in the trash.";
  // It may not have come to that, for example during a download.
  if (existsSync(dirname(longPath))) return "";
  return ` Its folder is missing: ${longPath}. If that is on another drive, the files are still there.`;
}

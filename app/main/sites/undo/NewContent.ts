import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { createShortId } from "../../../node/createShortId.ts";
import { removeFolder } from "../../../node/files/removeFolder.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { UnfinishedWork } from "../registry/UnfinishedWork.ts";
import { requireSiteFolder } from "../siteProcesses/requireSiteFolder.ts";

/** Makes folders in which new content of sites lies until it is whole and takes its place. */
export class NewContent {
  readonly #logger: Logger;
  readonly #siteQueue: SitesFloor["siteQueue"];
  readonly #folders: UnfinishedWork<string>;

  constructor(services: Pick<SitesFloor, "orvelLogger" | "siteQueue" | "userData">) {
    this.#siteQueue = services.siteQueue;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "NewContent" });
    this.#folders = new UnfinishedWork(services, "unfinished-content");
  }

  async during<Result>(site: Site, task: (folder: string) => Promise<Result>): Promise<Result> {
    return await this.#siteQueue.run(site.id, async () => {
      requireSiteFolder(site);
      // Its drive may have come back only now. The new note takes the place of the old one.
      const left = this.#folders.get(site.id);
      if (left) await this.#remove(left);
      const folder = join(site.longPath, `.new-content-${createShortId()}`);
      return await this.#folders.during(site.id, folder, async () => {
        // Until it has its place, nobody else may look into it.
        await mkdir(folder, { mode: 0o700 });
        return await task(folder).finally(() => this.#remove(folder));
      });
    });
  }

  /** Deletes what the end of an earlier run has left. */
  async recover(): Promise<void> {
    await this.#folders.settle({ siteQueue: this.#siteQueue }, removeFolder);
  }

  async #remove(folder: string): Promise<void> {
    await removeFolder(folder).catch((error: unknown) =>
      this.#logger.warn("New content that nobody needs any more could not be deleted.", { error }),
    );
  }
}

import { copyFile, mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { findResource } from "../../../node/findResource.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { UnfinishedWork } from "../../sites/registry/UnfinishedWork.ts";

const helperName = "orvel-by-tarnwell-live-link-helper.php";
/** Sites may still have the helper from old versions. */
const helperNames = [helperName, "orvel-by-tarnwell-demo-urls.php"];

/** Puts a helper into sites with a Live Link. With it, WordPress answers under the public address. */
export class LiveLinksMuPluginService {
  readonly #services: Pick<SitesFloor, "siteQueue">;
  readonly #logger: Logger;
  /** The folders that have the helper now. */
  readonly #folders: UnfinishedWork<string>;

  constructor(services: Pick<SitesFloor, "orvelLogger" | "siteQueue" | "userData">) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "LiveLinksMuPluginService" });
    this.#folders = new UnfinishedWork(services, "unfinished-live-links");
  }

  getMuPluginsPath({ paths }: Site): string {
    return join(paths.webRoot, "wp-content", "mu-plugins");
  }

  async add(site: Site): Promise<void> {
    const folder = this.getMuPluginsPath(site);
    this.#folders.note(site.id, folder);
    await mkdir(folder, { recursive: true });
    await copyFile(findResource(helperName), join(folder, helperName));
  }

  /** Never fails. If a file can't be deleted, the next start tries again. */
  async remove(site: Site): Promise<void> {
    try {
      await removeHelpers(this.getMuPluginsPath(site));
      this.#folders.forget(site.id);
    } catch (error) {
      this.#logger.warn("The helper of a Live Link is still in its site.", { siteId: site.id, error });
    }
  }

  /** Removes the helpers that the end of an earlier run has left, before their sites can start and have new links. */
  async recover(): Promise<void> {
    await this.#folders.settle(this.#services, removeHelpers);
  }
}

async function removeHelpers(folder: string): Promise<void> {
  await Promise.all(helperNames.map((name) => rm(join(folder, name), { force: true })));
}

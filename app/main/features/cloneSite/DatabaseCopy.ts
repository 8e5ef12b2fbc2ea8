import { existsSync } from "node:fs";
import { copyFile, glob, mkdir, rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";
import { copyDirectory } from "../../../node/files/copyDirectory.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { moveHosts } from "../../sites/addresses/moveHosts.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findDataFolder } from "../../sites/siteDatabase/findDataFolder.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import { requireSiteFolder } from "../../sites/siteProcesses/requireSiteFolder.ts";

const logger = orvelLogger.child({ thread: "main", class: "DatabaseCopy" });

type Collaborators = Pick<
  SitesFloor,
  "importSQLFile" | "siteChanges" | "siteData" | "siteDatabase" | "siteProcessManager" | "siteQueue"
>;

/** Carries the databases of a site over to its copy. On the way they lie with the data of the copy's servers. */
export class DatabaseCopy {
  readonly #services: Collaborators;
  readonly #source: Site;
  readonly #copy: Site;
  readonly #folder: string;
  readonly #dump: string;
  readonly #files: string;
  readonly #triggers: string;
  #revision = 0;

  constructor(services: Collaborators, source: Site, copy: Site) {
    this.#services = services;
    this.#source = source;
    this.#copy = copy;
    this.#folder = join(copy.paths.runData, "clone");
    this.#dump = join(this.#folder, "databases.sql");
    this.#files = join(this.#folder, "data");
    this.#triggers = join(this.#folder, "triggers");
  }

  /** To be called before anything is copied. Fails when the source has nothing whole to copy. */
  async begin(): Promise<void> {
    const { siteChanges, siteQueue } = this.#services;
    await siteQueue.run(this.#source.id, async () => {
      siteChanges.requireWhole(this.#findSource());
      this.#revision = siteChanges.getRevision(this.#source);
    });
  }

  /** Takes them as they are now. Meanwhile the source goes on, or stays as still as it is. */
  async take(): Promise<void> {
    const { siteDatabase, siteProcessManager, siteQueue } = this.#services;
    await siteQueue.run(this.#source.id, async () => {
      const source = this.#findSource();
      await mkdir(this.#folder, { recursive: true });
      // The files of a running server change while they are copied, and then don't fit together.
      if (siteProcessManager.hasRunningProcess(source)) {
        await siteDatabase.dumpServer(source, this.#dump);
        await copyTriggers(findDataFolder(source), this.#triggers);
      } else {
        await copyDirectory(findDataFolder(source), this.#files);
      }
    });
  }

  /** Throws if the source has gone since then, or something else has taken the place of its content. */
  async requireSameSource(): Promise<void> {
    const { siteChanges, siteData, siteQueue } = this.#services;
    await siteQueue.run(this.#source.id, async () => {
      const { name } = findSite(siteData, this.#source.id);
      if (siteChanges.getRevision(this.#source) === this.#revision) return;
      throw new Error(`"${name}" got other content while it was copied. Please copy it again.`);
    });
  }

  /** Puts them into the copy, which runs, in the place of those that it has. */
  async give(): Promise<void> {
    if (existsSync(this.#dump)) await this.#giveDump();
    else await this.#exchangeFiles();
    await rm(this.#folder, { recursive: true });
  }

  /** While others had their turn, the site may have gone. */
  #findSource(): Site {
    const source = findSite(this.#services.siteData, this.#source.id);
    requireSiteFolder(source);
    return source;
  }

  async #giveDump(): Promise<void> {
    const { importSQLFile, siteDatabase } = this.#services;
    const through = moveHosts([this.#source.host], this.#copy.host);
    await importSQLFile(this.#copy, this.#dump, { asRoot: true, through }).catch((error: unknown) => {
      // Those that begin alike may now be the same for an index that takes only their beginning. WP-CLI leaves them as they are.
      logger.warn("The addresses of a copy did not move on the way.", { siteId: this.#copy.id, error });
      return importSQLFile(this.#copy, this.#dump, { asRoot: true });
    });
    await copyTriggers(this.#triggers, findDataFolder(this.#copy));
    // The server looks for them when it opens a table.
    await siteDatabase.runQuery(this.#copy, "FLUSH TABLES", false);
  }

  async #exchangeFiles(): Promise<void> {
    const { siteProcessManager } = this.#services;
    await siteProcessManager.stop(this.#copy, {});
    await rm(findDataFolder(this.#copy), { recursive: true });
    await rename(this.#files, findDataFolder(this.#copy));
    await siteProcessManager.startQuietly(this.#copy, false);
  }
}

/** Those of MariaDB, which keeps them beside their tables. */
async function copyTriggers(dataFolder: string, target: string): Promise<void> {
  for await (const path of glob("*/*.TR[GN]", { cwd: dataFolder })) {
    await mkdir(dirname(join(target, path)), { recursive: true });
    await copyFile(join(dataFolder, path), join(target, path));
  }
}

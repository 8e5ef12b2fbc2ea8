import { existsSync } from "node:fs";
import { readdir, rename, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { coerce, lt } from "semver";
import type { Site } from "../../../shared/models/Site.ts";
import { editWpConfig } from "../wordpress/editWpConfig.ts";
import { findWpConfig } from "../wordpress/findWpConfig.ts";
import { setWpConfigEnvironmentType } from "../wordpress/setWpConfigEnvironmentType.ts";
import { Importer } from "./Importer.ts";
import { useOwnDatabase } from "./importedWpConfig.ts";

/** For what this application has exported: the whole folder of a site. */
export class ImporterOrvelExport extends Importer {
  async run(): Promise<Site> {
    return await this.createSite(() =>
      this.runSteps({
        archive: () => this.extract(),
        files: () => this.moveFiles(),
        junk: () => this.removeJunk(),
        // Before anything runs WordPress: the configuration may name the database of another server.
        configuration: () => this.updateWPConfig(),
        servers: () => this.provision(),
        database: () => this.importSQL(),
        environment: () => setWpConfigEnvironmentType(this.site),
        address: () => this.getOldDomain(),
        domain: () => this.tryToMoveToDomain(),
      }),
    );
  }

  async moveFiles(): Promise<void> {
    await this.placeFiles();
    await this.#setOldTemplatesAside();
  }

  /** They take the place of all that is in the site's folder. */
  protected async placeFiles(): Promise<void> {
    const { longPath } = this.site;
    const origin = this.originPath!;
    const names = await readdir(origin);
    const allNames = new Set([...(await readdir(longPath)), ...names]);
    await this.clearPlaces([...allNames].map((name) => join(longPath, name)));
    for (const name of names) await this.place(join(origin, name), join(longPath, name));
  }

  /** Older versions had other templates, and named their services differently. */
  isVuzererorExport(): boolean {
    const version = coerce(this.importData.oldSite?.orvelVersion);
    return version !== null && !lt(version, "5.0.0");
  }

  async updateWPConfig(): Promise<void> {
    const path = findWpConfig(this.site);
    if (!path) {
      this.logger.warn("wp-config.php does not exist. Can't update DB info.");
      return;
    }
    await editWpConfig(path, useOwnDatabase);
    this.logger.info("Updated wp-config.php.");
  }

  /** Other dumps in the folder are older ones that people have kept. */
  protected override async listSQLFiles(): Promise<string[]> {
    const files = await super.listSQLFiles();
    const current = files.find((path) => basename(path) === `${this.importData.oldSite?.mysql?.database}.sql`);
    return current ? [current] : files;
  }

  /** The site gets fresh templates for each service that it has in another version now. */
  async #setOldTemplatesAside(): Promise<void> {
    const { confTemplates } = this.site.paths;
    if (!existsSync(confTemplates)) return;
    if (!this.isVuzererorExport()) {
      await replace(confTemplates, `${confTemplates}-classic`);
      return;
    }
    for (const [name, { version }] of Object.entries(this.importData.oldSite?.services ?? {})) {
      const templates = join(confTemplates, name);
      // Both become the name of a folder.
      if (!/^\w[\w-]*$/.test(name) || !/^\d[\w.+-]*$/.test(version) || !existsSync(templates)) continue;
      if (version !== this.site.services[name]?.version) await replace(templates, `${templates}-${version}`);
    }
  }
}

export class ImporterOrvelBlueprint extends ImporterOrvelExport {}

async function replace(path: string, place: string): Promise<void> {
  await rm(place, { recursive: true, force: true });
  await rename(path, place);
}

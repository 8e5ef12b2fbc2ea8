import { basename } from "node:path";
import { describeReason } from "../../../node/describeReason.ts";
import { truncateList } from "../../../shared/helpers/shortTexts.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { quoteName, quoteText } from "../siteDatabase/quoteSql.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { finishUnlessCancelled } from "./finishUnlessCancelled.ts";

type DumpImportServices = Pick<
  SitesFloor,
  "desktopShell" | "importSQLFile" | "runSiteSQLCmd" | "siteProcessManager" | "siteProgress"
>;

interface Options {
  site: Site;
  logger: Logger;
  /** Cancels the import. Has no effect on an existing site, which would be left without its content. */
  signal?: AbortSignal | undefined;
}

/** Replaces the database of a running site by the dumps of another one. */
export class DumpImport {
  readonly #services: DumpImportServices;
  readonly #options: Options;

  constructor(services: DumpImportServices, options: Options) {
    this.#services = services;
    this.#options = options;
  }

  /** People are told which files have failed. Fails itself if all have. */
  async run(files: string[]): Promise<void> {
    const { signal, site } = this.#options;
    if (files.length === 0) throw new Error("No SQL files to import");
    if (!site.mysql?.database) throw new Error(`No Database associated with site: ${site.id}`);
    const mode = await this.#query("SELECT @@SQL_MODE;");
    const restoreMode = () => this.#query(`SET GLOBAL SQL_MODE=${quoteText(mode)};`);
    try {
      // Some tables have a row with the number 0, which would get another one.
      await this.#query("SET GLOBAL SQL_MODE='NO_AUTO_VALUE_ON_ZERO';");
      await this.#emptyDatabase();
      await this.#importFiles(files);
    } catch (error) {
      // The server may be gone, and then nobody needs its mode.
      if (!signal?.aborted) await restoreMode().catch(() => {});
      throw error;
    }
    await restoreMode();
  }

  async #emptyDatabase(): Promise<void> {
    const name = quoteName(this.#options.site.mysql!.database);
    await this.#query(`SET names 'utf8'; DROP DATABASE IF EXISTS ${name}; CREATE DATABASE ${name};`);
  }

  async #importFiles(files: string[]): Promise<void> {
    const { logger, signal, site } = this.#options;
    const failed: string[] = [];
    let reason: string | undefined;
    let count = 0;
    for (const file of files.toSorted(sortSchemaSQLFiles)) {
      signal?.throwIfAborted();
      const name = basename(file);
      // This dump has the tables of the old server itself.
      if (/^sys[.-]/.test(name)) {
        logger.info(`Ignoring ${file}`);
        continue;
      }
      logger.info(`Importing ${file}`);
      const label = `Importing Database: ${name}`;
      this.#services.siteProgress.show(site.id, label);
      try {
        await this.#importFile(file);
        count++;
      } catch (error) {
        signal?.throwIfAborted();
        logger.error(`Unable to import ${file}`, { error });
        failed.push(`• ${file.replace(site.longPath, "")}`);
        reason ??= describeReason(error);
      }
    }
    if (count === 0) {
      logger.error("Orvel was unable to import any SQL files.", { failed });
      throw new Error(`Orvel was unable to import any SQL files. Failed imports: \n\n${failed.join("\n")}`, {
        cause: reason,
      });
    }
    if (failed.length > 0) void this.#tellFailedFiles(failed);
  }

  async #importFile(file: string): Promise<void> {
    const { importSQLFile, siteProcessManager } = this.#services;
    const { signal, site } = this.#options;
    await finishUnlessCancelled(importSQLFile(site, file), signal, () => siteProcessManager.stop(site, {}));
  }

  /** Nothing waits for the answer, since nobody else can work on the site meanwhile. */
  async #tellFailedFiles(failed: string[]): Promise<void> {
    const { clipboard, dialogs } = this.#services.desktopShell;
    const { response } = await dialogs.showMessageBox(globalThis.mainWindow ?? null, {
      type: "warning",
      title: "Heads-up! There was a hiccup while importing.",
      message: `The following SQL files failed to import:\n\n${truncateList(failed, "\n", 10)}\n\nPlease double-check that the site looks correct after importing.`,
      buttons: ["OK", "Copy to Clipboard"],
      defaultId: 0,
      cancelId: 0,
    });
    if (response === 1) clipboard.writeText(failed.join("\n"));
  }

  #query(query: string): Promise<string> {
    return this.#services.runSiteSQLCmd({ site: this.#options.site, query });
  }
}

/** For `Array.sort`: first what creates the databases, then what creates their tables, then the rest. */
export function sortSchemaSQLFiles(a: string, b: string): number {
  return rankFile(a) - rankFile(b);
}

function rankFile(path: string): number {
  if (path.endsWith("-schema-create.sql")) return 0;
  return path.endsWith("-schema.sql") ? 1 : 2;
}

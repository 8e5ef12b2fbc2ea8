import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { findFreeName } from "../../../shared/helpers/findFreeName.ts";
import { Site } from "../../../shared/models/Site.ts";
import type { DatabaseDefinitions } from "../../../shared/types/DatabaseDefinitions.ts";
import { execLaunched } from "../../platform/processes/execLaunched.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { requireSiteFolder } from "../siteProcesses/requireSiteFolder.ts";
import { SiteQueue } from "../registry/SiteQueue.ts";
import type { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { findWpConfig } from "../wordpress/findWpConfig.ts";
import { readDatabaseDefinitions } from "../wordpress/readDatabaseDefinitions.ts";
import { systemDatabases } from "./systemDatabases.ts";
import { chooseSettings } from "./chooseSettings.ts";
import { leaveOut, StuckDumpError, writeDump, writeFastDump } from "./writeDump.ts";

const logger = orvelLogger.child({ thread: "main", class: "SiteDatabaseService" });

/** Workers have no services. */
type Collaborators = Partial<Pick<SitesFloor, "addIpcAsyncListener" | "siteQueue" | "vuzererorServices">>;

/** What the packages of databases add to a service. */
interface DatabaseService extends VuzererorService {
  /** True as soon as the server takes connections, false when it does not in the time that the package gives it. */
  waitForDB(noPassword: boolean): Promise<boolean>;
}

const mariaDbSystemTables = [
  "global_priv",
  "db",
  "tables_priv",
  "columns_priv",
  "procs_priv",
  "proxies_priv",
  "roles_mapping",
  "proc",
  // A server that runs events, which none does by default, learns of these at its next start.
  "event",
];

/**
 * Old plugins leave views behind whose tables have gone. Nobody can read these, and no dump with one of them ends well. The
 * comment tells it, but only when the server has to look for the number of rows.
 */
const brokenViewRows = "TABLES WHERE TABLE_TYPE = 'VIEW' AND TABLE_ROWS IS NULL AND TABLE_COMMENT LIKE 'View ''%'";

interface DumpOptions {
  /** The program to dump with. Counts only together with `dbConfigPath`, the folder of its `my.cnf`. */
  mysqlDumpPath?: string;
  dbConfigPath?: string;
  /** Adds stored routines and events. Servers of hosting platforms often refuse these, so only dumps for sites here have them. */
  hasRoutines?: boolean;
  /** Puts many rows into each statement. A server with a usual disk reads them fifty times as fast. */
  joinsRows?: boolean;
  /** By default that of WordPress. */
  database?: string;
}

const getDatabaseName = ({ mysql }: Site) => mysql?.database ?? "local";

/** Works on the databases of sites with the sites' own client programs, which find server and password in `my.cnf`. */
export class SiteDatabaseService {
  readonly #services: Collaborators;
  readonly #siteQueue: SiteQueue;

  constructor(services: Collaborators = {}) {
    this.#services = services;
    this.#siteQueue = services.siteQueue ?? new SiteQueue();
  }

  listen(): void {
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener?.("siteDatabase:waitForDB", (site) => this.waitForDB(new Site(site)));
    addIpcAsyncListener?.("siteDatabase:runQuery", (site, query) => this.runQuery(new Site(site), query));
    addIpcAsyncListener?.("siteDatabase:getTablePrefix", (site) => this.getTablePrefix(new Site(site)));
    addIpcAsyncListener?.("siteDatabase:readDefinitions", (site) => this.readDefinitions(new Site(site)));
  }

  /** Gives the path of the file. An older file stays as it is until the new one is whole. */
  async dump(site: Site, destination?: string, options: DumpOptions = {}): Promise<string> {
    return await this.#siteQueue.run(site.id, async () => {
      const { program, configPath } = this.#findDumpProgram(site, options);
      const { database = getDatabaseName(site) } = options;
      // The name may come from an imported site. It becomes a file name and an argument.
      if (!/^[^-./\\][^/\\]*$/.test(database)) throw new Error(`A database named "${database}" can't be dumped.`);
      requireSiteFolder(site);
      const file = destination ?? join(site.paths.sql, `${database}.sql`);
      const write = (...extraOptions: string[]) =>
        writeDump({
          program,
          configPath,
          database,
          extraOptions: [
            ...(options.hasRoutines ? ["--routines", "--events"] : []),
            ...(options.joinsRows ? ["--extended-insert"] : []),
            ...extraOptions,
          ],
          sqlFolder: site.paths.sql,
          file,
        });
      try {
        await write();
      } catch (error) {
        const brokenViews = error instanceof StuckDumpError ? [] : await this.#listBrokenViews(site).catch(() => []);
        if (brokenViews.length === 0) throw error;
        await write(...leaveOut(brokenViews));
      }
      return file;
    });
  }

  /** Writes what people keep in the running server of a site beside WordPress, each database into a new file by its name. */
  async dumpOthers(site: Site, options: DumpOptions = {}): Promise<void> {
    await this.#siteQueue.run(site.id, async () => {
      const toPath = (name: string) => join(site.paths.sql, `${name}.sql`);
      for (const database of await this.#listOwnDatabases(site)) {
        if (database === getDatabaseName(site)) continue;
        const file = toPath(findFreeName(database, (name) => !existsSync(toPath(name))));
        await this.dump(site, file, { ...options, database });
      }
    });
  }

  /**
   * Writes all that the user has in the running server of a site into a new file, for another server to read. Only MariaDB's
   * triggers are not in it, which lie in files beside the tables.
   */
  async dumpServer(site: Site, file: string): Promise<void> {
    await this.#siteQueue.run(site.id, async () => {
      const [databases, brokenViews] = await Promise.all([this.#listOwnDatabases(site), this.#listBrokenViews(site)]);
      const systemTables = this.#getDatabaseService(site)?.serviceName === "mariadb" ? mariaDbSystemTables : [];
      await writeFastDump(this.#findDumpProgram(site), { databases, leftOut: brokenViews, systemTables }, file);
    });
  }

  async #listOwnDatabases(site: Site): Promise<string[]> {
    const databases = await this.#listNames(site, "SCHEMA_NAME", "SCHEMATA");
    return databases.filter((name) => !systemDatabases.includes(name));
  }

  /** False when the site has no database. */
  async waitForDB(site: Site, noPassword = false): Promise<boolean> {
    return (await this.#getDatabaseService(site)?.waitForDB(noPassword)) ?? false;
  }

  /** One line for each row, with tabs between the columns. */
  runQuery(site: Site, query: string, localDatabase = true): Promise<string> {
    const database = localDatabase ? ["--database=local"] : [];
    return this.exec(site, [...database, "--batch", "--skip-column-names", "-e", query]);
  }

  /** Gives what the client program has written. */
  async exec(site: Site, args: string[]): Promise<string> {
    if (!this.#services.vuzererorServices) {
      throw new Error("vuzererorServices is not available for database execution");
    }
    const service = this.#getDatabaseService(site);
    if (!service?.bin?.mysql) throw new Error("Could not find mysql executable for this site.");
    const { stdout } = await execLaunched(
      service.bin.mysql,
      [chooseSettings(service.configPath), ...args],
      service.env,
    );
    return stdout.trim();
  }

  /** All are null if `wp-config.php` can't be read. */
  async readDefinitions(site: Site): Promise<DatabaseDefinitions> {
    const path = findWpConfig(site);
    return readDatabaseDefinitions(path ? await readFile(path, "utf8").catch(() => "") : "");
  }

  /** Of the site's WordPress. Where its configuration does not tell, the tables of the database do. */
  getTablePrefix(site: Site, allPrefixes?: false, useDatabase?: boolean): Promise<string>;
  getTablePrefix(site: Site, allPrefixes: boolean, useDatabase?: boolean): Promise<string | string[]>;
  async getTablePrefix(site: Site, allPrefixes = false, useDatabase = false): Promise<string | string[]> {
    if (!useDatabase) {
      const wpConfig = await readFile(join(site.paths.webRoot, "wp-config.php"), "utf8").catch(() => "");
      const prefix = this.getTablePrefixFromWPConfig(wpConfig);
      if (prefix) return allPrefixes ? [prefix] : prefix;
    }
    return await this.getTablePrefixFromDatabase(site, allPrefixes);
  }

  /**
   * Empty when the text names none that WordPress could use: an imported site brings its configuration along, and the
   * prefix becomes part of queries. Lines with a comment before the name don't count.
   */
  getTablePrefixFromWPConfig(wpConfig: string): string {
    return /^[^#/\r\n]+table_prefix[ \t]*=[ \t]*(["'])([\w$]*)\1/m.exec(wpConfig)?.[2] ?? "";
  }

  /** Several sites may share a database server. */
  async getTablePrefixFromDatabase(site: Site, allPrefixes = false): Promise<string | string[]> {
    const query = `SELECT DISTINCT LEFT(TABLE_NAME, CHAR_LENGTH(TABLE_NAME) - CHAR_LENGTH('usermeta'))
      FROM information_schema.TABLES WHERE TABLE_NAME LIKE '%usermeta'`;
    const lines = (await this.runQuery(site, query, false)).split("\n").map((line) => line.trim());
    const prefixes = lines.filter((line) => /^[\w$]*$/.test(line));
    return allPrefixes ? prefixes : (prefixes[0] ?? "");
  }

  /** With the databases that they are in. */
  async #listBrokenViews(site: Site): Promise<string[]> {
    const brokenViews = await this.#listNames(site, "CONCAT(TABLE_SCHEMA, '.', TABLE_NAME)", brokenViewRows);
    if (brokenViews.length > 0) logger.warn("Broken views are left out of a dump.", { siteId: site.id, brokenViews });
    return brokenViews;
  }

  async #listNames(site: Site, name: string, table: string): Promise<string[]> {
    // The client would write some characters of names in its own way.
    const rows = await this.runQuery(site, `SELECT HEX(${name}) FROM information_schema.${table}`, false);
    return rows.split("\n").flatMap((row) => (row ? Buffer.from(row, "hex").toString() : []));
  }

  #getDatabaseService(site: Site): DatabaseService | null {
    const service = this.#services.vuzererorServices?.getSiteServiceByRole(site, "db");
    return (service as DatabaseService | null | undefined) ?? null;
  }

  #findDumpProgram(
    site: Site,
    { mysqlDumpPath, dbConfigPath }: DumpOptions = {},
  ): { program: string; configPath: string } {
    if (mysqlDumpPath && dbConfigPath) return { program: mysqlDumpPath, configPath: dbConfigPath };
    if (!this.#services.vuzererorServices) {
      throw new Error("vuzererorServices is not available and mysqlDumpPath/dbConfigPath were not provided");
    }
    const service = this.#getDatabaseService(site);
    if (!service?.bin?.mysqldump) {
      throw new Error(`No database service found or configured for site with ID "${site.id}"`);
    }
    return { program: service.bin.mysqldump, configPath: service.configPath };
  }
}

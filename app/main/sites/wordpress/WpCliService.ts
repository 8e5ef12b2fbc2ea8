import { rm, writeFile } from "node:fs/promises";
import { delimiter, join } from "node:path";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { execLaunched } from "../../platform/processes/execLaunched.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { findWpCliFiles } from "./wpCliFiles.ts";
import type { WpCliOptions } from "../../../shared/types/WpCliOptions.ts";

type Collaborators = Pick<
  SitesFloor,
  "addIpcAsyncListener" | "orvelLogger" | "siteProgress" | "siteQueue" | "vuzererorServices"
>;

/** All that it takes to start WP-CLI, on pipes or in a terminal. */
export interface WpCliSpawnDescriptor {
  command: string;
  args: string[];
  env: Record<string, string>;
  cwd: string;
}

interface WpCliContext {
  php: string;
  webRoot: string;
  env: Record<string, string>;
  skipFlags: string[];
}

export interface WpCliPlugin {
  name: string;
  title: string;
  version: string;
  status: string;
  file: string;
}

export type WpCliTheme = Omit<WpCliPlugin, "file">;

/** Runs WP-CLI on sites, with each site's own PHP and configuration. */
export class WpCliService {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "WpCliService" });
  }

  listen(): void {
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener("wpCli:run", (site, args, options) => this.run(new Site(site), args, options));
    addIpcAsyncListener("wpCli:coreUpdate", (site, version) => this.coreUpdate(new Site(site), version));
    addIpcAsyncListener("wpCli:isInstalled", (site) => this.isInstalled(new Site(site)));
    addIpcAsyncListener("wpCli:isMultisite", (site) => this.isMultisite(new Site(site)));
    addIpcAsyncListener("wpCli:getOption", (site, name) => this.getOption(new Site(site), name));
    addIpcAsyncListener("wpCli:getWpVersion", (site) => this.getWpVersion(new Site(site)));
    addIpcAsyncListener("wpCli:getWpLatestVersion", (site) => this.getWpLatestVersion(new Site(site)));
    addIpcAsyncListener("wpCli:hasXdebugInfo", (site) => this.hasXdebugInfo(new Site(site)));
    addIpcAsyncListener("phpInfo:write", (site) => writeFile(getInfoPage(new Site(site), "php"), "<?php phpinfo();"));
  }

  /** Gives what WP-CLI prints, without white space around it. */
  run(site: Site, args: string[], options?: WpCliOptions & { ignoreErrors?: false }): Promise<string>;
  run(site: Site, args: string[], options?: WpCliOptions | null): Promise<string | null>;
  async run(site: Site, args: string[], options?: WpCliOptions | null): Promise<string | null> {
    try {
      const context = this._resolveWpCliContext(site, options);
      const { stdout, stderr } = await execLaunched(context.php, this._buildWpCliArgs(context, args), {
        ...windowsEnvironment(),
        ...context.env,
      });
      // It reports success even when it has skipped something, such as links that are too long for their column.
      const warnings = stderr.split("\n").filter((line) => line.startsWith("Warning: "));
      if (warnings.length > 0) this.#logger.warn("WP-CLI has warned.", { siteId: site.id, warnings });
      // Before anything else, a newer PHP complains there of settings that a site has from an older one.
      return stdout.replace(/^(\n?\w+: .* in Unknown on line 0\n)+/, "").trim();
    } catch (error) {
      if (options?.ignoreErrors) return null;
      throw error;
    }
  }

  /** For output that is long or read by a person. Starts nothing. */
  buildSpawnDescriptor(site: Site, args: string[], options?: WpCliOptions | null): WpCliSpawnDescriptor {
    const context = this._resolveWpCliContext(site, options);
    const { LC_ALL, LC_CTYPE, LANG } = process.env;
    return {
      command: context.php,
      args: this._buildWpCliArgs(context, args),
      // Started from the desktop, the application may have no locale, and then anything but plain ASCII is mangled.
      env: { ...windowsEnvironment(), LC_CTYPE: LC_ALL ?? LC_CTYPE ?? LANG ?? "UTF-8", ...context.env },
      cwd: context.webRoot,
    };
  }

  getOption(site: Site, name: string): Promise<string | null> {
    return this.run(site, ["option", "get", name], { ignoreErrors: true });
  }

  async coreUpdate(site: Site, version = "latest"): Promise<void> {
    const { siteProgress, siteQueue } = this.#services;
    const args = ["core", "update", ...(version && version !== "latest" ? [`--version=${version}`] : [])];
    try {
      await siteQueue.run(site.id, () =>
        siteProgress.during(site.id, "updating_wp", undefined, () => this.run(site, args)),
      );
    } catch (error) {
      this.#logger.error("Unable to update WordPress", { error });
      throw error;
    }
  }

  async isInstalled(site: Site): Promise<boolean> {
    return (await this.run(site, ["core", "is-installed"], { ignoreErrors: true })) !== null;
  }

  async isMultisite(site: Site): Promise<boolean> {
    return (await this.run(site, ["core", "is-installed", "--network"], { ignoreErrors: true })) !== null;
  }

  getWpVersion(site: Site): Promise<string | null> {
    return this.run(site, ["core", "version"], { ignoreErrors: true });
  }

  /** Of several newer versions the last that WP-CLI lists. Null when there is none, which WP-CLI says in a sentence. */
  async getWpLatestVersion(site: Site): Promise<string | null> {
    const output = await this.run(site, ["core", "check-update", "--field=version"], { ignoreErrors: true });
    const version = output?.split("\n").at(-1)!.trim() ?? "";
    return /^\d+\.\d\S*$/.test(version) ? version : null;
  }

  getPlugins(site: Site): Promise<WpCliPlugin[] | null> {
    return this.#list(site, ["plugin", "list", "--format=json", "--fields=name,title,version,status,file"]);
  }

  getThemes(site: Site): Promise<WpCliTheme[] | null> {
    return this.#list(site, ["theme", "list", "--format=json", "--fields=name,title,version,status"]);
  }

  /** Writes the page on which Xdebug tells about itself, if the site's Xdebug can do that. */
  async hasXdebugInfo(site: Site): Promise<true | null> {
    try {
      const page = getInfoPage(site, "xdebug");
      await rm(page, { force: true });
      const output = await this.run(site, ["eval", "var_dump(function_exists('xdebug_info'));"]);
      if (output.endsWith("bool(false)")) {
        this.#logger.info("This version of Xdebug does not support xdebug_info()");
        return null;
      }
      await writeFile(page, "<?php xdebug_info();");
      return true;
    } catch {
      return null;
    }
  }

  async #list<Item>(site: Site, args: string[]): Promise<Item[] | null> {
    const output = await this.run(site, args, { ignoreErrors: true });
    try {
      return output ? (JSON.parse(output) as Item[]) : null;
    } catch {
      return null;
    }
  }

  /** Worked out anew for each run, since services and ports of a site change. */
  _resolveWpCliContext(site: Site, options?: WpCliOptions | null): WpCliContext {
    const { vuzererorServices } = this.#services;
    const php = vuzererorServices.getSiteServiceByRole(site, "php");
    const database = vuzererorServices.getSiteServiceByRole(site, "db");
    if (!php?.bin?.php) throw new Error(`No PHP service found for the site with ID "${site.id}".`);
    const { webRoot } = site.paths;
    return {
      php: getSafePath(php.bin.php),
      webRoot,
      env: {
        ...php.env,
        ...options?.env,
        // WP-CLI keeps what it has downloaded there.
        HOME: processContext.homePath!,
        PHPRC: php.configPath,
        PATH: mergePaths(process.env.PATH, database?.$PATH, php.$PATH, php.env.PATH),
        ...(database && { MYSQL_HOME: database.configPath }),
        WP_CLI_CONFIG_PATH: findWpCliFiles().config,
        WP_CONFIG_PATH: join(webRoot, "wp-config.php"),
      },
      skipFlags: [
        ...(options?.skipPlugins === false ? [] : ["--skip-plugins"]),
        ...(options?.skipThemes === false ? [] : ["--skip-themes"]),
      ],
    };
  }

  _buildWpCliArgs({ webRoot, skipFlags }: WpCliContext, args: string[]): string[] {
    const { phar, errorReporting } = findWpCliFiles();
    return [phar, `--path=${webRoot}`, `--require=${errorReporting}`, ...skipFlags, ...args];
  }
}

/** Anyone who can open the site can read these pages. */
function getInfoPage(site: Site, subject: "php" | "xdebug"): string {
  return join(site.paths.webRoot, `orvel-${subject}info.php`);
}

/** Each folder once, where it comes first. */
function mergePaths(...lists: (string | undefined)[]): string {
  const folders = lists.flatMap((list) => list?.split(delimiter) ?? []).filter(Boolean);
  return [...new Set(folders)].join(delimiter);
}

/** Without some of these variables no program reaches the network on Windows. */
function windowsEnvironment(): Record<string, string> {
  return process.platform === "win32" ? (process.env as Record<string, string>) : {};
}

import { basename, dirname, join } from "node:path";
import type { VuzererorServicePlatform } from "../../../shared/constants/servicePlatforms.ts";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { getVuzererorServicePlatformFromBins } from "../../../shared/helpers/getVuzererorServicePlatform.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { findSocketFolder } from "../../../node/files/findSocketFolder.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { ProcessOptions } from "../../platform/processes/Process.ts";
import type { ByPlatform, Programs, VuzererorServiceJSON } from "../../../shared/types/VuzererorServiceJSON.ts";
import type { VuzererorServicesService } from "./VuzererorServicesService.ts";

const jsonMembers = [
  "_site",
  "serviceName",
  "label",
  "binVersion",
  "configTemplatePath",
  "siteConfigTemplatePath",
  "bins",
  "bin",
  "$PATH",
  "$PATHs",
  "socket",
  "port",
  "ports",
  "env",
  "configVariables",
  "configPath",
  "runPath",
  "logsPath",
] as const satisfies (keyof VuzererorServiceJSON)[];

/** Such as that of a site with its service and socket: `74beef389052/mariadb/mysqld.sock`. */
const longestSocketName = 32;

/**
 * A vuzereror is a server program that sites run on, in a package that can be downloaded. This is one for one site: its
 * programs, folders and ports, and how it runs. Service packages extend this class and override what they need. It is
 * also built for no site at all, so the constructor, `label` and `bins` may use nothing of the site.
 */
export abstract class VuzererorService implements VuzererorServiceJSON {
  /** The key of the service in the records of sites. */
  abstract readonly serviceName: string;
  /** For people. One word, which in lower case is the service's name. */
  abstract readonly label: string;
  /** Three numbers, without the package's build number. */
  abstract readonly binVersion: string;

  readonly _site: Site;
  readonly _vuzererorServices: VuzererorServicesService;
  readonly _logger: Logger;

  constructor(site: Site, vuzererorServices: VuzererorServicesService) {
    this._site = site;
    this._vuzererorServices = vuzererorServices;
    this._logger = createLogger(this);
  }

  get bins(): ByPlatform<Programs> {
    throw new Error("Method not implemented");
  }

  /** The programs for this machine, if the package has any. */
  get bin(): Programs | undefined {
    const programs = chooseByPlatform(this.bins);
    return programs && Object.fromEntries(Object.entries(programs).map(([name, path]) => [name, getSafePath(path)]));
  }

  /** Folders that tools put on their search path. */
  get $PATHs(): ByPlatform<string> {
    return {};
  }

  get $PATH(): string | undefined {
    const folder = chooseByPlatform(this.$PATHs);
    return folder && getSafePath(folder);
  }

  /** The package's folder of configuration templates; null when the service has no configuration. */
  get configTemplatePath(): string | null {
    return null;
  }

  /** The site's own copy of the templates. */
  get siteConfigTemplatePath(): string {
    return join(this._site.paths.confTemplates, this.serviceName);
  }

  /** What the templates may use. */
  get configVariables(): Record<string, unknown> {
    return {};
  }

  get configPath(): string {
    return join(this._site.paths.conf, this.serviceName);
  }

  /** For what exists only while the service runs, such as sockets. */
  get runPath(): string {
    const { runData } = this._site.paths;
    // Not for each site, so that there is one link at most.
    const sitesFolder = findSocketFolder(dirname(runData), longestSocketName);
    return join(sitesFolder, basename(runData), this.serviceName);
  }

  get logsPath(): string {
    return join(this._site.paths.logs, this.serviceName);
  }

  /** The file on which the service listens, if it does. */
  get socket(): string | null {
    return null;
  }

  /** For the service's processes and for all tools that run its programs. */
  get env(): Record<string, string> {
    return {};
  }

  /** How many ports the service needs of each pool. */
  get requiredPorts(): Record<string, number> {
    return {};
  }

  get ports(): Record<string, number[]> | null {
    return this._site.services?.[this.serviceName]?.ports ?? null;
  }

  get port(): number | null {
    return Object.values(this.ports ?? {})[0]?.[0] ?? null;
  }

  /** Lines for the script that opens a site's shell. */
  get siteShellStartupPOSIX(): string {
    return "";
  }

  get siteShellStartupBat(): string {
    return "";
  }

  /** Called when the configuration is there, before the service first runs for the site. */
  async preprovision(): Promise<void> {}

  /** The programs to run, each of which has to stay in the foreground. */
  start(): ProcessOptions[] {
    throw new Error("Method not implemented");
  }

  /** Called when the services of a new site run. */
  async provision(): Promise<void> {}

  /** Called when a new site is complete. */
  async finalizeNewSite(): Promise<void> {}

  async stop(): Promise<void> {}

  toJSON(): VuzererorServiceJSON {
    return Object.fromEntries(jsonMembers.map((name) => [name, this[name]])) as unknown as VuzererorServiceJSON;
  }
}

function createLogger({ serviceName, binVersion }: VuzererorService): Logger {
  return orvelLogger.child({ thread: "main", service: serviceName, serviceBinVersion: binVersion });
}

function chooseByPlatform<Value>(values: ByPlatform<Value>): Value | undefined {
  return values[getVuzererorServicePlatformFromBins(values) as VuzererorServicePlatform];
}

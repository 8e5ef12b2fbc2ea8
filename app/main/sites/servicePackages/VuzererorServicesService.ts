import { existsSync } from "node:fs";
import { SiteServiceRole } from "../../../shared/constants/siteRecords.ts";
import {
  getVuzererorServicePlatform,
  getVuzererorServicePlatformFromBins,
} from "../../../shared/helpers/getVuzererorServicePlatform.ts";
import { orvelSemVerCheck } from "../../../shared/helpers/orvelSemVerCheck.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import type { SiteService } from "../../../shared/types/SiteJSON.ts";
import { compareVersionWithBuild, isCloseVersionMatch } from "../../../node/compareVersions.ts";
import { getRequiredVersion } from "../../platform/addons/getRequiredVersion.ts";
import { DownloaderQueue } from "../../platform/downloads/DownloaderQueue.ts";
import { HttpGateway } from "../../platform/http/HttpGateway.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { type CatalogueService, fetchCatalogue } from "./catalogue.ts";
import { getInstalledPlatform } from "./getInstalledPlatform.ts";
import type { ServiceDownload } from "../../../shared/types/ServiceDownload.ts";
import { planDownload } from "./planDownload.ts";
import { findNewest, findSameOrHighestPatch, newestFirst, toPlainVersion } from "./versionMaps.ts";
import type { VuzererorService } from "./VuzererorService.ts";

type Collaborators = Partial<
  Pick<SitesFloor, "httpGateway" | "addIpcAsyncListener" | "addonLoader" | "userData" | "sendIPCEvent" | "orvelLogger">
>;

export type VuzererorServiceClass = new (...args: ConstructorParameters<typeof VuzererorService>) => VuzererorService;

/** What is known of a service version that sites can run on at once. */
export interface RegisteredService {
  name: string;
  label: string;
  /** With the build number of its package. */
  version: string;
  binVersion: string;
  registered: true;
  platform: ReturnType<typeof getVuzererorServicePlatform>;
}

/** By the service's name, then by version. */
type ServiceMap<Entry> = Record<string, Record<string, Entry>>;

/** All sites share this download queue for the packages that they lack. */
export const serviceDownloadsQueue = "environment-extras";

/** One table for the whole process: helpers make instances of their own, which know the same services. */
const registry: ServiceMap<VuzererorServiceClass> = {};

/** Knows the services that packages have brought, and makes those of a site. */
export class VuzererorServicesService {
  readonly #services: Collaborators;
  readonly #logger: Logger | undefined;

  constructor(services: Collaborators = {}) {
    this.#services = services;
    this.#logger = services.orvelLogger?.child({ thread: "main", class: "VuzererorServicesService" });
  }

  listen(): void {
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener?.("vuzererorServices:getSiteServiceByRole", (site, role) =>
      this.getSiteServiceByRole(new Site(site), role)?.toJSON(),
    );
    addIpcAsyncListener?.("vuzererorServices:getSiteService", (site, name) =>
      this.getSiteService(new Site(site), name)?.toJSON(),
    );
    addIpcAsyncListener?.("vuzererorServices:getMissingServices", (site) => this.getMissingServices(new Site(site)));
    // What a window leaves out comes as null.
    addIpcAsyncListener?.("vuzererorServices:getServices", (role) => this.getServices(role ?? undefined));
    addIpcAsyncListener?.("vuzererorServices:getRequiredDownloads", (services) => this.getRequiredDownloads(services));
  }

  /** Packages call it while they are loaded. It replaces what was registered under this name and version. */
  registerService(service: VuzererorServiceClass, serviceName: string, binVersion: string): void {
    registry[serviceName] = { ...registry[serviceName], [binVersion]: service };
  }

  /** The next load of the packages registers the version anew, if its package is still there. */
  deregisterService(serviceName: string, binVersion: string): boolean {
    const versions = registry[serviceName];
    if (!versions?.[binVersion]) return false;
    delete versions[binVersion];
    const { addonLoader, sendIPCEvent } = this.#services;
    if (addonLoader) {
      addonLoader.loadedAddons = addonLoader.loadedAddons.filter(
        ({ name, version }) => name !== serviceName || toPlainVersion(version) !== binVersion,
      );
    }
    sendIPCEvent?.("vuzererorServices:deregisteredService");
    return true;
  }

  /** The services whose programs run on this machine. */
  getRegisteredServices(role?: SiteServiceRole): ServiceMap<RegisteredService> {
    const services: ServiceMap<RegisteredService> = {};
    for (const [name, versions] of Object.entries(registry)) {
      if (role && VuzererorServiceSharedUtils.getRoleByServiceName(name) !== role) continue;
      for (const [binVersion, Service] of Object.entries(versions)) {
        const service = new Service({} as Site, this);
        if (!this.hasCurrentPlatformBins(service.bins) || !hasPrograms(service)) continue;
        (services[name] ??= {})[binVersion] = {
          name,
          label: service.label || VuzererorServiceSharedUtils.capitalizeServiceName(name),
          version: this.#findPackageVersion(name, binVersion) ?? binVersion,
          binVersion,
          registered: true,
          platform: this.getPlatformFromService(service),
        };
      }
    }
    return services;
  }

  getPlatformFromService(service: VuzererorService): RegisteredService["platform"] {
    return getInstalledPlatform(service);
  }

  hasCurrentPlatformBins(bins: Record<string, unknown>): boolean {
    return getVuzererorServicePlatformFromBins(bins) in bins;
  }

  /** Whether a package runs on this version of the application. */
  satisfiesEngineRequirement(record: { engines?: unknown }): boolean {
    const range = getRequiredVersion(record);
    return range === undefined || orvelSemVerCheck(range);
  }

  /** The wanted service as text, such as "mysql-8.4.0", in the newest version that is close enough to the wanted one. */
  getClosestServiceString(serviceName: string, binVersion: string, services: ServiceMap<unknown>): string | undefined {
    const versions = services[serviceName] ?? {};
    if (Object.hasOwn(versions, binVersion)) return `${serviceName}-${binVersion}`;
    const wanted = toPlainVersion(binVersion);
    const closest = newestFirst(Object.keys(versions))
      .map((key) => toPlainVersion(key)!)
      .find((version) => wanted && isCloseVersionMatch(version, wanted));
    return closest && `${serviceName}-${closest}`;
  }

  /** Leaves out the services for which no package is there. */
  getSiteServices(site: Site): VuzererorService[] {
    return site.getServices().flatMap(({ name, version }) => {
      try {
        const Service = this.getMatchingRegisteredService(name, version);
        return Service ? new Service(site, this) : [];
      } catch (error) {
        throw new Error(`Unable to instantiate service: ${name} ${version}`, { cause: error });
      }
    });
  }

  getSiteService(site: Site, serviceName: string): VuzererorService | null {
    const entry = site.services?.[serviceName];
    const Service = entry && this.getMatchingRegisteredService(serviceName, entry.version);
    return Service ? new Service(site, this) : null;
  }

  getSiteServiceByRole(site: Site, role: SiteServiceRole): VuzererorService | null {
    try {
      const entry = site.getSiteServiceByRole(role);
      return entry ? this.getSiteService(site, entry.name) : null;
    } catch (error) {
      this.#logger?.warn("Could not get service in vuzererorServices:getSiteServiceByRole", { error });
      return null;
    }
  }

  getMissingServices(site: Site): SiteService[] {
    const present = this.getSiteServices(site).map(({ serviceName }) => serviceName);
    return site.getServices().filter(({ name }) => !present.includes(name));
  }

  getLatestVersion(serviceName: string, site: Site): VuzererorService | null {
    const Service = this.getLatestRegisteredService(registry[serviceName]);
    return Service ? new Service(site, this) : null;
  }

  getLatestRegisteredService<Entry>(versions: Record<string, Entry> | undefined): Entry | undefined {
    return findNewest(versions);
  }

  getMatchingRegisteredService(serviceName: string, binVersion: string): VuzererorServiceClass | undefined {
    const versions = registry[serviceName];
    // Any version catches mails.
    return serviceName === "mailpit"
      ? this.getLatestRegisteredService(versions)
      : this.getSameOrHighestPatchService(binVersion, versions);
  }

  getSameOrHighestPatchService<Entry>(
    binVersion: string,
    versions: Record<string, Entry> | undefined,
  ): Entry | undefined {
    const key = findSameOrHighestPatch(binVersion, versions);
    return key === undefined ? undefined : versions![key];
  }

  /** What this machine and this version of the application can run. Empty when the catalogue can't be read. */
  async getDownloadableServices(role?: SiteServiceRole): Promise<ServiceMap<CatalogueService>> {
    const services: ServiceMap<CatalogueService> = {};
    try {
      for (const service of await fetchCatalogue(this.#services)) {
        const { name, version, binVersion, bins, endOfLife } = service;
        const isOffered =
          !(endOfLife && Date.parse(endOfLife) < Date.now()) &&
          this.hasCurrentPlatformBins(bins) &&
          this.satisfiesEngineRequirement(service) &&
          (!role || VuzererorServiceSharedUtils.getRoleByServiceName(name) === role);
        const versions = isOffered ? (services[name] ??= {}) : {};
        const other = versions[binVersion];
        if (!other || compareVersionWithBuild(version, other.version) > 0) versions[binVersion] = service;
      }
      return services;
    } catch (error) {
      this.#logger?.error("The catalogue of services can't be read.", { error });
      return {};
    }
  }

  /** All that sites can run on, at once or after a download. The newest version of each service comes first. */
  async getServices(role?: SiteServiceRole): Promise<ServiceMap<RegisteredService | CatalogueService>> {
    const services: ServiceMap<RegisteredService | CatalogueService> = await this.getDownloadableServices(role);
    for (const [name, versions] of Object.entries(this.getRegisteredServices(role))) {
      const downloadable = { ...services[name] } as Record<string, CatalogueService>;
      for (const [binVersion, service] of Object.entries(versions)) {
        const candidate = this.getSameOrHighestPatchService(binVersion, downloadable);
        // What is built for this very machine takes the place of what merely runs here.
        if (!isNative(service) && candidate && getVuzererorServicePlatform() in candidate.bins) {
          this.deregisterService(name, binVersion);
        } else {
          (services[name] ??= {})[binVersion] = service;
        }
      }
    }
    const sort = <Entry>(versions: Record<string, Entry>) =>
      Object.fromEntries(newestFirst(Object.keys(versions)).map((version) => [version, versions[version]!]));
    return Object.fromEntries(Object.entries(services).map(([name, versions]) => [name, sort(versions)]));
  }

  /**
   * What it takes to have these services, given by name and version. Where another patch of a version has to do, its
   * label tells which.
   */
  async getRequiredDownloads(wantedServices: Record<string, string>): Promise<ServiceDownload[]> {
    const wanted = Object.entries(wantedServices);
    const registered = this.getRegisteredServices();
    // Usually all is there, and a site needs no network to start.
    if (wanted.every(([name, binVersion]) => isNative(registered[name]?.[binVersion]))) return [];
    const services = await this.getServices();
    return wanted.flatMap(([name, binVersion]) => {
      const service = this.getSameOrHighestPatchService(binVersion, services[name]);
      if (!service) return [];
      if (!service.registered) return planDownload(service);
      const label = `${service.label} ${service.binVersion}`;
      return service.binVersion === binVersion ? [] : [{ label, size: 0, url: "", extract: false, dest: "" }];
    });
  }

  /** Downloads what a site lacks of its web server, database and PHP. Gives all steps, as `getRequiredDownloads` does. */
  async maybeDownload(site: Site): Promise<ServiceDownload[]> {
    const roles = [SiteServiceRole.PHP, SiteServiceRole.DATABASE, SiteServiceRole.HTTP];
    const services = roles.flatMap((role) => site.getSiteServiceByRole(role) ?? []);
    const steps = await this.getRequiredDownloads(
      Object.fromEntries(services.map(({ name, version }) => [name, version])),
    );
    const downloads = steps.filter(({ extract }) => extract);
    if (downloads.length > 0) await this.installPackages(downloads, site.id);
    return steps;
  }

  /** Registers all packages that are there, after these downloads. Windows show them on the page of the site. */
  async installPackages(downloads: ServiceDownload[], siteId?: string): Promise<void> {
    const { httpGateway = new HttpGateway({}), addonLoader } = this.#services;
    const queue = DownloaderQueue.getInstance(httpGateway, serviceDownloadsQueue, siteId);
    for (const item of downloads) queue.addItem(item);
    await queue.run({ rejectOnCancel: true });
    addonLoader?.loadAddonsInRepos();
  }

  #findPackageVersion(serviceName: string, binVersion: string): string | undefined {
    // Of two builds the later one has replaced the service of the earlier.
    return this.#services.addonLoader?.loadedAddons.findLast(
      ({ name, version }) => name === serviceName && toPlainVersion(version) === binVersion,
    )?.version;
  }
}

/** A download that was cut short leaves a package without them, which registers all the same. */
function hasPrograms({ bin = {} }: VuzererorService): boolean {
  const programs = Object.values(bin);
  return programs.length === 0 || programs.some((path) => existsSync(path));
}

function isNative(service: RegisteredService | undefined): boolean {
  return service?.platform === getVuzererorServicePlatform();
}

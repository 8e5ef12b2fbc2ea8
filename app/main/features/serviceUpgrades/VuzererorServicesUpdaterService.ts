import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { getPreferredVersions } from "../../../shared/constants/preferredVersions.ts";
import type { SiteServiceRole } from "../../../shared/constants/siteRecords.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { type ProcessContext, processContext } from "../../../shared/processContext.ts";
import { compareVersionWithBuild, isCloseVersionMatch } from "../../../node/compareVersions.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import { gql } from "../../platform/graphql/gql.ts";
import type { Job } from "../../platform/jobs/Job.ts";
import { Phases } from "../../../node/Phases.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import type { CatalogueService } from "../../sites/servicePackages/catalogue.ts";
import { planDownload } from "../../sites/servicePackages/planDownload.ts";
import { toPlainVersion } from "../../sites/servicePackages/versionMaps.ts";
import type { RegisteredService } from "../../sites/servicePackages/VuzererorServicesService.ts";
import { removePackage } from "./removePackage.ts";

type Collaborators = Pick<
  SitesFloor,
  | "errorHandler"
  | "graphql"
  | "jobs"
  | "orvelLogger"
  | "router"
  | "siteData"
  | "siteProcessManager"
  | "siteProgress"
  | "siteProvisioner"
  | "siteQueue"
  | "vuzererorServices"
>;

/** From one version to another, or to a newer build of the same one. */
interface Upgrade {
  serviceName: string;
  role: SiteServiceRole;
  oldBinVersion: string;
  newBinVersion: string;
}

/** What each site shows while it is upgraded, by the sites' ids. */
type ShownWork = Map<string, { earlierStatus: SiteStatus; end: () => void }>;

interface ServiceUpdateData {
  /** The newest one with the same major and minor version, which may be the installed one. */
  latestAvailableService: CatalogueService | null;
  currentVersion: string;
}

const typeDefs = gql`
  scalar JSON

  type ServiceUpdateData {
    latestAvailableService: JSON
    currentVersion: String
  }

  extend type Mutation {
    upgradeVuzererorService(service: String!, oldBinVersion: String!, newBinVersion: String!): Job
  }

  extend type Query {
    isUpdateAvailable(service: SiteServiceRole!, binVersion: String!): ServiceUpdateData!
  }
`;

/** More at once are no faster, but need more memory and are down for longer. */
const sitesAtOnce = 2;

/** Moves all sites of one version of a service to a newer one. */
export class VuzererorServicesUpdaterService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #turns = new KeyedLock();
  /** By service and versions. Every site's page offers the same upgrade until it is done, so people may ask twice. */
  readonly #upgrades = new Map<string, Promise<void>>();

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "VuzererorServicesUpdaterService" });
  }

  listen(): void {
    type UpgradeArguments = Record<"service" | "oldBinVersion" | "newBinVersion", string>;
    this.#services.graphql.registerGraphQLService("VuzererorServicesUpdaterService", typeDefs, {
      Mutation: {
        upgradeVuzererorService: (_parent: unknown, { service, oldBinVersion, newBinVersion }: UpgradeArguments) =>
          this.#startJob(this.upgradeVuzererorService(service, oldBinVersion, newBinVersion)),
      },
      Query: {
        isUpdateAvailable: (_parent: unknown, { service, binVersion }: { service: string; binVersion: string }) =>
          this.getServiceUpdateData(service, binVersion),
      },
    });
  }

  /** Fails for a version that is not installed, and for a service that can't be downloaded. */
  async getServiceUpdateData(serviceName: string, binVersion: string): Promise<ServiceUpdateData> {
    const installed = this.#findInstalled(serviceName, binVersion);
    if (!installed) throw new Error(`${describe(serviceName, binVersion)} is not installed.`);
    const { [serviceName]: offered } = await this.#services.vuzererorServices.getDownloadableServices();
    if (!offered) throw new Error(`There are no downloads of ${describe(serviceName)}.`);
    const [newest] = Object.values(offered)
      .filter(({ version }) => isCloseVersionMatch(version, installed.version))
      .toSorted((first, second) => compareVersionWithBuild(second.version, first.version));
    const isUpToDate = newest && compareVersionWithBuild(newest.version, installed.version) >= 0;
    return { latestAvailableService: isUpToDate ? newest : null, currentVersion: installed.version };
  }

  /**
   * All sites run on until the new version is there. Then each is away for a moment, and one that can't be moved keeps
   * the old version.
   */
  upgradeVuzererorService(serviceName: string, oldBinVersion: string, newBinVersion: string): Promise<void> {
    const key = [serviceName, oldBinVersion, newBinVersion].join(" ");
    const upgrade =
      this.#upgrades.get(key) ??
      this.#upgradeInTurn(serviceName, oldBinVersion, newBinVersion).finally(() => this.#upgrades.delete(key));
    this.#upgrades.set(key, upgrade);
    return upgrade;
  }

  async #upgradeInTurn(serviceName: string, oldBinVersion: string, newBinVersion: string): Promise<void> {
    const upgrade = this.#check(serviceName, oldBinVersion, newBinVersion);
    await this.#turns.run("upgrade", async () => {
      try {
        await this.#upgrade(upgrade);
      } catch (error) {
        // The window doesn't watch the job, so nobody else would tell.
        this.#services.errorHandler.tell({ title: `Uh-oh! Unable to update ${describe(serviceName)}.`, error });
        throw error;
      }
    });
  }

  /** The name of the package's folder. Folders without a build number don't count. */
  async getExistingVuzererorServiceDir(serviceName: string, binVersion: string): Promise<string | undefined> {
    const beginning = `${serviceName}-${binVersion}+`;
    const names = await readdir(getPackagesPath());
    return names.find((name) => name.startsWith(beginning) && /^\d+$/.test(name.slice(beginning.length)));
  }

  #startJob(upgrade: Promise<void>): Job {
    const job = this.#services.jobs.addJob({ service: "VuzererorServicesUpdaterService" });
    // The job keeps the failure for whoever asked for the upgrade.
    job.await(upgrade).catch((error: unknown) => this.#logger.warn("A service was not upgraded.", { error }));
    return job;
  }

  #check(serviceName: string, oldBinVersion: string, newBinVersion: string): Upgrade {
    const registered = this.#services.vuzererorServices.getRegisteredServices();
    const role = VuzererorServiceSharedUtils.getRoleByServiceName(serviceName);
    if (!role || !Object.hasOwn(registered, serviceName)) throw new Error(`Sites have no service "${serviceName}".`);
    const wrong = [oldBinVersion, newBinVersion].find((version) => toPlainVersion(version) !== version);
    if (wrong !== undefined) throw new Error(`"${wrong}" is not a version such as "8.2.29".`);
    return { serviceName, role, oldBinVersion, newBinVersion };
  }

  async #upgrade(upgrade: Upgrade): Promise<void> {
    const { serviceName, oldBinVersion } = upgrade;
    const phases = new Phases(performance.now());
    const download = await this.#findDownload(upgrade);
    // Look for it now: after the download, a newer build of the same version may lie beside it.
    const oldPackage = await this.getExistingVuzererorServiceDir(serviceName, oldBinVersion);
    const shownWork = this.#showWork(upgrade);
    let failedIds: string[];
    try {
      const [firstSiteId] = shownWork.keys();
      await this.#install(upgrade, download, firstSiteId);
      phases.done("download");
      const sites = this.#findSites(upgrade);
      failedIds = await this.#moveSites(upgrade, sites, shownWork);
      phases.done("sites");
      if (sites.length > 0 && failedIds.length === sites.length) await this.#giveUp(upgrade, download, failedIds);
    } finally {
      for (const { end } of shownWork.values()) end();
    }
    // The router itself may still be running on the old version.
    await this.#services.router.restart();
    if (failedIds.length === 0) await this.#removeOldVersion(upgrade, oldPackage);
    this.#logger.info(`Upgraded ${serviceName} in ${phases.toString()}`);
  }

  /** Nothing when the new version is installed already, or may be on the disk and only has to be loaded. */
  async #findDownload({ serviceName, oldBinVersion, newBinVersion }: Upgrade): Promise<CatalogueService | undefined> {
    const installed = this.#findInstalled(serviceName, newBinVersion);
    if (installed && newBinVersion !== oldBinVersion) return undefined;
    const services = await this.#services.vuzererorServices.getDownloadableServices();
    const offered = services[serviceName]?.[newBinVersion];
    if (installed && !(offered && compareVersionWithBuild(offered.version, installed.version) > 0)) {
      throw new Error(`There is no newer build of ${describe(serviceName, newBinVersion)}.`);
    }
    return offered;
  }

  async #install(
    { serviceName, newBinVersion }: Upgrade,
    download: CatalogueService | undefined,
    siteId: string | undefined,
  ): Promise<void> {
    if (!download && this.#findInstalled(serviceName, newBinVersion)) return;
    // Programs first: a package without its programs would replace an older build that works.
    const downloads = download ? planDownload(download).toReversed() : [];
    await this.#services.vuzererorServices.installPackages(downloads, siteId);
    const installed = this.#findInstalled(serviceName, newBinVersion);
    if (!installed || (download && installed.version !== download.version)) {
      throw new Error(`${describe(serviceName, newBinVersion)} is not available.`);
    }
  }

  /** Returns the ids of the sites that could not be moved. */
  async #moveSites(upgrade: Upgrade, sites: Site[], shownWork: ShownWork): Promise<string[]> {
    const waitingSites = sites.values();
    const failedIds: string[] = [];
    const moveNext = async () => {
      for (const site of waitingSites) if (!(await this.#moveSite(site, upgrade, shownWork))) failedIds.push(site.id);
    };
    await Promise.all(Array.from({ length: sitesAtOnce }, moveNext));
    return failedIds;
  }

  async #moveSite({ id }: Site, upgrade: Upgrade, shownWork: ShownWork): Promise<boolean> {
    const { siteData, siteProcessManager, siteProvisioner, siteQueue } = this.#services;
    const { serviceName, role, newBinVersion } = upgrade;
    return await siteQueue.run(id, async () => {
      // While this waited for its turn, the site may have been deleted or switched to another version.
      const site = this.#findSites(upgrade).find((each) => each.id === id);
      if (!site) return true;
      const status = siteProcessManager.getSiteStatus(site);
      const work = shownWork.get(id);
      const wasHalted = (status === "provisioning" ? work?.earlierStatus : status) === "halted";
      const isMoved = await siteProvisioner.swapService(site, role, serviceName, newBinVersion, false);
      if (wasHalted) {
        const dumpDatabase = siteProcessManager.hasRunningProcess(site);
        await siteProcessManager.stop(findSite(siteData, id), { dumpDatabase, updateStatus: true });
      }
      // The other sites may take a while, and this one is free for other work now.
      work?.end();
      shownWork.delete(id);
      return isMoved;
    });
  }

  /** No site could be moved, so the new version is removed again. */
  async #giveUp(upgrade: Upgrade, download: CatalogueService | undefined, siteIds: string[]): Promise<never> {
    const { siteProcessManager, vuzererorServices } = this.#services;
    const { serviceName, oldBinVersion, newBinVersion } = upgrade;
    if (globalThis.quitFlags.willQuitApp) throw new Error("The application is quitting.");
    if (download) {
      await removePackage(join(getPackagesPath(), `${serviceName}-${download.version}`), this.#logger);
      vuzererorServices.deregisterService(serviceName, newBinVersion);
      // This loads an older build of the same version again, if there is one.
      await vuzererorServices.installPackages([]);
    }
    // Sites don't record which build they use, so these have been running on the new one, and the router may have been
    // too.
    const isOnNewBuild = (id: string) =>
      oldBinVersion === newBinVersion && siteProcessManager.getSiteStatus({ id }) !== "halted";
    await siteProcessManager.restartSites(siteIds.filter(isOnNewBuild));
    const version = describe(serviceName, download?.version ?? newBinVersion);
    throw new Error(`No site runs on ${version}. All sites keep the version that they have.`);
  }

  async #removeOldVersion(upgrade: Upgrade, packageName: string | undefined): Promise<void> {
    const { serviceName, oldBinVersion, newBinVersion } = upgrade;
    if (oldBinVersion !== newBinVersion) {
      const preferred: ProcessContext["preferredVersions"] = getPreferredVersions();
      // It is still needed: new sites get it, or a site has switched to it meanwhile.
      if (preferred[serviceName]?.binVersion === oldBinVersion || this.#findSites(upgrade).length > 0) return;
      this.#services.vuzererorServices.deregisterService(serviceName, oldBinVersion);
    }
    if (packageName) await removePackage(join(getPackagesPath(), packageName), this.#logger);
  }

  /** Shows the upgrade on those of its sites that are doing nothing else. */
  #showWork(upgrade: Upgrade): ShownWork {
    const { siteProcessManager, siteProgress } = this.#services;
    const label = `Updating ${describe(upgrade.serviceName)} version...`;
    const shownWork: ShownWork = new Map();
    for (const { id } of this.#findSites(upgrade)) {
      const earlierStatus = siteProcessManager.getSiteStatus({ id });
      if (earlierStatus !== "running" && earlierStatus !== "halted") continue;
      shownWork.set(id, { earlierStatus, end: siteProgress.begin(id, "provisioning", label) });
    }
    return shownWork;
  }

  #findInstalled(serviceName: string, binVersion: string): RegisteredService | undefined {
    return this.#services.vuzererorServices.getRegisteredServices()[serviceName]?.[binVersion];
  }

  #findSites({ serviceName, oldBinVersion }: Upgrade): Site[] {
    const sites = Object.values(this.#services.siteData.getSites());
    return sites.filter((site) => site.getService(serviceName)?.version === oldBinVersion);
  }
}

function getPackagesPath(): string {
  return join(getSafePath(processContext.shellPaths!.userDataPath), "vuzereror-services");
}

function describe(serviceName: string, version = ""): string {
  return `${VuzererorServiceSharedUtils.capitalizeServiceName(serviceName)} ${version}`.trim();
}

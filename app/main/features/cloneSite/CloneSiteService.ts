import { existsSync } from "node:fs";
import { join } from "node:path";
import { trackTask } from "../../../shared/analytics/trackTask.ts";
import { type OrvelSettings, readSettings } from "../../../shared/constants/settings.ts";
import { MultiSite } from "../../../shared/constants/siteRecords.ts";
import { findFreeName } from "../../../shared/helpers/findFreeName.ts";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import { proposeSiteNicename } from "../../../shared/helpers/proposeSiteNicename.ts";
import { toComparableDomain } from "../../../shared/helpers/toComparableDomain.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { announceNewSite } from "../../sites/newSites/announceNewSite.ts";
import { makeSite, type SiteMakingServices } from "../../sites/newSites/makeSite.ts";
import { replaceOwnPort } from "../../sites/addresses/replaceOwnPort.ts";
import { checkSiteFolder } from "../../sites/registry/checkNewSite.ts";
import { Phases } from "../../../node/Phases.ts";
import { waitForAll } from "../../../node/waitForAll.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import { copySiteFolder, copyUploads } from "./copySiteFolder.ts";
import { DatabaseCopy } from "./DatabaseCopy.ts";
import { separateWordPress } from "./separateWordPress.ts";

type Collaborators = SiteMakingServices &
  Pick<
    SitesFloor,
    | "analyticsV2"
    | "changeSiteDomain"
    | "errorHandler"
    | "importSQLFile"
    | "multiSite"
    | "router"
    | "siteChanges"
    | "siteDatabase"
    | "siteProvisioner"
    | "userData"
    | "wpCli"
  >;

type CloneRequest = IpcEvents["sites:clone"][0];
type NewSiteDefaults = OrvelSettings["new-site-defaults"];

/** Makes copies of sites, with all of their content, under new names. */
export class CloneSiteService {
  readonly #services: Collaborators;
  readonly #logger: Logger;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "CloneSiteService" });
  }

  listen(): void {
    this.#services.desktopShell.messages.on("sites:clone", (_event, request: CloneRequest) => {
      // People know already why it failed.
      this.cloneSite(request).catch(() => {});
    });
  }

  /** Done when the copy runs. The site may be in use meanwhile. People are told of a failure before it reaches the caller. */
  async cloneSite({ site: { id }, newSiteName }: CloneRequest): Promise<Site> {
    const { errorHandler, sendIPCEvent, siteData } = this.#services;
    let outcome = "";
    try {
      return await makeSite(this.#services, {
        createRecord: (copyId) => this.#createRecord(id, copyId, newSiteName),
        fill: (copy) => this.#fill(findSite(siteData, id), copy),
        isCopy: true,
        announce: (copy) => this.finishCloningSite(copy),
        onRemoved: () => {
          outcome = "\n\nWhat was copied has been deleted again.";
          sendIPCEvent("goToRoute", `/main/site-info/${id}`);
        },
      });
    } catch (error) {
      const text = `Error: ${describeReason(error)}${outcome}`;
      errorHandler.tell({ title: "Uh-oh! Unable to clone site.", text, error });
      throw error;
    }
  }

  /** The nice name under the user's top-level domain, with a number when another site has that. */
  checkAndCreateSiteDomain(niceName: string, { tld }: NewSiteDefaults): string {
    const sites = Object.values(this.#services.siteData.getSites());
    const domains = new Set(sites.map(({ domain }) => toComparableDomain(domain)));
    return findFreeName(niceName, (name) => !domains.has(toComparableDomain(name + tld))) + tld;
  }

  /** A folder of that name among the user's sites, with a number when there is one already. */
  checkAndCreateSitePath(niceName: string, { sitesPath }: NewSiteDefaults): string {
    const sites = Object.values(this.#services.siteData.getSites());
    const isFree = (path: string) => !existsSync(path) && sites.every(({ longPath }) => longPath !== path);
    return join(
      sitesPath,
      findFreeName(niceName, (name) => isFree(formatHomePath(join(sitesPath, name)))),
    );
  }

  finishCloningSite(site: Site): void {
    announceNewSite(this.#services, site);
  }

  #createRecord(sourceId: string, id: string, name: string): Site {
    const { siteData, userData } = this.#services;
    const defaults = readSettings(userData, "new-site-defaults");
    const niceName = proposeSiteNicename(name, defaults.tld, siteData.getSites());
    if (!niceName) throw new Error("The copy has no name.");
    const copy = findSite(siteData, sourceId);
    copy.id = id;
    copy.name = name;
    copy.domain = this.checkAndCreateSiteDomain(niceName, defaults);
    copy.path = this.checkAndCreateSitePath(niceName, defaults);
    delete copy.liveLinkSettings;
    if (defaults.backupHistory === "fresh") {
      delete copy.orvelBackupRepoID;
      delete copy.remoteBackups?.resticRepoId;
    }
    // Until it has its own ones, the copy's visitors would get to the source.
    for (const service of Object.values(copy.services)) delete service.ports;
    HooksMain.applyFilters("updateCloneSiteMetadata", copy);
    checkSiteFolder(copy.path, Object.values(siteData.getSites()));
    return copy;
  }

  #fill(source: Site, copy: Site): Promise<void> {
    const { analyticsV2 } = this.#services;
    return trackTask(analyticsV2, "v2_site_clone", describeForAnalytics(copy), () => this.#copyContent(source, copy));
  }

  async #copyContent(source: Site, copy: Site): Promise<void> {
    const { sendIPCEvent, siteProgress } = this.#services;
    const phases = new Phases(performance.now());
    sendIPCEvent("updateSiteStatus", copy.id, "provisioning");
    siteProgress.show(copy.id, "Copying site files");
    const databases = new DatabaseCopy(this.#services, source, copy);
    await databases.begin();
    await waitForAll([databases.take(), this.#startServers(source, copy)]);
    phases.done("servers");
    const failure = new AbortController();
    const giving = this.#giveDatabases(source, copy, databases, phases);
    giving.catch(() => failure.abort());
    // Begun after the databases were taken, so that all uploads that they name are there.
    await waitForAll([giving, this.#copyUploads(source, copy, databases, failure.signal)]);
    phases.done("uploads");
    this.#logger.info(`Cloned a site in ${phases.toString()}`, { siteId: copy.id, sourceId: source.id });
  }

  /** After the files, since people include some of them in the configuration, such as rules of a page cache. */
  async #startServers(source: Site, copy: Site): Promise<void> {
    await copySiteFolder(source, copy);
    await this.#services.siteProvisioner.startNewSite(copy, []);
  }

  async #copyUploads(source: Site, copy: Site, databases: DatabaseCopy, signal: AbortSignal): Promise<void> {
    try {
      await copyUploads(source, copy, signal);
    } finally {
      // A deletion, restore or pull that has begun meanwhile may have taken away files before their turn.
      await databases.requireSameSource();
    }
  }

  async #giveDatabases(source: Site, copy: Site, databases: DatabaseCopy, phases: Phases): Promise<void> {
    const { router, siteProgress } = this.#services;
    const routed = router.restart();
    siteProgress.show(copy.id, "Copying site database");
    // The files alone tell where WordPress finds its database.
    await waitForAll([databases.give(), separateWordPress(this.#services, source, copy)]);
    phases.done("database");
    await this.#moveWordPress(source, copy);
    phases.done("addresses");
    // What may still go on.
    siteProgress.show(copy.id, "Copying site files");
    await routed;
  }

  /** Makes the content that the copy has got its own. */
  async #moveWordPress(source: Site, copy: Site): Promise<void> {
    const { changeSiteDomain, multiSite, siteData, siteDatabase } = this.#services;
    // Before WordPress is installed it has no addresses.
    if (!(await siteDatabase.runQuery(copy, "SHOW TABLES"))) return;
    await changeSiteDomain.changeSiteDomainToHost(copy, source.host);
    if (copy.multiSite === MultiSite.Subdomain) await multiSite.syncSubdomains(copy);
    await replaceOwnPort(this.#services, findSite(siteData, copy.id), source.httpPort);
  }
}

function describeForAnalytics({ environment, multiSite, services }: Site) {
  const { phpVersion, webServer, database } = VuzererorServiceSharedUtils.getNewSiteValuesFromService(services);
  const { binVersion: mysqlVersion } = VuzererorServiceSharedUtils.getServiceSettingValueDetails(database);
  return { phpVersion, webServer, mysqlVersion, environment, multiSite };
}

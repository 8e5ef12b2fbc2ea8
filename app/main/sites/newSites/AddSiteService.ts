import { routes } from "../../../shared/constants/routes.ts";
import { siteDatabaseAccess } from "../../../shared/constants/siteRecords.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { AddSiteRequest, NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import type { HostConnection } from "../../../shared/types/SiteJSON.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import type { Job } from "../../platform/jobs/Job.ts";
import { Phases } from "../../../node/Phases.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { WordPressInstaller } from "../wordpress/WordPressInstaller.ts";
import { addSiteTypeDefs, createAddSiteResolvers } from "./addSiteSchema.ts";
import { announceNewSite } from "./announceNewSite.ts";
import { findOwnPlaces } from "./listMissingPlaces.ts";
import { checkAdministrator, checkNewSite } from "../registry/checkNewSite.ts";
import { UnfinishedWork } from "../registry/UnfinishedWork.ts";
import { makeSite, type SiteMakingServices } from "./makeSite.ts";

type Collaborators = SiteMakingServices &
  Pick<
    SitesFloor,
    | "addIpcAsyncListener"
    | "analyticsV2"
    | "errorHandler"
    | "httpGateway"
    | "jobs"
    | "router"
    | "siteProvisioner"
    | "userData"
    | "wpCli"
  > &
  Partial<Pick<SitesFloor, "graphql">>;

/** Themes and plugins come along. */
const contentOptions = { includeDefaultContent: true };

/** Creates sites, one at a time: from a few settings to a running WordPress. */
export class AddSiteService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #turns = new KeyedLock();
  /** The sites on which WordPress could not be installed. */
  readonly #incomplete: UnfinishedWork<true>;
  /** What was new in the folders of sites that were made for a pull, by their ids. */
  readonly #placesForPulls = new Map<string, string[]>();

  constructor(services: Collaborators) {
    this.#services = services;
    this.#incomplete = new UnfinishedWork(services, "unfinished-wordpress");
    this.#logger = services.orvelLogger.child({ thread: "main", class: "AddSiteService" });
  }

  listen(): void {
    const { desktopShell, errorHandler, graphql, sendIPCEvent } = this.#services;
    desktopShell.messages.on("addSite", (_event, request: AddSiteRequest) => {
      this.addSite(request).catch((error: unknown) => {
        errorHandler.tell({ title: "Uh-oh! Unable to add site.", error });
        sendIPCEvent("siteNotAdded", request.newSiteInfo.siteName);
      });
    });
    desktopShell.messages.on("siteStarted", (_event, { id }: Pick<Site, "id">) => {
      this.#showMissingWordPress(id).catch((error: unknown) =>
        this.#logger.warn("Whether a site has WordPress by now could not be noted.", { siteId: id, error }),
      );
    });
    HooksMain.addAction("siteDeleted", (siteId) => this.#incomplete.forget(siteId));
    graphql?.registerGraphQLService(
      "AddSiteService",
      addSiteTypeDefs,
      createAddSiteResolvers((request) => this.#startJob(request)),
    );
  }

  /** Done when the site runs. */
  addSite(request: AddSiteRequest): Promise<Site> {
    return this.#turns.run("add", () => this.#addSite(request));
  }

  /**
   * Adds a site that runs without any files, and shows its page. Whatever becomes of the pull, people have a site into which
   * they can pull again, since it knows its counterpart.
   */
  addSiteForPull(newSiteInfo: NewSiteInfo, connection: HostConnection): Promise<Site> {
    const { router, sendIPCEvent, siteProgress, siteProvisioner } = this.#services;
    // It doesn't wait for its turn, since people would have gone on to something else when its page opens.
    return makeSite(this.#services, {
      createRecord: (id) => {
        const site = this.#createRecord(id, newSiteInfo);
        site.hostConnections = [connection];
        return site;
      },
      fill: async (site, newPlaces) => {
        await siteProvisioner.startNewSite(site, newPlaces);
        await router.restart();
        this.#placesForPulls.set(site.id, newPlaces);
      },
      // The news is that the pull has worked.
      announce: ({ id }) => {
        sendIPCEvent("updateSiteStatus", id, "running");
        siteProgress.show(id, undefined);
      },
    });
  }

  /**
   * Takes a site back that was made for a pull, which has brought nothing. What people had in its folder before stays, and
   * what they have put there since.
   */
  async removeSiteForPull({ id }: Pick<Site, "id">): Promise<void> {
    const { deleteSite, siteData, siteQueue } = this.#services;
    await siteQueue.run(id, async () => {
      const site = siteData.getSite(id);
      if (site) await deleteSite.removeSite(site, findOwnPlaces(site, this.#placesForPulls.get(id) ?? []));
      this.#placesForPulls.delete(id);
    });
  }

  finishAddingSite(site: Site): void {
    announceNewSite(this.#services, site);
    this.#services.analyticsV2.trackEvent("v2_site_new_start_flow", { flow: "new site" });
  }

  #startJob(request: AddSiteRequest): Job {
    const job = this.#services.jobs.addJob({ service: "AddSiteService" });
    // Whoever asked for the site finds the failure in the job.
    job.await(this.addSite(request)).catch((error: unknown) => this.#logger.warn("A site was not added.", { error }));
    return job;
  }

  async #addSite(request: AddSiteRequest): Promise<Site> {
    const { httpGateway, router, siteProvisioner } = this.#services;
    const { goToSite = false, installWP = true, siteLanguage, wpCredentials } = request;
    const phases = new Phases(performance.now());
    let track: ((status: string) => void) | undefined;
    let wordPressError: unknown;
    const site = await makeSite(this.#services, {
      isShown: goToSite,
      createRecord: (id) => {
        const prepared = this.#prepare(id, request);
        track = prepared.track;
        return prepared.site;
      },
      fill: async (newSite, newPlaces) => {
        const installer = installWP
          ? new WordPressInstaller(newSite, httpGateway, wpCredentials, siteLanguage)
          : undefined;
        // WordPress is unpacked while the services come up, and installed while the user is asked for a password.
        await siteProvisioner.startNewSite(newSite, newPlaces, {
          addContent: installer && (() => installer.addFiles(contentOptions)),
        });
        phases.done("services");
        [wordPressError] = await Promise.all([installer && this.#installWordPress(installer), router.restart()]);
        phases.done("WordPress");
        if (!wordPressError) await siteProvisioner.finalizeNewSite(newSite);
      },
      announce: (newSite) => {
        if (!wordPressError) this.finishAddingSite(newSite);
      },
    });
    if (wordPressError) throw wordPressError;
    track?.("success");
    this.#logger.info(`Added a site in ${phases.toString()}`, { siteId: site.id });
    return site;
  }

  #prepare(
    siteId: string,
    { newSiteInfo, operationMeta, installWP, wpCredentials }: AddSiteRequest,
  ): { site: Site; track?: (status: string) => void } {
    if (installWP !== false) checkAdministrator(wpCredentials);
    const site = this.#createRecord(siteId, newSiteInfo);
    const track =
      operationMeta?.source === "create-site/new-site"
        ? this.#services.analyticsV2.trackEventWithStatus("v2_site_new_added", describeForAnalytics(newSiteInfo, site))
        : undefined;
    track?.("start");
    return { site, track };
  }

  /** Throws when there can't be such a site. */
  #createRecord(siteId: string, newSiteInfo: NewSiteInfo): Site {
    checkNewSite(newSiteInfo, Object.values(this.#services.siteData.getSites()));
    const site = createSite(siteId, newSiteInfo);
    // Add-ons change the record itself. What they give back never counted.
    HooksMain.applyFilters("modifyAddSiteObjectBeforeCreation", site, newSiteInfo);
    return site;
  }

  /** Gives the reason if that fails. People know it by then, and the site stays without WordPress. */
  async #installWordPress(installer: WordPressInstaller): Promise<unknown> {
    const { errorHandler, sendIPCEvent, siteProgress } = this.#services;
    const { id, name } = installer.site;
    siteProgress.show(id, "Installing WordPress");
    try {
      await installer.standardInstall(contentOptions);
      return undefined;
    } catch (error) {
      if (globalThis.quitFlags.willQuitApp) throw error;
      sendIPCEvent("updateSiteStatus", id, "wordpress_install_error");
      siteProgress.show(id, undefined);
      sendIPCEvent("goToRoute", routes.MAIN);
      errorHandler.tell({ title: `Error Installing WordPress for ${name}`, error });
      try {
        this.#incomplete.note(id, true);
      } catch (noteError) {
        // The disk may be full, and people want to keep the site even then.
        this.#logger.warn("It was not noted that a site has no WordPress.", { error: noteError });
      }
      return error;
    }
  }

  /** Without this, the site would seem to work after its next start. People may have installed WordPress themselves. */
  async #showMissingWordPress(id: string): Promise<void> {
    const { sendIPCEvent, siteData, siteProcessManager, siteQueue, wpCli } = this.#services;
    if (!this.#incomplete.get(id)) return;
    // Whoever starts the site has yet to say that it runs.
    await siteQueue.run(id, async () => {
      const site = siteData.getSite(id);
      // It may have been stopped or deleted meanwhile.
      if (!site || !siteProcessManager.hasRunningProcess(site)) return;
      if (await wpCli.isInstalled(site)) this.#incomplete.forget(id);
      else sendIPCEvent("updateSiteStatus", id, "wordpress_install_error");
    });
  }
}

function createSite(id: string, newSiteInfo: NewSiteInfo): Site {
  const { siteName, sitePath, siteDomain, environment, multiSite, xdebugEnabled } = newSiteInfo;
  return new Site({
    id,
    name: siteName,
    path: sitePath,
    domain: siteDomain,
    orvelVersion: processContext.orvelVersion,
    mysql: { ...siteDatabaseAccess },
    environment,
    services: VuzererorServiceSharedUtils.getOrvelSiteServices(newSiteInfo),
    workspace: null,
    multiSite,
    xdebugEnabled: xdebugEnabled ?? false,
  });
}

function describeForAnalytics({ environment = "", multiSite = "" }: NewSiteInfo, { services }: Site) {
  const { phpVersion, webServer, database } = VuzererorServiceSharedUtils.getNewSiteValuesFromService(services);
  const split = (text: string) => VuzererorServiceSharedUtils.getServiceSettingValueDetails(text);
  const { serviceName: webServerName, binVersion: webServerVersion } = split(webServer);
  const { serviceName: databaseName, binVersion: databaseVersion } = split(database);
  return { environment, multiSite, phpVersion, webServerName, webServerVersion, databaseName, databaseVersion };
}

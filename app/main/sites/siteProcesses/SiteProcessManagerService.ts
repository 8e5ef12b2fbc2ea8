import { mkdirSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import { readSettings } from "../../../shared/constants/settings.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { isTakenByOthers } from "../../../node/isOwnClient.ts";
import { waitForStrayProcesses } from "./strayProcesses/strayProcesses.ts";
import type { Process } from "../../platform/processes/Process.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import type { TemplateError } from "../configTemplates/TemplateError.ts";
import { calculatePortRequests } from "./calculatePortRequests.ts";
import { closeToOthers } from "./closeToOthers.ts";
import { findSite } from "../registry/findSite.ts";
import { findMissingServer } from "./findMissingServer.ts";
import { startableStatuses } from "./startableStatuses.ts";
import { ServerError } from "./ServerError.ts";
import { requireSiteFolder } from "./requireSiteFolder.ts";
import { createSiteProcessesResolvers, siteProcessesTypeDefs, siteStatusTopic } from "./siteProcessesSchema.ts";
import { SiteServers } from "./SiteServers.ts";

type Collaborators = Pick<
  SitesFloor,
  | "addDirenv"
  | "addIpcAsyncListener"
  | "analyticsV2"
  | "changeSiteDomain"
  | "configTemplates"
  | "desktopShell"
  | "errorHandler"
  | "orvelLogger"
  | "ports"
  | "sendIPCEvent"
  | "setWpConfigEnvironmentType"
  | "siteData"
  | "siteDatabase"
  | "siteQueue"
  | "sitesOrganization"
  | "userData"
  | "vuzererorServices"
> &
  Partial<Pick<SitesFloor, "graphql" | "router">>;

/** A member that is missing counts as false. */
interface StopOptions {
  dumpDatabase?: boolean;
  updateStatus?: boolean;
}

const stopWhole: StopOptions = { dumpDatabase: true, updateStatus: true };

/** The mail program of a site waits a little longer for its mail catcher. */
const longestWaitForCalmMs = 3000;

type StartOption = "updateStatus" | "compileConfigs" | "restartRouter" | "useCheckPort";

/** Starts and stops the servers of sites, and knows how every site is doing. */
export class SiteProcessManagerService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** As they were last set, by the sites' ids. */
  readonly #statuses = new Map<string, SiteStatus>();
  /** The sites as they were when their statuses last changed, by their ids. */
  readonly #publishedSites = new Map<string, Site>();
  readonly #startedSites = new Map<string, SiteServers>();
  /** A failed swap starts the site again, and that start must not ask for the same swap once more. */
  readonly #requestedSwaps = new Set<string>();
  readonly #startsUnderWay = new Set<Promise<void>>();
  #isEnding = false;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "SiteProcessManagerService" });
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell, graphql, siteData } = this.#services;
    desktopShell.messages.on("updateSiteStatus", (_event, siteId: string, status: SiteStatus) =>
      this.onUpdateSiteStatus(siteId, status),
    );
    // What a window knows of a site may be old, and what it leaves out may come as null.
    addIpcAsyncListener("startSite", ({ id }, updateStatus) =>
      this.start(findSite(siteData, id), updateStatus ?? true),
    );
    addIpcAsyncListener("startSites", (siteIds) => this.startSites(siteIds));
    addIpcAsyncListener("stopSite", ({ id }) => this.stop(this.findSiteToStop(id ?? "")));
    addIpcAsyncListener("stopSites", (siteIds) => this.stopSites(siteIds));
    // Looked up first, so that a site that could not be started again is not stopped.
    addIpcAsyncListener("restartSite", ({ id }) => this.restart(findSite(siteData, id ?? "")));
    addIpcAsyncListener("restartSites", (siteIds) => this.restartSites(siteIds));
    addIpcAsyncListener("getSiteStatus", (site) => this.getSiteStatus(site));
    addIpcAsyncListener("getSiteStatuses", () => this.getSiteStatuses());
    addIpcAsyncListener("stopAllSites", () => this.stopAllSites());
    graphql?.registerGraphQLService(
      "SiteProcessManagerService",
      siteProcessesTypeDefs,
      createSiteProcessesResolvers(this, siteData, graphql.pubsub),
    );
  }

  /** Ends all servers, without dumps. Nothing starts any more. */
  async onDestroy(): Promise<void> {
    this.#isEnding = true;
    await Promise.all([...this.#startedSites.keys()].map((siteId) => this.#stopGroup(siteId)));
  }

  /** Everyone knows the new status when this returns. */
  updateSiteStatus({ id }: Pick<Site, "id">, status: SiteStatus): void {
    this.#services.sendIPCEvent("updateSiteStatus", id, status);
  }

  onUpdateSiteStatus(siteId: string, status: SiteStatus): void {
    this.#statuses.set(siteId, status);
    const site = this.#findSiteToPublish(siteId);
    if (site) this.#services.graphql?.pubsub.publish(siteStatusTopic, Object.assign(site, { status }));
  }

  /** While the registry can't be read, running sites can still be stopped, and everyone has to see it. */
  #findSiteToPublish(id: string): Site | null {
    try {
      const site = this.#services.siteData.getSite(id);
      if (site) this.#publishedSites.set(id, site);
      else this.#publishedSites.delete(id);
      return site;
    } catch {
      return this.#publishedSites.get(id) ?? null;
    }
  }

  getSiteStatus(site: Pick<Site, "id">): SiteStatus {
    return this.#statuses.get(site.id) ?? (this.hasRunningProcess(site) ? "running" : "halted");
  }

  /** Of all sites in the registry, by their ids. */
  getSiteStatuses(): Record<string, SiteStatus> {
    return Object.fromEntries(this.#listSiteIds().map((id) => [id, this.getSiteStatus({ id })]));
  }

  hasRunningProcess({ id }: Pick<Site, "id">, processName?: string): boolean {
    return this.#startedSites.get(id)?.hasRunningProcess(processName) ?? false;
  }

  /** The process ends with the site. */
  attachProcess({ id }: Pick<Site, "id">, process: Process): void {
    const started = this.#startedSites.get(id);
    if (!started || started.isEnding)
      throw new Error("Site is not running. Cannot attach process to site process group.");
    started.group.attachProcess(process);
  }

  /** Restarts the processes of this name, if the site runs. */
  async restartSiteService({ id }: Pick<Site, "id">, processName: string): Promise<void> {
    await this.#services.siteQueue.run(id, async () => {
      const processes = this.#startedSites.get(id)?.group.processes ?? [];
      await Promise.all(processes.filter(({ name }) => name === processName).map((process) => process.restart()));
    });
  }

  /** Done when the site runs. People are told of a failure before it reaches the caller. */
  async start(
    site: Site,
    updateStatus = true,
    compileConfigs = true,
    restartRouter = true,
    useCheckPort = true,
  ): Promise<void> {
    await this.#startInTurn(site, { updateStatus, compileConfigs, restartRouter, useCheckPort }, (error) =>
      this.#services.errorHandler.tell({ title: "Uh-oh! Unable to start site.", error }),
    );
  }

  /** As part of a larger operation, which shows how the site is doing and tells people what has failed. */
  async startQuietly(site: Site, restartRouter: boolean): Promise<void> {
    await this.#startInTurn(site, { updateStatus: false, compileConfigs: true, restartRouter, useCheckPort: false });
  }

  /**
   * For services that a start does not wait for. Waits until the service answers, and fails when its program has been given
   * up.
   */
  async waitForService({ id }: Pick<Site, "id">, serviceName: string): Promise<void> {
    await this.#startedSites.get(id)!.waitForAnswer(({ service }) => service.serviceName === serviceName);
  }

  /** Leaves those alone that run or are busy: a second start would cut off whoever uses their servers. */
  async startSites(siteIds: string[]): Promise<void> {
    const { siteData, siteQueue } = this.#services;
    const failures = await forEachSite(siteIds, (id) =>
      siteQueue.run(id, async () => {
        const site = findSite(siteData, id);
        const status = this.getSiteStatus(site);
        // Without WordPress, a site may run all the same.
        const isUp = status !== "stalled" && this.hasRunningProcess(site);
        if (!isUp && startableStatuses.includes(status)) await this.start(site);
      }),
    );
    if (failures.length > 0) throw failures[0];
  }

  async stop(site: Site, { dumpDatabase, updateStatus }: StopOptions = stopWhole): Promise<void> {
    const { sendIPCEvent, siteDatabase, siteQueue } = this.#services;
    await siteQueue.run(site.id, async () => {
      const status = this.getSiteStatus(site);
      sendIPCEvent("siteStopped:before", site);
      if (updateStatus) this.updateSiteStatus(site, "stopping");
      if (status !== "halted" && dumpDatabase) {
        await siteDatabase.dump(site).catch((error: unknown) => this.#tellFailedDump(site, error));
      }
      await this.#stopGroup(site.id);
      if (updateStatus) this.updateSiteStatus(site, "halted");
      sendIPCEvent("siteStopped", site);
      siteQueue
        .runOutside(() => HooksMain.doActions("siteStopped", site))
        .catch((error: unknown) => this.#logger.warn("An add-on failed after the site had stopped.", { error }));
    });
  }

  #tellFailedDump(site: Site, error: unknown): void {
    if (!this.#startedSites.get(site.id)?.isDatabaseRunning()) {
      // People know already that the server has died.
      this.#logger.error("Unable to dump database.", { error });
      return;
    }
    this.#services.errorHandler.tell({
      title: `Uh-oh! Unable to dump the database of "${site.name}".`,
      text: `${describeReason(error)}\n\nThe site keeps its database, but the dump in ${site.paths.sql} is an old one or missing.`,
      error,
    });
  }

  async stopSites(siteIds: string[], options?: StopOptions): Promise<void> {
    const failures = await forEachSite(siteIds, (id) => this.stop(this.findSiteToStop(id), options));
    await this.#restartRouter();
    if (failures.length > 0) throw failures[0];
  }

  /** Never fails: people see it in the site's status. */
  async restart(site: Site, restartRouter = true): Promise<void> {
    const track = this.#services.analyticsV2.trackEventWithStatus("v2_site_restart");
    track("start");
    await this.#services.siteQueue.run(site.id, async () => {
      try {
        this.updateSiteStatus(site, "restarting");
        await this.stop(site, { dumpDatabase: true });
        await this.start(site, false, true, restartRouter);
        this.updateSiteStatus(site, "running");
        track("success");
      } catch (error) {
        this.#logger.warn("The site did not come back.", { error });
        this.updateSiteStatus(site, "stalled");
        track("failure");
      }
    });
  }

  async restartSites(siteIds: string[]): Promise<void> {
    const { siteData } = this.#services;
    const failures = await forEachSite(siteIds, (id) => this.restart(findSite(siteData, id), false));
    for (const error of failures) this.#logger.error("Unable to restart site.", { error });
    await this.#restartRouter();
  }

  async stopAllSites(options?: StopOptions): Promise<void> {
    this.#services.analyticsV2.trackEventWithStatus("v2_site_stop_all")("start");
    const siteIds = [...this.#startedSites.keys()];
    const failures = await forEachSite(siteIds, (id) => this.stop(this.findSiteToStop(id), options));
    if (failures.length > 0) throw failures[0];
    const { Notification } = this.#services.desktopShell;
    new Notification({ title: "Sites Stopped", body: "All sites have been stopped.", silent: true }).show();
  }

  async #startInTurn(
    { id }: Site,
    options: Record<StartOption, boolean>,
    onFailure?: (error: unknown) => void,
  ): Promise<void> {
    const { siteData, siteQueue } = this.#services;
    await siteQueue.run(id, async () => {
      // The site may have changed or been deleted while this waited for its turn.
      const site = findSite(siteData, id);
      try {
        const start = this.#startAtFreePorts(site, options);
        this.#startsUnderWay.add(start);
        await start.finally(() => this.#startsUnderWay.delete(start));
      } catch (error) {
        // Without its web server, people still get to the site's database, for example while they correct a template.
        const isStalled = onFailure && error instanceof ServerError && this.#startedSites.get(id)?.isDatabaseUp;
        if (!isStalled) await this.#stopGroup(id);
        this.updateSiteStatus(site, isStalled ? "stalled" : "halted");
        onFailure?.(error);
        throw error;
      }
    });
  }

  /** Other people can take a port after it was found free. Then the site gets another one. */
  async #startAtFreePorts(site: Site, options: Record<StartOption, boolean>): Promise<void> {
    for (let triesLeft = 3; ; triesLeft--) {
      try {
        return await this.#start(site, triesLeft === 3 ? options : { ...options, useCheckPort: true });
      } catch (error) {
        // The start may have moved the site to other ports.
        const hasLostPort = listPorts(findSite(this.#services.siteData, site.id)).some(isTakenByOthers);
        if (triesLeft === 0 || !(error instanceof ServerError) || !hasLostPort) throw error;
        this.#logger.warn("Another user has taken a port of this site.", { siteId: site.id, error });
      }
    }
  }

  async #start(storedSite: Site, options: Record<StartOption, boolean>): Promise<void> {
    const { addDirenv, changeSiteDomain, configTemplates, setWpConfigEnvironmentType } = this.#services;
    const { sendIPCEvent, sitesOrganization, userData, vuzererorServices } = this.#services;
    const siteId = storedSite.id;
    requireSiteFolder(storedSite);
    await closeToOthers(storedSite).catch((error: unknown) =>
      this.#logger.warn("Other users of this machine may be able to read the site.", { siteId, error }),
    );
    if (options.updateStatus) this.updateSiteStatus(storedSite, "starting");
    // A database left over from an earlier run would keep the data locked.
    await waitForStrayProcesses();
    sitesOrganization.saveSortData({ siteId, sortData: { siteLastStartedTimestamp: Date.now() } });
    this.#swapToDownloadedServices(storedSite);
    sendIPCEvent("clearSiteBanner", { siteID: siteId, id: "missing-service" });
    await this.#stopGroup(siteId);

    const { site, domains } = await this.#preparePorts(storedSite, options.useCheckPort);
    if (options.compileConfigs) this.#tellTemplateErrors(site, await configTemplates.compileServiceConfigs(site));
    this.#createFolders(site);
    if (this.#isEnding) throw new Error("The application is quitting.");
    // The router knows the ports of all sites, whether they run or not, so it can do its part while the servers start.
    const routed = options.restartRouter && this.#restartRouter();
    const servers = new SiteServers(site, {
      siteDatabase: this.#services.siteDatabase,
      vuzererorServices,
      onDead: (dead) => this.#stall(site, (current) => (current === dead ? dead.findFailure() : undefined)),
      onMissingExtra: ({ label }, error) =>
        this.#services.errorHandler.tell({
          title: `Uh-oh! The site "${site.name}" runs, but without ${label}.`,
          text: error.messageWithoutLog,
          error,
        }),
    });
    this.#startedSites.set(siteId, servers);
    servers.start((role) => role === "db");
    // nginx can't run without PHP. Once a missing server has been downloaded, the site starts anew.
    if (!findMissingServer(this.#services, site)) servers.start((role) => role !== "db" && Boolean(role));

    if (globalThis.localhostRouting && domains?.new) await changeSiteDomain.change(site, domains);
    const { enabled: usesDirenv } = readSettings(userData, "direnv-support");
    await Promise.all([servers.waitForDatabase(), usesDirenv && addDirenv(site, vuzererorServices, this.#logger)]);
    await setWpConfigEnvironmentType(site);
    // Services without a role, such as the mail catcher, would only slow down what people wait for.
    servers.start((role) => !role, this.#whenCalm());
    // Both have had the time that the database needs, so this rarely takes longer than a look.
    await servers.waitForAnswer(({ role }) => role === "http" || role === "php");
    if (options.updateStatus) this.updateSiteStatus(site, "running");
    await this.#announceStart(servers);
    await routed;
  }

  /** Done when no site is starting any more, or when that takes long. */
  async #whenCalm(): Promise<void> {
    const allStarted = async () => {
      while (this.#startsUnderWay.size > 0) await Promise.allSettled(this.#startsUnderWay);
    };
    await Promise.race([allStarted(), delay(longestWaitForCalmMs, undefined, { ref: false })]);
  }

  /** The site works by now, so an add-on that fails must not stop it. */
  async #announceStart({ site, group }: SiteServers): Promise<void> {
    const { errorHandler, sendIPCEvent } = this.#services;
    try {
      sendIPCEvent("siteStarted", site);
      await HooksMain.doActions("siteStarted", site, [...group.processes]);
    } catch (error) {
      errorHandler.tell({
        title: `Uh-oh! The site "${site.name}" runs, but an add-on has failed.`,
        error,
      });
    }
  }

  /** Never fails, because sites work without it, only not under their domains. */
  async #restartRouter(): Promise<void> {
    const { errorHandler, router } = this.#services;
    try {
      await router?.restart();
    } catch (error) {
      errorHandler.tell({ title: "Uh-oh! Unable to restart the router.", error });
    }
  }

  #tellTemplateErrors({ name }: Site, errors: TemplateError[]): void {
    if (errors.length === 0) return;
    this.#services.errorHandler.tell({
      title: `Uh-oh! The site "${name}" has a faulty configuration template.`,
      text: `${errors.map(({ message }) => message).join("\n\n")}\n\nUntil it is corrected, the server keeps its earlier configuration.`,
      error: errors[0],
    });
  }

  /** `domains` is there when the site has moved to another port and with it to another address. */
  async #preparePorts(
    site: Site,
    useCheckPort: boolean,
  ): Promise<{ site: Site; domains?: { old: string; new: string } }> {
    const { ports, vuzererorServices } = this.#services;
    const requests = calculatePortRequests(vuzererorServices.getSiteServices(site));
    const withPorts = Object.keys(requests).length > 0 ? await ports.allocatePorts(site, requests) : site;
    if (!useCheckPort) return { site: withPorts };
    return await ports.checkAndReplaceUnavailablePorts(withPorts);
  }

  #createFolders(site: Site): void {
    for (const { logsPath, runPath, configPath } of this.#services.vuzererorServices.getSiteServices(site)) {
      for (const folder of [logsPath, runPath, configPath].filter(Boolean)) mkdirSync(folder, { recursive: true });
    }
  }

  /** Tells people why the site does not work. It stays as it is, so that they get to what still does. */
  #stall(site: Site, findReason: (servers: SiteServers) => Error | undefined): void {
    const { errorHandler, siteQueue } = this.#services;
    const report = async () => {
      // The site may have been stopped while this waited. A server that can't run at all fails several times.
      const servers = this.#startedSites.get(site.id);
      const error = servers && findReason(servers);
      if (this.#isEnding || !error || this.getSiteStatus(site) === "stalled") return;
      this.updateSiteStatus(site, "stalled");
      errorHandler.tell({ title: `Uh-oh! The site "${site.name}" does not work.`, error });
    };
    void siteQueue.runOutside(() => siteQueue.run(site.id, report));
  }

  async #stopGroup(siteId: string): Promise<void> {
    const servers = this.#startedSites.get(siteId);
    if (!servers) return;
    await servers.stop();
    this.#startedSites.delete(siteId);
  }

  /**
   * In the background: a site whose package was missing moves to the version that came in its place. People are told if
   * none came.
   */
  #swapToDownloadedServices(site: Site): void {
    const { sendIPCEvent, siteQueue, vuzererorServices } = this.#services;
    const swap = async () => {
      const items = await vuzererorServices.maybeDownload(site);
      const versions = new Map(items.map(({ label }) => label.toLowerCase().split(" ") as [string, string]));
      let isSwapping = false;
      for (const [name, binVersion] of versions) {
        const request = [site.id, name, binVersion].join(" ");
        if (this.#requestedSwaps.has(request)) continue;
        this.#requestedSwaps.add(request);
        isSwapping = true;
        const role = VuzererorServiceSharedUtils.getRoleByServiceName(name);
        sendIPCEvent("SiteProvisionerService:swapServiceMain", site, role, name, binVersion);
      }
      return isSwapping;
    };
    void siteQueue
      .runOutside(swap)
      .catch((error: unknown) => {
        this.#logger.warn("Missing services were not downloaded.", { error });
        return false;
      })
      .then((isSwapping) => isSwapping || this.#stall(site, () => findMissingServer(this.#services, site)));
  }

  #listSiteIds(): string[] {
    try {
      return Object.keys(this.#services.siteData.getSites());
    } catch {
      // Otherwise the application could not even quit.
      return [...new Set([...this.#statuses.keys(), ...this.#startedSites.keys()])];
    }
  }

  /** Running sites can be stopped even while the registry can't be read. */
  findSiteToStop(id: string): Site {
    try {
      return findSite(this.#services.siteData, id);
    } catch (error) {
      const started = this.#startedSites.get(id);
      if (!started) throw error;
      return started.site;
    }
  }
}

function listPorts({ services }: Site): number[] {
  return Object.values(services).flatMap(({ ports }) => Object.values(ports ?? {}).flat());
}

/** Runs an operation on all sites at the same time, and gives the failures in the order of the sites. */
async function forEachSite(siteIds: string[], operation: (id: string) => Promise<void>): Promise<unknown[]> {
  const results = await Promise.allSettled(siteIds.map(async (id) => operation(id)));
  return results.flatMap((result) => (result.status === "rejected" ? [result.reason as unknown] : []));
}

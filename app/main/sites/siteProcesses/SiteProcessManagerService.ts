import { mkdirSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import { readSettings } from "../../../shared/constants/settings.ts";
import type { SiteServiceRole } from "../../../shared/constants/siteRecords.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import { waitForStrayProcesses } from "./strayProcesses/strayProcesses.ts";
import { turnToSpawn } from "../../../node/turnToSpawn.ts";
import { Process } from "../../platform/processes/Process.ts";
import { ProcessGroup } from "../../platform/processes/ProcessGroup.ts";
import type { Services } from "../../platform/serviceContainer/Services.ts";
import type { VuzererorService } from "../vuzererorServices/VuzererorService.ts";
import { calculatePortRequests } from "./calculatePortRequests.ts";
import { findSite } from "../registry/findSite.ts";
import { isListening } from "./isListening.ts";
import { requireSiteFolder } from "./requireSiteFolder.ts";
import { createSiteProcessesResolvers, siteProcessesTypeDefs, siteStatusTopic } from "./siteProcessesSchema.ts";

type Collaborators = Pick<
  Services,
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
  Partial<Pick<Services, "graphql" | "router">>;

/** A member that is missing counts as false. */
interface StopOptions {
  dumpDatabase?: boolean;
  updateStatus?: boolean;
}

const stopWhole: StopOptions = { dumpDatabase: true, updateStatus: true };

/** After this time a program that still runs is only slow, not broken. */
const answerTimeoutMs = 10_000;

type StartOption = "updateStatus" | "compileConfigs" | "restartRouter" | "useCheckPort";

interface StartedSite {
  site: Site;
  group: ProcessGroup;
  isDatabaseUp: boolean;
  /** Done when nothing runs any more. */
  end?: Promise<void>;
}

/** Starts and stops the servers of sites, and knows how every site is doing. */
export class SiteProcessManagerService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** As they were last set, by the sites' ids. */
  readonly #statuses = new Map<string, SiteStatus>();
  readonly #startedSites = new Map<string, StartedSite>();
  /** A failed swap starts the site again, and that start must not ask for the same swap once more. */
  readonly #requestedSwaps = new Set<string>();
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
    addIpcAsyncListener("stopSite", (site) => this.stop(new Site(site)));
    addIpcAsyncListener("stopSites", (siteIds) => this.stopSites(siteIds));
    addIpcAsyncListener("restartSite", (site) => this.restart(new Site(site)));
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
    const site = this.#services.siteData.getSite(siteId);
    this.#statuses.set(siteId, status);
    if (site) this.#services.graphql?.pubsub.publish(siteStatusTopic, Object.assign(site, { status }));
  }

  getSiteStatus(site: Pick<Site, "id">): SiteStatus {
    return this.#statuses.get(site.id) ?? (this.hasRunningProcess(site) ? "running" : "halted");
  }

  /** Of all sites in the registry, by their ids. */
  getSiteStatuses(): Record<string, SiteStatus> {
    const sites = Object.values(this.#services.siteData.getSites());
    return Object.fromEntries(sites.map((site) => [site.id, this.getSiteStatus(site)]));
  }

  hasRunningProcess({ id }: Pick<Site, "id">, processName?: string): boolean {
    const processes = this.#startedSites.get(id)?.group.processes ?? [];
    return processes.some(
      ({ name, childProcess }) => childProcess?.pid !== undefined && (!processName || name === processName),
    );
  }

  /** The process ends with the site. */
  attachProcess({ id }: Pick<Site, "id">, process: Process): void {
    const started = this.#startedSites.get(id);
    if (!started || started.end) throw new Error("Site is not running. Cannot attach process to site process group.");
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
   * Of all services, `start` waits for the database only. This waits until another one answers, and fails when its program
   * has been given up.
   */
  async waitForService({ id }: Pick<Site, "id">, serviceName: string): Promise<void> {
    const { site, group } = this.#startedSites.get(id)!;
    const { label, logsPath, port, socket } = this.#services.vuzererorServices.getSiteService(site, serviceName)!;
    const place = socket ?? port;
    const endMs = performance.now() + answerTimeoutMs;
    while (place && performance.now() < endMs && !(await isListening(place))) {
      if (group.processes.some(({ errored }) => errored)) {
        throw new Error(`${label} does not run. Its log is in ${logsPath}.`);
      }
      await delay(20);
    }
  }

  async startSites(siteIds: string[]): Promise<void> {
    const failures = await this.#forEach(siteIds, (site) => this.start(site, true, true, false));
    await this.#services.router?.restart();
    if (failures.length > 0) throw failures[0];
  }

  async stop(site: Site, { dumpDatabase, updateStatus }: StopOptions = stopWhole): Promise<void> {
    const { sendIPCEvent, siteDatabase, siteQueue } = this.#services;
    await siteQueue.run(site.id, async () => {
      const status = this.getSiteStatus(site);
      sendIPCEvent("siteStopped:before", site);
      if (updateStatus) this.updateSiteStatus(site, "stopping");
      if (status !== "halted" && dumpDatabase) {
        await siteDatabase
          .dump(site)
          .catch((error: unknown) => this.#logger.error("Unable to dump database.", { error }));
      }
      await this.#stopGroup(site.id);
      if (updateStatus) this.updateSiteStatus(site, "halted");
      sendIPCEvent("siteStopped", site);
      siteQueue
        .runOutside(() => HooksMain.doActions("siteStopped", site))
        .catch((error: unknown) => this.#logger.warn("An add-on failed after the site had stopped.", { error }));
    });
  }

  async stopSites(siteIds: string[], options?: StopOptions): Promise<void> {
    const failures = await this.#forEach(siteIds, (site) => this.stop(site, options));
    await this.#services.router?.restart();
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
    const failures = await this.#forEach(siteIds, (site) => this.restart(site, false));
    for (const error of failures) this.#logger.error("Unable to restart site.", { error });
    await this.#services.router?.restart();
  }

  async stopAllSites(options?: StopOptions): Promise<void> {
    this.#services.analyticsV2.trackEventWithStatus("v2_site_stop_all")("start");
    const failures = await this.#forEach([...this.#startedSites.keys()], (site) => this.stop(site, options));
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
        await this.#start(site, options);
      } catch (error) {
        await this.#stopGroup(id);
        this.updateSiteStatus(site, "halted");
        onFailure?.(error);
        throw error;
      }
    });
  }

  async #start(storedSite: Site, options: Record<StartOption, boolean>): Promise<void> {
    const { addDirenv, changeSiteDomain, configTemplates, router, setWpConfigEnvironmentType } = this.#services;
    const { sendIPCEvent, sitesOrganization, userData, vuzererorServices } = this.#services;
    const siteId = storedSite.id;
    requireSiteFolder(storedSite);
    if (options.updateStatus) this.updateSiteStatus(storedSite, "starting");
    // A database left over from an earlier run would keep the data locked.
    await waitForStrayProcesses();
    sitesOrganization.saveSortData({ siteId, sortData: { siteLastStartedTimestamp: Date.now() } });
    this.#swapToDownloadedServices(storedSite);
    sendIPCEvent("clearSiteBanner", { siteID: siteId, id: "missing-service" });
    await this.#stopGroup(siteId);

    const { site, domains } = await this.#preparePorts(storedSite, options.useCheckPort);
    if (options.compileConfigs) await configTemplates.compileServiceConfigs(site);
    this.#createFolders(site);
    const started: StartedSite = { site, group: new ProcessGroup([]), isDatabaseUp: false };
    this.#startedSites.set(siteId, started);
    await this.#startServices(started, (role) => role === "db");
    await this.#startServices(started, (role) => role !== "db" && Boolean(role));

    if (globalThis.localhostRouting && domains?.new) await changeSiteDomain.change(site, domains);
    const { enabled: usesDirenv } = readSettings(userData, "direnv-support");
    await Promise.all([this.#waitForDatabase(started), usesDirenv && addDirenv(site, vuzererorServices, this.#logger)]);
    await Promise.all([
      setWpConfigEnvironmentType(site),
      // Services without a role, such as the mail catcher, would only have slowed the database down.
      this.#startServices(started, (role) => !role),
    ]);
    if (options.updateStatus) this.updateSiteStatus(site, "running");
    sendIPCEvent("siteStarted", site);
    await HooksMain.doActions("siteStarted", site, [...started.group.processes]);
    if (options.restartRouter) await router?.restart();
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
    const checked = await ports.checkAndReplaceUnavailablePorts(withPorts);
    await this.#waitForHttpPort(checked.site);
    return checked;
  }

  /** Behind the router a site stays on its port. A server that an earlier run has left there ends in a moment. */
  async #waitForHttpPort({ httpPort }: Site): Promise<void> {
    const startMs = performance.now();
    while (httpPort && (await this.#services.ports.getAvailablePort([], httpPort)) !== httpPort) {
      if (performance.now() - startMs > 5000)
        throw new Error(`The site's port ${httpPort} is used by another program.`);
      await delay(100);
    }
  }

  #createFolders(site: Site): void {
    for (const { logsPath, runPath, configPath } of this.#services.vuzererorServices.getSiteServices(site)) {
      for (const folder of [logsPath, runPath, configPath].filter(Boolean)) mkdirSync(folder, { recursive: true });
    }
  }

  async #startServices(started: StartedSite, isWanted: (role: SiteServiceRole | undefined) => boolean): Promise<void> {
    const { site, group } = started;
    for (const service of this.#services.vuzererorServices.getSiteServices(site)) {
      const role = site.getService(service.serviceName)?.role;
      if (!isWanted(role)) continue;
      for (const options of service.start()) {
        await turnToSpawn();
        if (this.#isEnding) throw new Error("The application is quitting.");
        const onError = (standardError: string) => {
          options.onError?.(standardError);
          // Without its mail catcher, for example, a site still works.
          if (role) this.#reportDeadServer(started, service);
        };
        group.attachProcess(new Process({ ...options, onError }));
      }
    }
  }

  /** The site stays as it is, so that people get to what still works. */
  #reportDeadServer(started: StartedSite, { label, logsPath }: VuzererorService): void {
    const { errorHandler, siteQueue } = this.#services;
    const { site, group } = started;
    const report = async () => {
      // The site may have been stopped while this waited. A server that can't run at all fails several times.
      const isOver = this.#isEnding || this.#startedSites.get(site.id) !== started;
      const isDead = group.processes.some(({ errored }) => errored);
      if (isOver || !isDead || this.getSiteStatus(site) === "stalled") return;
      this.updateSiteStatus(site, "stalled");
      errorHandler.tell({
        title: `Uh-oh! The site "${site.name}" does not work.`,
        error: new Error(`${label} does not run. Its log is in ${logsPath}.`),
      });
    };
    void siteQueue.runOutside(() => siteQueue.run(site.id, report));
  }

  /** A slow database may be repairing itself, so only one that has been given up ends the wait early. */
  async #waitForDatabase(started: StartedSite): Promise<void> {
    const { siteDatabase, vuzererorServices } = this.#services;
    const { site, group } = started;
    const service = vuzererorServices.getSiteServiceByRole(site, "db");
    if (!service) return;
    const [database] = group.processes;
    const answer = siteDatabase.waitForDB(site);
    let isUp: boolean | undefined;
    while (isUp === undefined) {
      isUp = await Promise.race([answer, delay(200, undefined)]);
      if (isUp === undefined && database?.errored) {
        throw new Error(`${service.label} does not run. Its log is in ${service.logsPath}.`);
      }
    }
    if (!isUp) throw new Error(`${service.label} does not answer. Its log is in ${service.logsPath}.`);
    started.isDatabaseUp = true;
  }

  async #stopGroup(siteId: string): Promise<void> {
    const started = this.#startedSites.get(siteId);
    if (!started) return;
    // The application may quit just when a failed start is being cleaned up.
    started.end ??= this.#endServers(started);
    await started.end;
    this.#startedSites.delete(siteId);
  }

  async #endServers({ site, group, isDatabaseUp }: StartedSite): Promise<void> {
    const [database] = group.processes;
    // MariaDB hangs for good when it is told to stop while it starts up.
    if (!isDatabaseUp && database?.childProcess?.pid) {
      await Promise.race([this.#services.siteDatabase.waitForDB(site).catch(() => false), delay(3000)]);
    }
    await group.stopAll();
  }

  /** In the background: a site whose package was missing moves to the version that came in its place. */
  #swapToDownloadedServices(site: Site): void {
    const { sendIPCEvent, siteQueue, vuzererorServices } = this.#services;
    const swap = async () => {
      const items = await vuzererorServices.maybeDownload(site);
      const versions = new Map(items.map(({ label }) => label.toLowerCase().split(" ") as [string, string]));
      for (const [name, binVersion] of versions) {
        const request = [site.id, name, binVersion].join(" ");
        if (this.#requestedSwaps.has(request)) continue;
        this.#requestedSwaps.add(request);
        const role = VuzererorServiceSharedUtils.getRoleByServiceName(name);
        sendIPCEvent("SiteProvisionerService:swapServiceMain", site, role, name, binVersion);
      }
    };
    siteQueue
      .runOutside(swap)
      .catch((error: unknown) => this.#logger.warn("Missing services were not downloaded.", { error }));
  }

  /** Runs an operation on all sites at the same time, and gives the failures in the order of the sites. */
  async #forEach(siteIds: string[], operation: (site: Site) => Promise<void>): Promise<unknown[]> {
    const results = await Promise.allSettled(
      siteIds.map(async (siteId) => operation(findSite(this.#services.siteData, siteId))),
    );
    return results.flatMap((result) => (result.status === "rejected" ? [result.reason as unknown] : []));
  }
}

import { setTimeout as delay } from "node:timers/promises";
import type { SiteServiceRole } from "../../../shared/constants/siteRecords.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { isOwnServer, isTakenByOthers } from "../../../node/isOwnClient.ts";
import { Process } from "../../platform/processes/Process.ts";
import { ProcessGroup } from "../../platform/processes/ProcessGroup.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import type { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { finishCutImport } from "../siteDatabase/importSQLFile.ts";
import { isListening } from "./isListening.ts";
import { ServerError } from "./ServerError.ts";

/** After this time a program that still runs is only slow, not broken. */
const answerTimeoutMs = 10_000;

interface Server {
  service: VuzererorService;
  /** Services without a role, such as the mail catcher, are extras: the site works without them. */
  role: SiteServiceRole | undefined;
  process: Process;
}

interface Collaborators extends Pick<SitesFloor, "siteDatabase" | "vuzererorServices"> {
  /** Called when a program that the site needs can't run. */
  onDead: (servers: SiteServers) => void;
  /** Called when another one can't run. */
  onMissingExtra: (service: VuzererorService, error: ServerError) => void;
}

/** The servers of one site, from one start to its end. */
export class SiteServers {
  readonly site: Site;
  readonly group = new ProcessGroup([]);
  isDatabaseUp = false;
  readonly #services: Collaborators;
  readonly #servers: Server[] = [];
  #end: Promise<void> | undefined;

  constructor(site: Site, services: Collaborators) {
    this.site = site;
    this.#services = services;
  }

  get isEnding(): boolean {
    return this.#end !== undefined;
  }

  hasRunningProcess(processName?: string): boolean {
    return this.group.processes.some((each) => isRunning(each) && (!processName || each.name === processName));
  }

  isDatabaseRunning(): boolean {
    const database = this.#servers.find(({ role }) => role === "db");
    return database !== undefined && isRunning(database.process);
  }

  /** With `startsAfter`, the programs wait for that, but this doesn't. */
  start(isWanted: (role: SiteServiceRole | undefined) => boolean, startsAfter?: Promise<unknown>): void {
    if (this.isEnding) throw new Error("The site's servers are ending.");
    for (const service of this.#services.vuzererorServices.getSiteServices(this.site)) {
      const role = this.site.getService(service.serviceName)?.role;
      if (!isWanted(role)) continue;
      for (const options of service.start()) {
        const onError = (standardError: string) => {
          options.onError?.(standardError);
          if (role) this.#services.onDead(this);
          else this.#services.onMissingExtra(service, new ServerError(service, "does not run", process.lastErrorLines));
        };
        const process: Process = new Process({ ...options, onError, startsAfter });
        this.group.attachProcess(process);
        this.#servers.push({ service, role, process });
      }
    }
  }

  /** Describes why the site doesn't work, if a program that it needs can't run. */
  findFailure(): ServerError | undefined {
    const dead = this.#servers.find(({ role, process }) => role && process.errored);
    return dead && new ServerError(dead.service, "does not run", dead.process.lastErrorLines);
  }

  /** A slow database may be repairing itself, so only one that has been given up ends the wait early. */
  async waitForDatabase(): Promise<void> {
    const { siteDatabase, vuzererorServices } = this.#services;
    const service = vuzererorServices.getSiteServiceByRole(this.site, "db");
    if (!service) return;
    const [database] = this.group.processes;
    const answer = siteDatabase.waitForDB(this.site);
    let isUp: boolean | undefined;
    while (isUp === undefined) {
      isUp = await Promise.race([answer, delay(200, undefined)]);
      if (isUp === undefined && database?.errored) {
        throw new ServerError(service, "does not run", database.lastErrorLines);
      }
    }
    if (!isUp) throw new ServerError(service, "does not answer");
    this.isDatabaseUp = true;
    await finishCutImport(siteDatabase, this.site, service);
  }

  /** Fails when the program of one of these servers has been given up. One that is only slow may still come. */
  async waitForAnswer(isWanted: (server: Server) => boolean): Promise<void> {
    const endMs = performance.now() + answerTimeoutMs;
    for (const { service, process } of this.#servers.filter(isWanted)) {
      const place = service.socket ?? service.port;
      while (place && performance.now() < endMs) {
        if (await isListening(place)) {
          if (typeof place === "string" || isOwnServer(place)) break;
          // Since the port was found free, another user has taken it, who would get whatever is meant for the site.
          if (isTakenByOthers(place)) throw new ServerError(service, "does not have its port");
          // Whoever has answered is gone: another user, or the program itself, which then starts again.
        }
        if (process.errored) throw new ServerError(service, "does not run", process.lastErrorLines);
        await delay(10);
      }
    }
  }

  /** The application may quit just when a failed start is being cleaned up, so this may be called twice. */
  async stop(): Promise<void> {
    this.#end ??= this.#stopAll();
    await this.#end;
  }

  async #stopAll(): Promise<void> {
    const [database] = this.group.processes;
    // MariaDB hangs for good when it is told to stop while it starts up.
    if (!this.isDatabaseUp && database && isRunning(database)) {
      await Promise.race([this.#services.siteDatabase.waitForDB(this.site).catch(() => false), delay(3000)]);
    }
    await this.group.stopAll();
  }
}

/** Also while it is being started. */
function isRunning({ childProcess, errored }: Process): boolean {
  return childProcess !== null && !errored;
}

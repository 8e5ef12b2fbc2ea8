import type { CliBulkResult, CliSite } from "../../../shared/cli/records.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { siteStatusText } from "../../../shared/helpers/siteStatusText.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { findMissingServer } from "../../sites/siteProcesses/findMissingServer.ts";
import { startableStatuses } from "../../sites/siteProcesses/startableStatuses.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { createSite, type CreateSiteCollaborators } from "./createSite.ts";
import { toCliSite, toCliSiteDetail } from "./toCliSite.ts";

export type CommandCollaborators = Pick<SitesFloor, "siteData" | "siteProcessManager" | "siteQueue"> &
  CreateSiteCollaborators;

/** The commands with a single answer. They do the same as the buttons in the window. */
export class CliCommands {
  readonly #services: CommandCollaborators;

  constructor(services: CommandCollaborators) {
    this.#services = services;
  }

  async run(cmd: string, [argument]: string[], flags: Record<string, unknown>): Promise<unknown> {
    switch (cmd) {
      case "list":
        return this.#list(flags);
      case "info": {
        const site = this.resolveSite(argument);
        return describe(site, this.#services.siteProcessManager.getSiteStatus(site), flags);
      }
      case "new":
        return await createSite(argument, flags, this.#services);
      case "start": {
        const site = this.resolveSite(argument);
        await this.#change(site, async (status) => {
          if (status === "running") return;
          await this.#services.siteProcessManager.start(site);
          // A start ends well without them, since the window shows how they are downloaded. Scripts would take the site for ready.
          const missing = findMissingServer(this.#services, site);
          if (missing) throw new Error(`Site "${site.name}" can't run yet. ${missing.message}`);
        });
        return { id: site.id, name: site.name, status: "starting", detour: this.#getDetour(site.id) };
      }
      case "stop": {
        const site = this.resolveSite(argument, this.#listSitesToStop());
        await this.#change(site, () => this.#services.siteProcessManager.stop(site));
        return { id: site.id, name: site.name, status: "stopping" };
      }
      case "start-all":
        return await this.#startAll();
      case "stop-all":
        return await this.#changeAll("stopped", ["running"], (ids) => this.#services.siteProcessManager.stopSites(ids));
      default:
        throw new Error(`Unknown command: ${cmd}`);
    }
  }

  /** Looks for the name first, then for the id. */
  resolveSite(nameOrId: string | undefined, sites = Object.values(this.#services.siteData.getSites())): Site {
    if (!nameOrId) throw new Error("A site name is required.");
    const site = sites.find(({ name }) => name === nameOrId) ?? sites.find(({ id }) => id === nameOrId);
    if (!site) throw new Error(`No site found matching "${nameOrId}".`);
    return site;
  }

  /** While the list of all sites can't be read, those that run can still be stopped. */
  #listSitesToStop(): Site[] {
    const { siteData, siteProcessManager } = this.#services;
    try {
      return Object.values(siteData.getSites());
    } catch (error) {
      const ids = Object.keys(siteProcessManager.getSiteStatuses());
      const running = ids.filter((id) => siteProcessManager.hasRunningProcess({ id }));
      if (running.length === 0) throw error;
      return running.map((id) => siteProcessManager.findSiteToStop(id));
    }
  }

  async #startAll(): Promise<CliBulkResult[]> {
    const results = await this.#changeAll("started", startableStatuses, (ids) =>
      this.#services.siteProcessManager.startSites(ids),
    );
    const sites = this.#services.siteData.getSites();
    return results.map((result) => {
      const site = sites[result.id];
      if (result.action !== "started" || !site) return result;
      const isMissingServers = findMissingServer(this.#services, site) !== undefined;
      return isMissingServers
        ? { ...result, action: "skipped", status: "stalled" }
        : { ...result, detour: this.#getDetour(site.id) };
    });
  }

  /** The start may have given the site another port. */
  #getDetour(siteId: string): string | undefined {
    const site = this.#services.siteData.getSites()[siteId];
    return site && this.#services.router.getDetour(site);
  }

  #list(flags: Record<string, unknown>): CliSite[] {
    const { siteData, siteProcessManager } = this.#services;
    const statuses = siteProcessManager.getSiteStatuses();
    return Object.values(siteData.getSites()).map((site) => describe(site, statuses[site.id] ?? "halted", flags));
  }

  /** Waits for its turn. Some operations don't use the queue, and only the site's status shows them. */
  async #change(site: Site, change: (status: SiteStatus) => Promise<void>): Promise<void> {
    const { siteProcessManager, siteQueue } = this.#services;
    await siteQueue.run(site.id, async () => {
      const status = siteProcessManager.getSiteStatus(site);
      if (status !== "running" && !startableStatuses.includes(status)) {
        throw new Error(`Site "${site.name}" is busy (${siteStatusText(status)}). Try again when that is done.`);
      }
      await change(status);
    });
  }

  async #changeAll(
    action: "started" | "stopped",
    changeableStatuses: SiteStatus[],
    change: (siteIds: string[]) => Promise<void>,
  ): Promise<CliBulkResult[]> {
    const { siteData, siteProcessManager } = this.#services;
    const statuses = siteProcessManager.getSiteStatuses();
    const sites = action === "stopped" ? this.#listSitesToStop() : Object.values(siteData.getSites());
    const results = sites.map(({ id, name }): CliBulkResult => {
      const status = statuses[id] ?? "halted";
      return changeableStatuses.includes(status) ? { id, name, action } : { id, name, action: "skipped", status };
    });
    const siteIds = results.filter((result) => result.action === action).map(({ id }) => id);
    if (siteIds.length > 0) await change(siteIds);
    return results;
  }
}

function describe(site: Site, status: string, { full }: Record<string, unknown>): CliSite {
  return full ? toCliSiteDetail(site, status) : toCliSite(site, status);
}

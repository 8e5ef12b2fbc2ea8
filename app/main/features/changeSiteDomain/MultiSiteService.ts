import { routerIpcEvents } from "../../../shared/ipc/ipcEvents.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { Services } from "../../platform/serviceContainer/Services.ts";
import { findSite } from "../../sites/registry/findSite.ts";

type Collaborators = Pick<Services, "addIpcAsyncListener" | "sendIPCEvent" | "siteData" | "siteQueue" | "wpCli">;

/** Keeps the addresses of a network's sites in its record. */
export class MultiSiteService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener, siteData } = this.#services;
    addIpcAsyncListener("multiSite:syncSubdomains", ({ id }) => this.syncSubdomains(findSite(siteData, id)));
  }

  /** Soon after, browsers find all sites of the network. */
  async syncSubdomains(site: Site): Promise<void> {
    const { sendIPCEvent, siteData, siteQueue, wpCli } = this.#services;
    await siteQueue.run(site.id, async () => {
      const output = await wpCli.run(site, ["site", "list", "--field=url"]);
      siteData.updateSite(site.id, { multiSiteDomains: output.trim().split(/\r?\n/) });
    });
    sendIPCEvent(routerIpcEvents.RESTART, true);
  }
}

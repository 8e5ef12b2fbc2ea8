import { toComparableDomain } from "../../../shared/helpers/toComparableDomain.ts";
import { routerIpcEvents } from "../../../shared/ipc/ipcEvents.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { findSite } from "../registry/findSite.ts";

type Collaborators = Pick<SitesFloor, "addIpcAsyncListener" | "sendIPCEvent" | "siteData" | "siteQueue" | "wpCli">;

/** Keeps the addresses of a network's sites in its record. */
export class MultiSiteService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener, siteData } = this.#services;
    addIpcAsyncListener("multiSite:syncSubdomains", ({ id }) => this.syncSubdomains(findSite(siteData, id), true));
  }

  /**
   * Soon after, browsers find all sites of the network. Those with a domain of their own stay at the live one unless the
   * user asks for them: an archive may name any domain, and the hosts file counts for all programs.
   */
  async syncSubdomains(site: Site, withForeignDomains = false): Promise<void> {
    const { sendIPCEvent, siteData, siteQueue, wpCli } = this.#services;
    await siteQueue.run(site.id, async () => {
      const output = await wpCli.run(site, ["site", "list", "--field=url"]);
      siteData.updateSite(site.id, {
        multiSiteDomains: output
          .trim()
          .split(/\r?\n/)
          .filter((address) => withForeignDomains || isBelow(URL.parse(address)?.host ?? "", site.host)),
      });
    });
    sendIPCEvent(routerIpcEvents.RESTART, true);
  }
}

const isBelow = (host: string, siteHost: string): boolean =>
  `.${host.toLowerCase()}`.endsWith(`.${toComparableDomain(siteHost)}`);

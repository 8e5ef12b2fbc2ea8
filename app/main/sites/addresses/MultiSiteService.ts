import { isInDomain } from "../../../shared/helpers/isInDomain.ts";
import { routerIpcEvents } from "../../../shared/ipc/ipcEvents.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { findSite } from "../registry/findSite.ts";

type Collaborators = Pick<
  SitesFloor,
  "addIpcAsyncListener" | "desktopShell" | "sendIPCEvent" | "siteData" | "siteQueue" | "wpCli"
>;

/** Keeps the addresses of a network's sites in its record. */
export class MultiSiteService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener, siteData } = this.#services;
    addIpcAsyncListener("multiSite:syncSubdomains", ({ id }) => this.#syncAll(findSite(siteData, id)));
  }

  /**
   * Soon after, browsers find the sites of the network. Those with a domain of their own stay at the live one: an archive
   * may name any domain, and the hosts file counts for all programs.
   */
  async syncSubdomains(site: Site): Promise<void> {
    await this.#services.siteQueue.run(site.id, async () => {
      const { own = [] } = await this.#listAddresses(site);
      this.#store(site, own);
    });
  }

  /** Also those with a domain of their own, if the user agrees. The site's queue does not wait for the answer. */
  async #syncAll(site: Site): Promise<void> {
    const { own = [], other = [] } = await this.#services.siteQueue.run(site.id, () => this.#listAddresses(site));
    const isAgreed = other.length > 0 && (await this.#askForDomains(site, other));
    this.#store(site, isAgreed ? [...own, ...other] : own);
  }

  async #listAddresses(site: Site): Promise<Partial<Record<"own" | "other", string[]>>> {
    const output = await this.#services.wpCli.run(site, ["site", "list", "--field=url"]);
    return Object.groupBy(output.trim().split(/\r?\n/), (address) =>
      isInDomain(URL.parse(address)?.host ?? "", site.host) ? "own" : "other",
    );
  }

  #store({ id }: Site, multiSiteDomains: string[]): void {
    const { sendIPCEvent, siteData } = this.#services;
    siteData.updateSite(id, { multiSiteDomains });
    sendIPCEvent(routerIpcEvents.RESTART, true);
  }

  async #askForDomains({ name }: Site, addresses: string[]): Promise<boolean> {
    const domains = new Set(addresses.flatMap((address) => URL.parse(address)?.hostname ?? []));
    const { response } = await this.#services.desktopShell.dialogs.showMessageBox(globalThis.mainWindow ?? null, {
      type: "question",
      title: "Other domains",
      message: `The network "${name}" also has sites under other domains:\n\n${[...domains].join("\n")}\n\nIf you add them, they lead to this network on this computer, and not to the live websites.`,
      buttons: ["Leave Them Out", "Add Them"],
      defaultId: 0,
      cancelId: 0,
    });
    return response === 1;
  }
}

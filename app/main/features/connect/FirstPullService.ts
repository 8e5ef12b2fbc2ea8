import type { TarnwellSiteEnvironment } from "../../../shared/constants/connect.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import type { NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import type { HostConnection } from "../../../shared/types/SiteJSON.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import type { TarnwellPullService } from "./tarnwell/TarnwellPullService.ts";
import type { VELPullService } from "./veltrane/VELPullService.ts";

type Collaborators = Pick<SitesFloor, "addIpcAsyncListener" | "addSite" | "errorHandler" | "siteData"> & {
  tarnwellPull: Pick<TarnwellPullService, "pullToSite">;
  velPull: Pick<VELPullService, "pull">;
};

/** Pulls everything into sites that are still empty. */
export class FirstPullService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener("firstPull:pull", (siteId) => this.pull(siteId));
    addIpcAsyncListener("firstPull:pullToNewSite", (newSite, connection) => this.pullToNewSite(newSite, connection));
  }

  /** Answers as soon as the site is there, or people know why it isn't. The pull follows by itself. */
  async pullToNewSite(newSite: NewSiteInfo, connection: HostConnection): Promise<void> {
    const { addSite, errorHandler } = this.#services;
    const tell = (error: unknown) => errorHandler.tell({ title: "Uh-oh! Unable to add site.", error });
    try {
      // Whatever becomes of the pull, people can try again. The files alone make no site then.
      const { id } = await addSite.addSiteForPull(newSite, { ...connection, database: true });
      this.pull(id, true).catch(tell);
    } catch (error) {
      tell(error);
    }
  }

  /** Pulls what the site is connected with. Answers like all pulls. */
  async pull(siteId: string, isNewSite = false): Promise<boolean> {
    const { siteData, tarnwellPull, velPull } = this.#services;
    const site = findSite(siteData, siteId);
    const [connection] = site.hostConnections ?? [];
    if (!connection?.remoteSiteId) throw new Error(`"${site.name}" is not connected with a remote site.`);
    const { hostId, remoteSiteEnv, remoteSiteId } = connection;
    const request = {
      includeSql: true,
      requiresProvisioning: isNewSite,
      // Later pushes and pulls begin with the files alone.
      connection: { ...connection, database: false },
    };
    if (hostId === HostId.VEL) {
      const environment = String(remoteSiteEnv);
      return await velPull.pull({ ...request, localSiteId: siteId, veltraneSiteId: remoteSiteId, environment });
    }
    return await tarnwellPull.pullToSite({
      ...request,
      localSite: site.toJSON(),
      tarnwellSiteID: remoteSiteId,
      environment: remoteSiteEnv as TarnwellSiteEnvironment,
      fullSync: true,
    });
  }
}

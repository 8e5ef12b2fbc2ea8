import type { HostId } from "../../../shared/constants/siteRecords.ts";
import { simpleSerialize } from "../../../shared/helpers/simpleSerialize.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import type { SiteJSON, SiteServices } from "../../../shared/types/SiteJSON.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { checkSite } from "./checkSite.ts";
import { copyJson } from "./copyJson.ts";
import { isRecord } from "./isRecord.ts";
import { repairSite } from "./repairSite.ts";
import { SiteRecords } from "./SiteRecords.ts";
import { createSiteResolvers, siteTypeDefs } from "./siteSchema.ts";
import { upgradeServices } from "./upgradeServices.ts";

type Collaborators = Pick<SitesFloor, "orvelLogger" | "userData" | "sendIPCEvent"> &
  Partial<Pick<SitesFloor, "errorHandler" | "graphql">>;

/**
 * The user's sites. The models that it hands out may be changed freely: only `addSite`, `updateSite` and `deleteSite`
 * change what is stored, and tell everyone.
 */
export class SiteDataService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #records: SiteRecords;
  readonly #readModels = new WeakMap<Readonly<SiteJSON>, Site>();

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "SiteDataService" });
    this.#records = new SiteRecords(services.userData, this.#logger, (error) =>
      services.errorHandler?.tell({
        title: "Uh-oh! Unable to read the list of sites.",
        text: `${describeReason(error)}\n\nYour sites are still there, with all their files and databases. Until the file is corrected, Orvel can only stop them.`,
        error,
      }),
    );
  }

  listen(): void {
    const { graphql } = this.#services;
    graphql?.registerGraphQLService("SiteDataService", siteTypeDefs, createSiteResolvers(this, graphql.pubsub));
  }

  /** By their ids. */
  getSites(): Record<string, Site> {
    return toModels(Object.fromEntries(this.#records.read()));
  }

  /** Much faster than `getSites`, but everyone gets the same models, so nobody may change them. */
  readSites(): readonly Readonly<Site>[] {
    return Array.from(this.#records.read().values(), (record) => {
      const model = this.#readModels.get(record) ?? new Site(record);
      this.#readModels.set(record, model);
      return model;
    });
  }

  getSite(siteID: string): Site | null {
    if (!siteID) throw new Error("getSite: siteID is falsey.");
    const site = this.#records.read().get(siteID);
    return site ? toModel(site) : null;
  }

  /** The first site whose member has exactly this value. It may be a derived one, such as `url`. */
  getSiteByProperty(property: string, value: unknown): Site | null {
    if (!property) throw new Error("getSiteByProperty: property is falsey.");
    if (!value) throw new Error("getSiteByProperty: value is falsey.");
    return Object.values(this.getSites()).find((site) => site[property as keyof Site] === value) ?? null;
  }

  /** Changes the site if there is one with this id. */
  addSite(siteID: string, site: Site | SiteJSON): void {
    if (!siteID) throw new Error("addSite: siteID is falsey.");
    this.#save(siteID, site);
  }

  /**
   * Stores the given members and keeps all others. Does nothing for an unknown id: work on a site that was deleted
   * meanwhile must not bring it back.
   */
  updateSite(siteID: string, site: Partial<SiteJSON>): void {
    if (!siteID) throw new Error("updateSite: siteID is falsey.");
    if (this.#records.read().has(siteID)) this.#save(siteID, site);
  }

  /** Takes away the site's record, and nothing of its files. */
  deleteSite(siteID: string): void {
    if (!siteID) throw new Error("deleteSite: siteID is falsey.");
    const sites = new Map(this.#records.read());
    if (!sites.delete(siteID)) return;
    this.#records.write(sites);
    this.emitSitesUpdate();
  }

  /** Stores what reads have repaired so far only for themselves. */
  reformatSites(): void {
    this.#records.write(this.#records.read());
  }

  /** Disconnects every site that is connected to this platform. */
  removeHostConnections(host: HostId): void {
    for (const [id, { hostConnections }] of this.#records.read()) {
      if (hostConnections?.some(({ hostId }) => hostId === host)) this.updateSite(id, { hostConnections: [] });
    }
  }

  upgradeServices(site: Partial<SiteJSON>): SiteServices {
    return upgradeServices(site);
  }

  emitSitesUpdate(sites: Record<string, SiteJSON> = Object.fromEntries(this.#records.read())): void {
    this.#services.sendIPCEvent("refreshSites", sites);
    const getSites = () => this.getSites();
    this.#services.graphql?.pubsub.publishPaced("sites_updated", {
      /** Read when the list is sent. An older one would bring back what has changed since. */
      get sitesUpdated() {
        return getSites();
      },
    });
  }

  /** Tells about the site as it is given, with members that its record does not hold. */
  emitSiteUpdate(site: Partial<SiteJSON> & { id: string; siteLastStartedTimestamp?: number }): void {
    const sites = this.#records.read();
    const updatedSite = { ...sites.get(site.id), ...site } as SiteJSON;
    this.#services.graphql?.pubsub.publish("site_updated", { siteUpdated: toModel(updatedSite) });
    this.emitSitesUpdate({ ...Object.fromEntries(sites), [site.id]: updatedSite });
  }

  #save(id: string, changes: Partial<SiteJSON>): void {
    // A member that is undefined is not there: it takes nothing away from the record.
    const members: unknown = simpleSerialize(changes);
    if (!isRecord(members)) throw new Error("A site has to be a record.");
    const sites = this.#records.read();
    const record = copyJson({ ...sites.get(id), ...members, id } as SiteJSON);
    checkSite(record, sites);
    repairSite(id, record, { userData: this.#services.userData, logger: this.#logger });
    // The model leaves out what is derived, which windows may send along.
    this.#records.write(new Map(sites).set(id, new Site(record).toJSON()));
    this.emitSiteUpdate({ id });
  }
}

function toModel(site: SiteJSON): Site {
  return new Site(copyJson(site));
}

function toModels(sites: Record<string, SiteJSON>): Record<string, Site> {
  return Object.fromEntries(Object.entries(sites).map(([id, site]) => [id, toModel(site)]));
}

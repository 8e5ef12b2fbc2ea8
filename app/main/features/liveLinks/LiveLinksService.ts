import { setTimeout as delay } from "node:timers/promises";
import { describeReason } from "../../../node/describeReason.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { LiveLinkSettings, LiveLinkState, TunnelRequest } from "../../../shared/types/LiveLink.ts";
import { gql } from "../../platform/graphql/gql.ts";
import type { AccountsFloor } from "../../accounts/AccountsFloor.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findSite } from "../../sites/registry/findSite.ts";
import { type Connection, LiveLink, LocalSiteError } from "./LiveLink.ts";
import type { LiveLinksMuPluginService } from "./LiveLinksMuPluginService.ts";
import { unlessAborted } from "../../../node/unlessAborted.ts";

type Collaborators = Pick<
  SitesFloor & AccountsFloor,
  | "addIpcAsyncListener"
  | "desktopShell"
  | "errorHandler"
  | "graphql"
  | "orvelHubAPI"
  | "orvelLogger"
  | "sendIPCEvent"
  | "siteData"
  | "siteProcessManager"
> & {
  liveLinksMuPlugin: LiveLinksMuPluginService;
};

interface LinkEnd {
  /** Of the site. */
  name: string;
  error: unknown;
}

const typeDefs = gql`
  type SiteLiveLinkSettings {
    subdomain: String
    basicAuthUsername: String
    basicAuthPassword: String
  }

  extend type Site {
    liveLinkSettings: SiteLiveLinkSettings
  }

  extend type Mutation {
    "Start Live Link for the specified site."
    startLiveLink(id: ID!): SiteLiveLinkSettings

    "Stop Live Link for the specified site."
    stopLiveLink(id: ID!): SiteLiveLinkSettings
  }
`;

/** Links that lose the same relay give up at nearly the same time. */
const gatheringMs = 1000;
const longestClosingMs = 30_000;
const betweenLooksMs = 250;

/** Shares running sites on public addresses. */
export class LiveLinksService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** By the ids of their sites. */
  readonly #links = new Map<string, LiveLink>();
  readonly #quitting = new AbortController();
  /** The ends of links that were open, of which people don't know yet. */
  readonly #ends: LinkEnd[] = [];

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "LiveLinksService" });
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell, graphql } = this.#services;
    addIpcAsyncListener("liveLinks:regenerateURL", (siteId) => this.regenerateURL(siteId));
    addIpcAsyncListener("liveLinks:updateAuth", (change) => this.updateAuth(change));
    addIpcAsyncListener("liveLinks:createTunnelRequest", (site) => this.createTunnelRequest(site));
    addIpcAsyncListener("liveLinks:getProcesses", () => this.getProcesses());
    addIpcAsyncListener("liveLinks:start", (site) => this.start(site));
    addIpcAsyncListener("liveLinks:stop", (site) => this.stop(site));
    // The second one is for links that somebody starts while their site is stopping.
    for (const event of ["siteStopped:before", "siteStopped"]) {
      desktopShell.messages.on(event, (_event, site: Pick<Site, "id">) => void this.stop(site));
    }
    graphql.registerGraphQLService("LiveLinksService", typeDefs, {
      Mutation: {
        startLiveLink: async (_parent: unknown, site: { id: string }) => {
          const link = await this.start(site);
          if (!link) throw new Error("The Live Link did not start.");
          return this.#getSettings(site.id);
        },
        stopLiveLink: async (_parent: unknown, site: { id: string }) => {
          await this.stop(site);
          return this.#getSettings(site.id);
        },
      },
    });
  }

  /** The addresses end with the process. */
  async onDestroy(): Promise<void> {
    this.#quitting.abort();
    await Promise.all([...this.#links.values()].map((link) => link.stop()));
  }

  /** Returns the link when it is open, or null if it did not open. People have been told why. */
  async start({ id }: Pick<Site, "id">): Promise<LiveLinkState | null> {
    const site = findSite(this.#services.siteData, id);
    const current = this.#links.get(id);
    const link = current?.isWanted ? current : this.#begin(site, current);
    await link.opened;
    return (link.isWanted && link.state) || null;
  }

  /** Done when the public address leads nowhere any more. */
  async stop({ id }: Pick<Site, "id">): Promise<void> {
    await this.#links.get(id)?.stop();
  }

  getProcesses(): Record<string, LiveLinkState> {
    return Object.fromEntries([...this.#links].flatMap(([id, { state }]) => (state ? [[id, state]] : [])));
  }

  /** Asks the hub for a public address: the one that the site had before, if nobody else has it now. */
  async createTunnelRequest({ id }: Pick<Site, "id">): Promise<TunnelRequest> {
    const settings = this.#getSettings(id);
    const hasAddress = !settings || settings.subdomain;
    const request = await this.#askHub(hasAddress ? settings : await this.#chooseAddress(id)).catch(
      async (error: unknown) => {
        if (!String(error).includes("The supplied domain name is not available.")) throw error;
        return await this.#askHub(await this.#chooseAddress(id));
      },
    );
    const { username, password } = request.auth.credentials;
    this.#saveSettings(id, {
      subdomain: request.subdomain.name,
      basicAuthUsername: username,
      basicAuthPassword: password,
    });
    return request;
  }

  /** Gives the site another public address for its next link. A failure is only logged. */
  async regenerateURL(siteId: string): Promise<void> {
    try {
      const settings = await this.#chooseAddress(siteId);
      // Somebody may have opened a link meanwhile, and shared its address. It has to be the same after a lost connection.
      if (this.#links.get(siteId)?.isWanted && this.#getSettings(siteId)?.subdomain) return;
      this.#saveSettings(siteId, settings);
    } catch (error) {
      this.#logger.error("The site could not get another public address.", { siteId, error });
    }
  }

  updateAuth({ siteId, username, password }: { siteId: string; username: string; password: string }): void {
    this.#saveSettings(siteId, {
      ...this.#getSettings(siteId),
      basicAuthUsername: username,
      basicAuthPassword: password,
    });
  }

  #begin(site: Site, earlier: LiveLink | undefined): LiveLink {
    const { liveLinksMuPlugin } = this.#services;
    const link = new LiveLink(
      {
        connect: (signal) => this.#connect(site.id, signal),
        cleanUp: async (closed) => {
          await liveLinksMuPlugin.remove(site);
          if (closed) await this.#waitUntilClosed(closed);
          if (this.#links.get(site.id) === link) this.#links.delete(site.id);
          this.#tellWindows();
        },
        onChange: () => this.#tellWindows(),
        tell: (error) => {
          const end = { name: site.name, error };
          if (link.state) this.#gatherEnd(end);
          else this.#tellEnds([end]);
        },
      },
      earlier,
    );
    this.#links.set(site.id, link);
    return link;
  }

  #gatherEnd(end: LinkEnd): void {
    this.#ends.push(end);
    if (this.#ends.length === 1) setTimeout(() => this.#tellEnds(this.#ends.splice(0)), gatheringMs).unref();
  }

  #tellEnds(ends: LinkEnd[]): void {
    const byReason = Map.groupBy(ends, ({ error }) => describeReason(error));
    const reasons = Array.from(byReason, ([reason, links]) => `${links.map(({ name }) => name).join(", ")}: ${reason}`);
    this.#services.errorHandler.tell({
      title: "Uh-oh! Could not start Live Link.",
      text: reasons.join("\n\n"),
      error: ends[0]!.error,
    });
  }

  async #connect(siteId: string, signal: AbortSignal): Promise<Connection> {
    const { liveLinksMuPlugin, siteData, siteProcessManager } = this.#services;
    this.#quitting.signal.throwIfAborted();
    if (!siteProcessManager.hasRunningProcess({ id: siteId })) throw new LocalSiteError();
    // The hub may take its time, and nobody who stops the link has to wait for that.
    const {
      auth,
      cluster_url: cluster,
      subdomain,
    } = await unlessAborted(this.createTunnelRequest({ id: siteId }), signal);
    const site = findSite(siteData, siteId);
    await liveLinksMuPlugin.add(site);
    const { openTunnel } = await import("./openTunnel.ts");
    const url = toPublicAddress(subdomain.name, cluster);
    const findHostname = followHostname(siteData, site);
    const { username, password } = auth.credentials;
    const tunnel = await openTunnel({
      url,
      username,
      password,
      port: HooksMain.applyFilters("liveLinksServiceStartPort", site.frontendPort!, site),
      get hostname() {
        return findHostname();
      },
      signal,
    });
    return { tunnel, url, username, password };
  }

  /** Where nobody answers, nobody gets through. */
  async #waitUntilClosed(url: URL): Promise<void> {
    const { signal } = this.#quitting;
    const { readStatus } = await import("./openTunnel.ts");
    const endMs = Date.now() + longestClosingMs;
    for (;;) {
      const status = await readStatus(url, signal).catch(() => 404);
      if (status === 404 || signal.aborted) return;
      if (Date.now() > endMs) {
        this.#logger.warn(`The Live Link still answers with the status ${status}.`);
        return;
      }
      await delay(betweenLooksMs);
    }
  }

  async #askHub(settings?: LiveLinkSettings): Promise<TunnelRequest> {
    if (!settings) return await this.#services.orvelHubAPI.createTunnelRequest();
    const { subdomain, basicAuthUsername: username, basicAuthPassword: password } = settings;
    const auth = { type: "basic", credentials: { username, password } } as const;
    return await this.#services.orvelHubAPI.createTunnelRequest({ generated: false, name: subdomain!, auth });
  }

  /** The settings with another address. The password comes with the first one, and stays. */
  async #chooseAddress(siteId: string): Promise<LiveLinkSettings> {
    const available = await this.#services.orvelHubAPI.getAvailableSubdomain();
    return { ...available, ...this.#getSettings(siteId), subdomain: available.subdomain };
  }

  #getSettings(siteId: string): LiveLinkSettings | undefined {
    return findSite(this.#services.siteData, siteId).liveLinkSettings;
  }

  #saveSettings(siteId: string, liveLinkSettings: LiveLinkSettings): void {
    this.#services.siteData.updateSite(siteId, { liveLinkSettings });
    this.#tellWindows();
  }

  #tellWindows(): void {
    this.#services.sendIPCEvent("liveLinks:refreshUIState");
  }
}

/**
 * Returns a function that gives the name by which the site's server knows it. Call it for each visitor, since the site can
 * get another domain while its link is open.
 */
function followHostname(siteData: Collaborators["siteData"], site: Site): () => string {
  let address = site.frontendUrl;
  let hostname = HooksMain.applyFilters("liveLinksServiceStartHostname", new URL(address).hostname, site);
  return () => {
    try {
      const current = siteData.getSite(site.id) ?? site;
      if (current.frontendUrl === address) return hostname;
      address = current.frontendUrl;
      hostname = HooksMain.tryFilters("liveLinksServiceStartHostname", new URL(address).hostname, current);
    } catch {
      // While the list of sites is damaged, of which people know, visitors still get through.
    }
    return hostname;
  };
}

/** Both names come from the hub, and must not become another part of the address. */
function toPublicAddress(name: string, cluster: string): URL {
  const host = `${name}.${cluster}`;
  if (!/^[\w-]+(\.[\w-]+)+(:\d+)?$/.test(host))
    throw new Error(`The hub has given an address that can't be: "${host}".`);
  return new URL(`https://${host}`);
}

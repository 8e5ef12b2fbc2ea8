import type { AnalyticsProperties } from "../../../shared/analytics/AnalyticsV2API.ts";
import { ConnectDirection } from "../../../shared/constants/connect.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { ConnectHistoryEvent } from "../../../shared/types/ConnectHistoryEvent.ts";
import type { HostConnection } from "../../../shared/types/SiteJSON.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import { unlessAborted } from "../../../node/unlessAborted.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { TransferCancellation } from "./Cancellation.ts";
import type { ConnectHistoryService } from "./ConnectHistoryService.ts";
import { showTransfer } from "./showTransfer.ts";
import { describeFailedTransfer, tellTransferEnd } from "./tellTransferEnd.ts";

export type TransferServices = Pick<
  SitesFloor,
  | "addSite"
  | "analyticsV2"
  | "desktopShell"
  | "orvelLogger"
  | "sendIPCEvent"
  | "siteChanges"
  | "siteData"
  | "siteProcessManager"
  | "siteProgress"
  | "siteQueue"
> & { connectHistory: ConnectHistoryService };

export interface TransferRequest {
  site: Site;
  hostId: HostId;
  direction: ConnectDirection;
  /** What the site shows until the steps show more. */
  status: SiteStatus;
  /**
   * What the site remembers, but only if the transfer works: otherwise people would push by mistake what it still has to a site
   * that has nothing to do with it.
   */
  connection?: HostConnection | undefined;
  /** Whether the site was made for this pull. Then it goes again if people cancel. */
  isForNewSite?: boolean | undefined;
  /** Tells people why the transfer has failed, and what that has left. */
  tellFailure: (error: unknown, outcome: string) => void;
  /** Of a push: what it has left on the platform. */
  describeOutcome?: () => string;
}

/** What people read of a transfer that has worked. */
export interface TransferEnd {
  message: string;
  /** For the history. If it is missing, whoever has asked for the transfer makes the entry. */
  event?: Pick<ConnectHistoryEvent, "environment" | "remoteInstallName"> | undefined;
}

const startLimitMs = 5 * 60_000;

/** In usage events. */
const pullNames = { [HostId.VEL]: "pull from VEL", [HostId.TARNWELL]: "pull from Tarnwell" };

/** What a transfer is to change depends on what the one before it has left. */
const turns = new KeyedLock();

/** A push or pull, from the request to its end, whatever becomes of the window that has asked for it. */
export class SiteTransfer {
  /** Ends when the steps begin to change something. */
  readonly cancellation: TransferCancellation;
  readonly #services: TransferServices;
  readonly #request: TransferRequest;
  readonly #logger: Logger;
  #recordUsage = (_status: string): void => {};
  #hasBegun = false;

  constructor(services: TransferServices, request: TransferRequest) {
    this.#services = services;
    this.#request = request;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "SiteTransfer" });
    this.cancellation = new TransferCancellation(services, request.site.id, request.direction);
  }

  /**
   * Takes the steps as soon as the site runs. Answers whether they have worked; by then people have been told. The steps give
   * nothing if they have told people themselves what has to be done first.
   */
  async run(steps: (transfer: SiteTransfer) => Promise<TransferEnd | undefined>): Promise<boolean> {
    const { id } = this.#request.site;
    // The banners of the last transfer would seem to be about this one.
    this.#services.sendIPCEvent("clearConnectBanners", id);
    using cancellation = this.cancellation;
    return await turns.run(id, async () => {
      this.#expectEnd("Nothing has been transferred.");
      try {
        const end = await this.#take(steps);
        this.#expectEnd(undefined);
        this.#recordUsage(end ? "success" : "failure");
        if (end) this.#tellSuccess(end);
        return end !== undefined;
      } catch (error) {
        // Nobody reads a banner while the application quits.
        if (!globalThis.quitFlags.willQuitApp) this.#expectEnd(undefined);
        this.#recordUsage("failure");
        if (cancellation.signal.aborted) await this.#endCancelled();
        else this.#request.tellFailure(error, this.#describeOutcome());
        return false;
      }
    });
  }

  /** Begins the usage event, as soon as it is known what there is to tell. */
  trackUsage(properties: AnalyticsProperties): void {
    this.#recordUsage = this.#services.analyticsV2.trackEventWithStatus(
      `v2_connect_${this.#request.direction}`,
      properties,
    );
    this.#recordUsage("start");
  }

  /**
   * To be called before anything changes: from here on, there is no way back. Throws if people have cancelled by now. The
   * outcome is what people read when a crash cuts a push short, unless somebody else tells them. A pull is undone then.
   */
  beginChange(outcome = ""): void {
    this.cancellation.end();
    if (this.#request.direction === ConnectDirection.PUSH) this.#expectEnd(outcome);
  }

  /** To be called within a pull's change of the site, so that the site gets both or neither. A push needs no call. */
  connect(): void {
    const { connection, site } = this.#request;
    // After a crash from here on, the site has all that is new, or people are told that it was put back.
    this.#expectEnd(undefined);
    if (connection) this.#services.siteData.updateSite(site.id, { hostConnections: [connection] });
  }

  async #take(steps: (transfer: SiteTransfer) => Promise<TransferEnd | undefined>): Promise<TransferEnd | undefined> {
    const { direction, site, status } = this.#request;
    await this.cancellation.unlessCancelled(this.#waitUntilRunning());
    this.#hasBegun = true;
    this.cancellation.offer(this.#services, site.id);
    return await showTransfer(this.#services, site, status, async () => {
      const end = await steps(this);
      // Before the site looks ready, since people may quit then.
      if (end && direction === ConnectDirection.PUSH) this.#rememberTarget();
      if (end?.event) this.#storeEvent(end.event);
      return end;
    });
  }

  /** Says what people read if the application ends now. */
  #expectEnd(outcome: string | undefined): void {
    const { direction, hostId, site } = this.#request;
    const failure = { siteId: site.id, hostId, direction, reason: `Orvel ended before the ${direction} did.` };
    try {
      const banner = outcome === undefined ? undefined : describeFailedTransfer({ ...failure, outcome });
      this.#services.connectHistory.expectFailure(site.id, banner);
    } catch (error) {
      this.#logger.warn(`It was not noted how far a ${direction} is.`, { siteId: site.id, error });
    }
  }

  async #waitUntilRunning(): Promise<void> {
    const { siteProcessManager, siteQueue } = this.#services;
    const { site } = this.#request;
    if (siteProcessManager.getSiteStatus(site) === "running") return;
    const limit = AbortSignal.timeout(startLimitMs);
    const start = siteQueue.run(site.id, async () => {
      limit.throwIfAborted();
      if (!siteProcessManager.hasRunningProcess(site)) await siteProcessManager.start(site);
    });
    try {
      await unlessAborted(start, limit);
    } catch (error) {
      this.#logger.warn("A transfer has not begun, because its site doesn't run.", { siteId: site.id, error });
      const problem = limit.aborted ? "took too long to start" : "did not start";
      throw new Error(`"${site.name}" ${problem}. Nothing has been transferred.`);
    }
  }

  /** What the platform has by now is there, whether the site remembers it or not. */
  #rememberTarget(): void {
    try {
      this.connect();
    } catch (error) {
      this.#logger.warn("A site doesn't remember where it was pushed.", { siteId: this.#request.site.id, error });
    }
  }

  #storeEvent(event: NonNullable<TransferEnd["event"]>): void {
    const { direction, site } = this.#request;
    try {
      this.#services.connectHistory.storeEvent(site.id, { ...event, direction, timestamp: Date.now() });
    } catch (error) {
      this.#logger.warn(`A ${direction} is missing in the history.`, { siteId: site.id, error });
    }
  }

  #tellSuccess({ message }: TransferEnd): void {
    const { analyticsV2, sendIPCEvent } = this.#services;
    const { direction, hostId, site } = this.#request;
    if (direction === ConnectDirection.PULL) {
      analyticsV2.trackEvent("v2_site_new_start_flow", { flow: pullNames[hostId] });
      sendIPCEvent("sitePulled", site);
    }
    sendIPCEvent("refreshSiteVersions");
    tellTransferEnd(this.#services, {
      siteID: site.id,
      ...(direction === ConnectDirection.PULL
        ? { id: "site-pulled", title: "Pull complete!" }
        : { id: "site-pushed", title: "Push complete!" }),
      message,
    });
  }

  #describeOutcome(): string {
    const { describeOutcome, site } = this.#request;
    if (!this.#hasBegun) return "";
    if (describeOutcome) return describeOutcome();
    // Otherwise people have been told already where its old content is.
    return this.#services.siteChanges.isWhole(site) ? "Your site on this computer is as it was before." : "";
  }

  async #endCancelled(): Promise<void> {
    const { addSite, analyticsV2 } = this.#services;
    const { hostId, isForNewSite, site } = this.#request;
    if (!isForNewSite) return;
    analyticsV2.trackEvent("v2_site_new_cancel_flow", { flow: pullNames[hostId] });
    if (this.cancellation.isFromWindow) await addSite.removeSiteForPull(site);
  }
}

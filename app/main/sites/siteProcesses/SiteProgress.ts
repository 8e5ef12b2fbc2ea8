import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { SiteMessage } from "../../../shared/types/SiteMessage.ts";
import type { SitesFloor } from "../SitesFloor.ts";

type Label = SiteMessage | string;
type CancelButton = Pick<SiteMessage, "showCancel" | "cancelText" | "onCancelIPCEvent">;

/** What a site showed before some work on it began. */
interface Earlier {
  status: SiteStatus;
  label: Label | undefined;
}

/** Shows on a site what is being done with it. */
export class SiteProgress {
  readonly #services: Pick<SitesFloor, "sendIPCEvent" | "siteProcessManager">;
  /** What is on the sites now, by their ids. */
  readonly #labels = new Map<string, Label>();
  /** By the sites' ids. */
  readonly #cancelButtons = new Map<string, CancelButton>();
  /** An entry for each piece of work in progress, the latest last, by the sites' ids. */
  readonly #ongoing = new Map<string, Earlier[]>();

  constructor(services: Pick<SitesFloor, "sendIPCEvent" | "siteProcessManager">) {
    this.#services = services;
  }

  /**
   * Until the task ends, the site has this status and label. Then it gets back those that it had before, unless the task
   * has left it in another status.
   */
  async during<Result>(
    siteId: string,
    status: SiteStatus,
    label: Label | undefined,
    task: () => Promise<Result>,
  ): Promise<Result> {
    const end = this.begin(siteId, status, label);
    try {
      return await task();
    } finally {
      end();
    }
  }

  /** For work that begins and ends in different places. Gives what ends it. */
  begin(siteId: string, status: SiteStatus, label: Label | undefined): () => void {
    const { sendIPCEvent, siteProcessManager } = this.#services;
    const getStatus = () => siteProcessManager.getSiteStatus({ id: siteId });
    const earlier: Earlier = { status: getStatus(), label: this.#labels.get(siteId) };
    const ongoing = this.#ongoing.get(siteId) ?? [];
    this.#ongoing.set(siteId, ongoing);
    ongoing.push(earlier);
    sendIPCEvent("updateSiteStatus", siteId, status);
    this.show(siteId, label);
    return () => {
      const next = ongoing[ongoing.indexOf(earlier) + 1];
      ongoing.splice(ongoing.indexOf(earlier), 1);
      if (next) {
        // An export, say, may end while WordPress is being updated. The update then puts back what was before both.
        next.label = earlier.label;
        if (next.status === status) next.status = earlier.status;
        return;
      }
      this.show(siteId, earlier.label);
      if (getStatus() === status) sendIPCEvent("updateSiteStatus", siteId, earlier.status);
    };
  }

  /** Adds the button to everything that the site shows until the returned function is called. */
  offerCancel(siteId: string, button: CancelButton): () => void {
    this.#cancelButtons.set(siteId, button);
    return () => this.#cancelButtons.delete(siteId);
  }

  /** The next step of what is being done. Without a label, windows show none. */
  show(siteId: string, label: Label | undefined): void {
    if (label) this.#labels.set(siteId, label);
    else this.#labels.delete(siteId);
    const message = typeof label === "string" ? { label, stripes: true } : label;
    const shown = message ? { ...message, ...this.#cancelButtons.get(siteId) } : null;
    this.#services.sendIPCEvent("updateSiteMessage", siteId, shown);
  }
}

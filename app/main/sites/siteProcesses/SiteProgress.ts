import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { SiteMessage } from "../../../shared/types/SiteMessage.ts";
import type { Services } from "../../platform/serviceContainer/Services.ts";

type Label = SiteMessage | string;

/** Shows on a site what is being done with it. */
export class SiteProgress {
  readonly #services: Pick<Services, "sendIPCEvent" | "siteProcessManager">;
  /** What is on the sites now, by their ids. */
  readonly #labels = new Map<string, Label>();

  constructor(services: Pick<Services, "sendIPCEvent" | "siteProcessManager">) {
    this.#services = services;
  }

  /**
   * Until the task ends, the site has this status and label. Then it gets back those that it had before, unless the task
   * has left it in another status.
   */
  async during<Result>(siteId: string, status: SiteStatus, label: Label, task: () => Promise<Result>): Promise<Result> {
    const end = this.begin(siteId, status, label);
    try {
      return await task();
    } finally {
      end();
    }
  }

  /** For work that begins and ends in different places. Gives what ends it. */
  begin(siteId: string, status: SiteStatus, label: Label): () => void {
    const { sendIPCEvent, siteProcessManager } = this.#services;
    const earlierStatus = siteProcessManager.getSiteStatus({ id: siteId });
    const earlierLabel = this.#labels.get(siteId);
    sendIPCEvent("updateSiteStatus", siteId, status);
    this.show(siteId, label);
    return () => {
      this.show(siteId, earlierLabel);
      if (siteProcessManager.getSiteStatus({ id: siteId }) === status) {
        sendIPCEvent("updateSiteStatus", siteId, earlierStatus);
      }
    };
  }

  /** The next step of what is being done. */
  show(siteId: string, label: Label | undefined): void {
    if (label) this.#labels.set(siteId, label);
    else this.#labels.delete(siteId);
    const message = typeof label === "string" ? { label, stripes: true } : (label ?? null);
    this.#services.sendIPCEvent("updateSiteMessage", siteId, message);
  }
}

import { describeReason } from "../../../../node/describeReason.ts";
import type { HostingRecord } from "../../../../shared/hostingApi/records.ts";
import type { AwaitedInstall } from "../../../../shared/ipc/hostingMessages.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { SiteMessage } from "../../../../shared/types/SiteMessage.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { pollHosting } from "../../../accounts/veltrane/pollHosting.ts";
import { captureException } from "../../../platform/errorReporting/errorReportingClient.ts";
import { UnfinishedWork } from "../../../sites/registry/UnfinishedWork.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";

type Collaborators = Pick<
  AccountsFloor & SitesFloor,
  | "addIpcAsyncListener"
  | "analyticsV2"
  | "capi"
  | "errorHandler"
  | "orvelLogger"
  | "sendIPCEvent"
  | "siteData"
  | "siteProgress"
  | "userData"
>;

const building: SiteMessage = {
  label: "Building site on Veltrane",
  stripes: true,
  progressText:
    "Heads up! In some cases this can take a while. Please try to avoid making any edits or closing Orvel while the site is being created.",
};
const longWaitMs = 2 * 60_000;
const limitMs = 60 * 60_000;

/** Waits for new installs on the main hosting platform, to which local sites will then be pushed. */
export class PollingService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #unfinished: UnfinishedWork<Pick<AwaitedInstall, "name">>;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#unfinished = new UnfinishedWork(services, "unfinished-installs");
    this.#logger = services.orvelLogger.child({ thread: "main", class: "PollingService" });
  }

  listen(): void {
    this.#services.addIpcAsyncListener("capi:pollInstall", (install, intervalMs) => {
      this.pollInstall(install, intervalMs);
    });
  }

  /** Returns at once. `capi:installReady` tells when the install can be used, and a banner on the site if it never can. */
  pollInstall(install: AwaitedInstall, intervalMs: number): void {
    void this.#follow(install, intervalMs);
  }

  /** Tells people for which installs the end of an earlier run has not waited, since nothing is pushed there any more. */
  async tellLeftovers(): Promise<void> {
    const { errorHandler, siteData } = this.#services;
    for (const [siteId, { name }] of Object.entries(this.#unfinished.list())) {
      this.#unfinished.forget(siteId);
      const site = siteData.getSite(siteId);
      if (!site) continue;
      const text = `"${site.name}" has not been pushed: Orvel ended before its new environment ${name} was ready. Push the site again once Veltrane shows the environment as ready.`;
      const title = "Uh-oh! We ran into an issue when pushing to Veltrane.";
      errorHandler.tell({ title, text, error: new Error("Nobody has waited for a new install.") });
    }
  }

  async #follow(install: AwaitedInstall, intervalMs: number): Promise<void> {
    const { sendIPCEvent, siteProgress } = this.#services;
    const { localSiteId, name } = install;
    const startMs = Date.now();
    this.#track(install, "start", { pollingDuration: null });
    const endProgress = siteProgress.begin(localSiteId, "pushing_creating", building);
    try {
      const ready = await this.#unfinished.during(localSiteId, { name }, () => this.#waitFor(install, intervalMs));
      this.#track(install, "success", { pollingDuration: Date.now() - startMs });
      sendIPCEvent("capi:installReady", {
        veltraneInstallId: ready.id,
        veltraneInstallName: ready.name,
        veltraneSiteId: ready.site?.id,
        localSiteId,
        veltranePrimaryDomain: ready.primaryDomain,
        environment: ready.environment,
        includeSql: true,
      });
    } catch (error) {
      const errorMessage = describeReason(error);
      this.#track(install, "failure", { pollingDuration: Date.now() - startMs, errorMessage });
      const eventId = captureException(error);
      const title = "Error while polling CAPI for environment info.";
      this.#logger.error(`${title} sentryId:(${eventId}) : ${errorMessage}`, { error });
      sendIPCEvent("showSiteBanner", {
        siteID: localSiteId,
        // The next push takes it away.
        id: "pushing-error",
        variant: "error",
        title: `Uh-oh! We can't tell whether "${install.name}" is ready on Veltrane.`,
        message: `Nothing has been pushed. Push the site again once Veltrane shows the environment as ready. ${errorMessage}`,
      });
    } finally {
      endProgress();
    }
  }

  async #waitFor(
    { id, name, localSiteId }: AwaitedInstall,
    intervalMs: number,
  ): Promise<HostingRecord<"Installation">> {
    const { capi, siteProgress } = this.#services;
    const longWaitFromMs = Date.now() + longWaitMs;
    let hasNote = false;
    return await pollHosting({
      read: async () => {
        const nowMs = Date.now();
        if (nowMs > longWaitFromMs && !hasNote) {
          hasNote = true;
          siteProgress.show(localSiteId, { ...building, timeStamp: nowMs, timeStampText: "Still working on it" });
        }
        const install = await capi.getInstall(id);
        this.#logger.info(`${name} polling status: ${install.status}`);
        return install;
      },
      isDone: ({ status }) => status === "active",
      intervalMs,
      limitMs,
    });
  }

  #track({ account, site, ...install }: AwaitedInstall, status: string, outcome: object): void {
    this.#services.analyticsV2.trackEvent(`v2_connect_create_vel_site_${status}`, {
      accountId: account.id,
      siteId: site?.id,
      environmentId: install.id,
      environmentName: install.name,
      environmentType: install.environment,
      ...outcome,
    });
  }
}

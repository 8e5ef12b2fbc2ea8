import { describeReason } from "../../../../node/describeReason.ts";
import { PollingTimer } from "../../../../node/PollingTimer.ts";
import { FetchError } from "../../../../shared/hostingApi/errors.ts";
import type { HostingRecord } from "../../../../shared/hostingApi/records.ts";
import { CAPI_SITE_ERRORS } from "../../../../shared/constants/hostingErrors.ts";
import { HostId } from "../../../../shared/constants/siteRecords.ts";
import type { AwaitedInstall, CreatedInstall, NewInstallRequest } from "../../../../shared/ipc/hostingMessages.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { InstallReady } from "../../../../shared/types/InstallReady.ts";
import type { SiteMessage } from "../../../../shared/types/SiteMessage.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { pauseRegularly, waitForPlatform } from "../../../accounts/waitForPlatform.ts";
import { captureException } from "../../../platform/errorReporting/errorReportingClient.ts";
import { UnfinishedWork } from "../../../sites/registry/UnfinishedWork.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import { tellFailedTransfer } from "../tellTransferEnd.ts";
import type { VELPushService } from "./VELPushService.ts";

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
> & { velPush: Pick<VELPushService, "push"> };

const building: SiteMessage = {
  label: "Building site on Veltrane",
  stripes: true,
  progressText:
    "Heads up! In some cases this can take a while. Please try to avoid making any edits or closing Orvel while the site is being created.",
};
const longWaitMs = 2 * 60_000;
const intervalMs = 10_000;
const limitMs = 60 * 60_000;

/** Creates installs on Veltrane, waits until they are ready (hence its name), and pushes local sites to them. */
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
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener("capi:createAndPush", (request) => this.createAndPush(request));
    addIpcAsyncListener("capi:pollInstall", (install, pauseMs) => this.pollInstall(install, pauseMs));
  }

  /** Answers as soon as the platform has created or refused the install. The push follows by itself. */
  async createAndPush(request: NewInstallRequest): Promise<CreatedInstall> {
    const { sendIPCEvent, siteData, siteProgress } = this.#services;
    const { connection, installName: name, localSiteId } = request;
    sendIPCEvent("clearConnectBanners", localSiteId);
    const failure = { siteId: localSiteId, hostId: HostId.VEL, direction: "push" } as const;
    const outcome = "Nothing has been pushed.";
    try {
      const created = await siteProgress.during(localSiteId, "pushing_creating", building, () =>
        this.#unfinished.during(localSiteId, { name }, () => this.#create(request)),
      );
      const { newRemoteSite, newRemoteInstall } = created;
      if ("id" in newRemoteSite && newRemoteInstall && "id" in newRemoteInstall) {
        const target = { remoteSiteId: newRemoteSite.id, remoteSiteEnv: newRemoteInstall.environment };
        siteData.updateSite(localSiteId, { hostConnections: [{ ...connection, ...target }] });
        this.pollInstall(newRemoteInstall, intervalMs);
      } else {
        const mayExist = "error" in newRemoteSite && newRemoteSite.error.status === 0;
        const reason = mayExist ? CAPI_SITE_ERRORS[0]!.default : "The new site could not be created.";
        tellFailedTransfer(this.#services, { ...failure, reason, outcome });
      }
      return created;
    } catch (error) {
      // The disk of this computer may be full.
      tellFailedTransfer(this.#services, { ...failure, reason: describeReason(error), outcome });
      throw error;
    }
  }

  /** Returns at once. When the install is ready, `capi:installReady` tells it, and the site is pushed. */
  pollInstall(install: AwaitedInstall, pauseMs: number): void {
    void this.#follow(install, pauseMs);
  }

  /** Tells people for which installs the end of an earlier run has not waited, since nothing is pushed there any more. */
  async recover(): Promise<void> {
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

  async #create({ accountId, environment, installName, localSiteId, siteName }: NewInstallRequest) {
    const { capi } = this.#services;
    const newRemoteSite = await capi.createSite({ accountId, name: siteName });
    if (!("id" in newRemoteSite)) return { newRemoteSite };
    const { id: siteId } = newRemoteSite;
    const install = await capi.createInstall({ accountId, environment, name: installName, siteId });
    if ("id" in install) return { newRemoteSite, newRemoteInstall: { ...install, localSiteId } };
    // Nobody needs a site without an environment. If it can't be deleted, people learn the same as without an answer.
    const refusal = await capi.deleteSite(siteId);
    const remains = refusal && { error: { ...refusal.error, status: 0 } };
    return { newRemoteSite: remains ?? newRemoteSite, newRemoteInstall: install };
  }

  async #follow(install: AwaitedInstall, pauseMs: number): Promise<void> {
    const { sendIPCEvent, siteData, siteProgress, velPush } = this.#services;
    const { localSiteId, name } = install;
    const startMs = Date.now();
    this.#track(install, "start", { pollingDuration: null });
    const endProgress = siteProgress.begin(localSiteId, "pushing_creating", building);
    let ready: HostingRecord<"Installation">;
    try {
      ready = await this.#unfinished.during(localSiteId, { name }, () => this.#waitFor(install, pauseMs));
      this.#track(install, "success", { pollingDuration: Date.now() - startMs });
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
      return;
    } finally {
      endProgress();
    }
    const target: InstallReady = {
      veltraneInstallId: ready.id,
      veltraneInstallName: ready.name,
      veltraneSiteId: ready.site?.id,
      localSiteId,
      veltranePrimaryDomain: ready.primaryDomain,
      environment: ready.environment,
      includeSql: true,
    };
    sendIPCEvent("capi:installReady", target);
    const connection = siteData.getSite(localSiteId)?.hostConnections?.[0];
    await velPush
      .push({ ...target, remoteSiteName: ready.name, connection })
      .catch((error: unknown) => this.#logger.warn("A site that was to be pushed is gone.", { localSiteId, error }));
  }

  async #waitFor(install: AwaitedInstall, pauseMs: number): Promise<HostingRecord<"Installation">> {
    const { id, name, localSiteId } = install;
    if (install.status === "active") return install;
    const { capi, siteProgress } = this.#services;
    const tellLongWait = () =>
      siteProgress.show(localSiteId, { ...building, timeStamp: Date.now(), timeStampText: "Still working on it" });
    const timer = new PollingTimer();
    timer.start(tellLongWait, longWaitMs, longWaitMs);
    return await waitForPlatform({
      platform: "Veltrane",
      read: async () => {
        const current = await capi.getInstall(id);
        this.#logger.info(`${name} polling status: ${current.status}`);
        return current;
      },
      isDone: ({ status }) => status === "active",
      isLost: (error) => error instanceof FetchError,
      pausesMs: pauseRegularly(pauseMs, limitMs),
    }).finally(() => timer.stop());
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

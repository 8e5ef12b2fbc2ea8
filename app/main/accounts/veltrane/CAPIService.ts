import { apis } from "../../../shared/hostingApi/apis.ts";
import { Configuration } from "../../../shared/hostingApi/Configuration.ts";
import { FetchError } from "../../../shared/hostingApi/errors.ts";
import type { HostingRecord } from "../../../shared/hostingApi/records.ts";
import type { HostingRefusal, IUserInfo } from "../../../shared/ipc/hostingMessages.ts";
import type { Logger } from "../../../shared/logging.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { captureException } from "../../platform/errorReporting/errorReportingClient.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";
import { fetchPatiently } from "./fetchPatiently.ts";
import { pauseRegularly, waitForPlatform } from "../waitForPlatform.ts";
import { maybeFormatResponseError, ResponseBodyError } from "./ResponseBodyError.ts";
import type { VelTokens } from "./VelOAuthService.ts";

type Collaborators = Pick<
  AccountsFloor,
  "addIpcAsyncListener" | "desktopShell" | "orvelLogger" | "sshKey" | "userData" | "velOAuth"
>;

interface ListPage<Item> {
  count?: number;
  results?: Item[];
}

const defaultLimit = 100;
/** The platform wants to tell somebody about each backup. Nobody reads this. */
const backupAddress = "no-reply@gettarnwell.example";
const backupIntervalMs = 5000;
const backupLimitMs = 60 * 60_000;

/** What the signed-in user has on Veltrane: accounts, sites, installs, backups and SSH keys. */
export class CAPIService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  /** As last read. */
  #user: IUserInfo | null = null;
  /** How many since the start. */
  #signIns = 0;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "CAPIService" });
  }

  listen(): void {
    const { addIpcAsyncListener, desktopShell } = this.#services;
    addIpcAsyncListener("capi:getUserInfo", () => this._getUserInfo());
    addIpcAsyncListener("capi:getAccounts", () => this.getAccountList());
    addIpcAsyncListener("capi:getAccountList", () => this.getAccountList());
    addIpcAsyncListener("capi:getSitesList", () => this.getSiteAndInstallList());
    addIpcAsyncListener("capi:getInstall", (installId) => this.getInstall(installId));
    addIpcAsyncListener("capi:createSite", (site) => this.createSite(site));
    addIpcAsyncListener("capi:deleteSite", (siteId) => this.deleteSite(siteId));
    addIpcAsyncListener("capi:createInstall", (install) => this.createInstall(install));
    addIpcAsyncListener("capi:purgeCache", (installId, type) => this.purgeCache(installId, type));
    addIpcAsyncListener("capi:listSshKeys", () => this.listSshKeys());
    addIpcAsyncListener("capi:createSshKey", (publicKey) => this.createSshKey(publicKey));
    addIpcAsyncListener("capi:removeVelSSHKey", () => this.removeVelSshKey());
    desktopShell.messages.on("velOauth:success", () => {
      this.#user = null;
      this.#signIns++;
    });
  }

  /** If the platform can't be asked, this is the user as last read. */
  async _getUserInfo(): Promise<IUserInfo | { error: string } | null> {
    if (this.#isSignedIn()) await this.#readUser();
    // The platform may just have ended the sign-in.
    if (this.#isSignedIn()) return this.#user;
    this.#user = null;
    return { error: "Something went wrong" };
  }

  async getCurrentUser(): Promise<HostingRecord<"User">> {
    return await new apis.UserApi(this._getBaseConfig()).getCurrentUser();
  }

  async getAccountList(): Promise<HostingRecord<"Account">[]> {
    const api = new apis.AccountApi(this._getBaseConfig());
    return await this.getAllResults((page) => api.listAccounts(page));
  }

  async getSiteList(): Promise<HostingRecord<"Site">[]> {
    const api = new apis.SiteApi(this._getBaseConfig());
    return await this.getAllResults((page) => api.listSites(page));
  }

  async getInstallList(): Promise<HostingRecord<"Installation">[]> {
    const api = new apis.InstallApi(this._getBaseConfig());
    return await this.getAllResults((page) => api.listInstalls(page));
  }

  /** Some installs are older than sites. They come last, each as a site of its own. */
  async getSiteAndInstallList(): Promise<HostingRecord<"Site">[]> {
    const installs = await this.getInstallList();
    const olderInstalls = installs
      .filter(({ site }) => !site)
      .map(({ id, name, account, cname }): HostingRecord<"Site"> => {
        return { id, name, account, installs: [{ id, name, environment: "production", cname }] };
      });
    return [...(await this.getSiteList()), ...olderInstalls];
  }

  /** Calls the list operation for one page after the other. */
  async getAllResults<Item>(
    list: (page: { limit: number; offset: number }) => Promise<ListPage<Item>>,
  ): Promise<Item[]> {
    const { count = 0, results = [] } = await list({ limit: defaultLimit, offset: 0 });
    const all = [...results];
    for (let offset = defaultLimit; offset < count; offset += defaultLimit) {
      const page = await list({ limit: defaultLimit, offset });
      all.push(...(page.results ?? []));
    }
    return all;
  }

  async getInstall(installId: string): Promise<HostingRecord<"Installation">> {
    try {
      return await new apis.InstallApi(this._getBaseConfig()).getInstall({ installId });
    } catch (error) {
      const failure = await maybeFormatResponseError(error, `Error getting install ${installId}`);
      this.#logger.error(describeReason(failure), { error: failure });
      throw failure;
    }
  }

  async listDomains(installId: string): Promise<HostingRecord<"Domain">[]> {
    const { results } = await new apis.DomainApi(this._getBaseConfig()).listDomains({ installId });
    return results ?? [];
  }

  async purgeCache(installId: string, type: HostingRecord<"PurgeCacheRequest">["type"]): Promise<void> {
    this.#logger.info(`Flushing ${type} cache for install ${installId}`);
    try {
      await new apis.CacheApi(this._getBaseConfig()).purgeCache({ installId, body: { type } });
    } catch (error) {
      const failure = await maybeFormatResponseError(error, `Error flushing ${type} cache`);
      this.#logger.warn(describeReason(failure), { error: failure });
      throw failure;
    }
  }

  /** Resolves when the platform has made the backup. */
  async createBackup(installId: string, description: string): Promise<void> {
    this.#logger.info(`Creating backup for install ${installId}`);
    try {
      const { id: backupId } = await new apis.BackupApi(this._getBaseConfig()).createBackup({
        installId,
        body: { description, notificationEmails: [backupAddress] },
      });
      if (!backupId) throw new Error("No backup id returned.");
      const { status = "" } = await waitForPlatform({
        platform: "Veltrane",
        read: () => this.#showBackup(installId, backupId),
        isDone: (backup) => backup.status !== "requested" && backup.status !== "initiated",
        isLost: (error) => error instanceof FetchError,
        pausesMs: pauseRegularly(backupIntervalMs, backupLimitMs),
      });
      if (/fail|abort/i.test(status)) throw new Error(`The backup ended as "${status}".`);
    } catch (error) {
      throw await maybeFormatResponseError(error, "Error creating backup");
    }
  }

  async listSshKeys(): Promise<HostingRecord<"SshKey">[]> {
    const api = new apis.SshKeyApi(this._getBaseConfig());
    try {
      return await this.getAllResults((page) => api.listSshKeys(page));
    } catch (error) {
      throw await maybeFormatResponseError(error, "Error reading SSH keys");
    }
  }

  async createSshKey(publicKey: string): Promise<void> {
    this.#logger.info("Creating new SSH public key for Veltrane...");
    try {
      await new apis.SshKeyApi(this._getBaseConfig()).createSshKey({ body: { publicKey } });
    } catch (error) {
      throw await maybeFormatResponseError(error, "Error creating new SSH key");
    }
  }

  async deleteSshKey(sshKeyId: string): Promise<void> {
    await new apis.SshKeyApi(this._getBaseConfig()).deleteSshKey({ sshKeyId });
  }

  /** Removes the application's key from the user's account, if the platform can be reached, and from this computer. */
  async removeVelSshKey(): Promise<void> {
    const { sshKey } = this.#services;
    this.#logger.info("Deleting CAPI SSH key");
    try {
      const fingerprint = await sshKey.getSSHKeyFingerprint();
      const keys = fingerprint ? await this.listSshKeys() : [];
      const registered = keys.find((key) => key.fingerprint === fingerprint);
      if (registered?.uuid) {
        await this.deleteSshKey(registered.uuid);
        this.#logger.info(`Successfully removed SSH key ${registered.uuid} from User Account`, { fingerprint });
      }
    } catch (error) {
      const failure = await maybeFormatResponseError(error, "Error removing SSH key from User Account.");
      const eventId = captureException(failure);
      this.#logger.error(describeReason(failure), { error: failure, eventId });
    }
    await sshKey.removeSSHKey();
  }

  async createSite(site: HostingRecord<"CreateSiteRequest">): Promise<HostingRecord<"Site"> | HostingRefusal> {
    const { name, accountId } = site;
    this.#logger.info(`Creating new site "${name}" on Veltrane using account Id: ${accountId}`);
    return await this.#answerFailure(`creating new site '${name}'`, async () =>
      new apis.SiteApi(this._getBaseConfig()).createSite({ body: { name, accountId } }),
    );
  }

  /** The site's installs are deleted with it. */
  async deleteSite(siteId: string): Promise<HostingRefusal | void> {
    this.#logger.info(`Deleting site "${siteId}" on Veltrane.`);
    return await this.#answerFailure("deleting site", async () =>
      new apis.SiteApi(this._getBaseConfig()).deleteSite({ siteId }),
    );
  }

  async createInstall(
    install: HostingRecord<"CreateInstallRequest">,
  ): Promise<HostingRecord<"Installation"> | HostingRefusal> {
    const { accountId, siteId, environment, name } = install;
    this.#logger.info(`Creating ${environment} install named '${name}' for "${siteId}"...`);
    return await this.#answerFailure(`creating new install ${name}`, async () =>
      new apis.InstallApi(this._getBaseConfig()).createInstall({
        body: { accountId, siteId, name, environment },
      }),
    );
  }

  /** Each request gets the token that is valid then. Some wait long for their turn. */
  _getBaseConfig(): Configuration {
    const { velOAuth } = this.#services;
    return new Configuration({
      fetchApi: (url, init) =>
        velOAuth.sendWithToken((accessToken) => {
          const headers = { ...(init.headers as Record<string, string>), Authorization: `Bearer ${accessToken}` };
          return fetchPatiently(url, accessToken ? { ...init, headers } : init);
        }),
    });
  }

  #isSignedIn(): boolean {
    const { accessToken, expiration } = this.#services.userData.get<VelTokens>("velOAuth", {});
    return Boolean(accessToken && expiration);
  }

  async #readUser(): Promise<void> {
    const signIns = this.#signIns;
    try {
      const { id, email } = await this.getCurrentUser();
      // Another user may have signed in meanwhile.
      if (signIns === this.#signIns) this.#user = { userId: id, velEmail: email };
    } catch (error) {
      const failure = await maybeFormatResponseError(error, "Error fetching Vel user from CAPI");
      this.#logger.error(describeReason(failure), { error: failure });
    }
  }

  async #showBackup(installId: string, backupId: string): Promise<HostingRecord<"Backup">> {
    return await new apis.BackupApi(this._getBaseConfig()).showBackup({ installId, backupId });
  }

  /** Windows show what is wrong beside the fields that people have filled in, so a failure is an answer too. */
  async #answerFailure<Result>(action: string, request: () => Promise<Result>): Promise<Result | HostingRefusal> {
    try {
      return await request();
    } catch (error) {
      const failure = await maybeFormatResponseError(error, `CAPI ResponseError when ${action}`);
      if (failure instanceof ResponseBodyError) {
        const { response, responseJson } = failure;
        this.#logger.error(failure.message, { capiErrors: responseJson });
        return { error: { response: responseJson, status: response.status, statusText: response.statusText } };
      }
      const message = describeReason(failure);
      this.#logger.error(`No answer when ${action}: ${message}`, { error: failure });
      return { error: { response: { message }, status: 0, statusText: "" } };
    }
  }
}

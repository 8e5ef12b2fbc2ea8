import { join } from "node:path";
import type { AnalyticsProperties } from "../../../shared/analytics/AnalyticsV2API.ts";
import { trackTask } from "../../../shared/analytics/trackTask.ts";
import { IGNORE_FILE_NAME, storageProviders } from "../../../shared/constants/backup.ts";
import { toFileName } from "../../../shared/helpers/toFileName.ts";
import type { BackupRequests, SnapshotAddress, StorageAccount } from "../../../shared/ipc/backupMessages.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { BackupMetadata } from "../../../shared/types/BackupMetadata.ts";
import type { ToastRequest } from "../../../shared/types/ToastRequest.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import type { AccountsFloor } from "../../accounts/AccountsFloor.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import type { BackupTools } from "./BackupTools.ts";
import { type BackupServices, createBackup, removeLeftRecords } from "./createBackup.ts";
import { createBackupImporter } from "./createBackupImporter.ts";
import { getIgnoreFilePath } from "./ignoredFiles/getIgnoreFilePath.ts";
import { BackupPasswordCancelledError, type Opening, RepositoryAccess } from "./passwords/RepositoryAccess.ts";
import { getDefaultPassword, getResticPasswordForRepo, setResticPasswordForRepo } from "./passwords/resticPasswords.ts";
import { beginOperation, removeLeftOperations } from "./programs/beginOperation.ts";
import type { CloudProviders, RcloneClient } from "./programs/RcloneClient.ts";
import type { Repository, ResticClient, RestoreTarget } from "./programs/ResticClient.ts";
import { replaceContent, type RestoreServices, restoreWithRetry } from "./restoreSite.ts";
import { getResticRepoIds, Snapshots } from "./Snapshots.ts";
import { getAccountIds } from "./storage/getAccountIds.ts";
import { checkSnapshotId } from "./storage/pathHelpers.ts";
import { zipSnapshot } from "./zipSnapshot.ts";

type Collaborators = BackupServices &
  RestoreServices &
  Pick<
    SitesFloor & AccountsFloor,
    | "addIpcAsyncListener"
    | "analyticsV2"
    | "dropbox"
    | "googleDrive"
    | "importSite"
    | "orvelLogger"
    | "sendIPCEvent"
    | "userData"
  > & { rcloneClient: RcloneClient; resticClient: ResticClient };

const downloadEvent = "v2_backup_zip_downloaded";

type Request<Channel extends keyof BackupRequests> = Parameters<BackupRequests[Channel]>[0];

interface Report {
  event: string;
  properties: AnalyticsProperties;
  success: string;
  failure: string;
}

/** Keeps sites in the user's cloud storage, and brings them back from there. */
export class BackupService {
  static readonly BackupPasswordCancelledError = BackupPasswordCancelledError;
  readonly #services: Collaborators;
  readonly #cloudProviders: CloudProviders;
  readonly #tools: BackupTools;
  readonly #snapshots: Snapshots;
  /** By site: the first one chooses the repository for all others. */
  readonly #backups = new KeyedLock();

  constructor(services: Collaborators) {
    const { desktopShell, dropbox, googleDrive, orvelLogger, rcloneClient, resticClient, sendIPCEvent, userData } =
      services;
    const logger = orvelLogger.child({ thread: "main", class: "BackupService" });
    const cloudProviders = { dropbox, googleDrive };
    const access = new RepositoryAccess({
      cloudProviders,
      desktopShell,
      logger,
      rcloneClient,
      resticClient,
      sendIPCEvent,
      userData,
    });
    this.#services = services;
    this.#cloudProviders = cloudProviders;
    this.#tools = { access, logger, rcloneClient, resticClient };
    this.#snapshots = new Snapshots(this.#tools);
  }

  listen(): void {
    const { addIpcAsyncListener, importSite } = this.#services;
    importSite.addImporter("ImporterOrvelSiteBackup", createBackupImporter(this));
    addIpcAsyncListener("backup:createBackup", (request) => this.createBackup(request));
    addIpcAsyncListener("backup:restoreBackup", (request) => this.restoreBackup(request));
    addIpcAsyncListener("backup:downloadZip", (request) => this.downloadZip(request));
    addIpcAsyncListener("backup:downloadZipForSnapshot", (backup) => this.downloadSnapshotAsZip(backup));
    addIpcAsyncListener("backup:listBackups", (request) => this.listBackups(request));
    // Messages turn a missing value into null.
    addIpcAsyncListener("backup:getSnapshots", (accounts) => this.getSnapshots(accounts ?? undefined));
    addIpcAsyncListener("backup:getAccounts", () => this.getAccounts());
    addIpcAsyncListener("backup:editBackupDescription", (request) => this.editBackupDescription(request));
    addIpcAsyncListener("backup:editSnapshotDescription", (request) => this.editSnapshotDescription(request));
    addIpcAsyncListener("backup:deleteBackup", (request) => this.deleteBackup(request));
    addIpcAsyncListener("backup:deleteSnapshot", (request) => this.deleteSnapshot(request));
    addIpcAsyncListener("backup:rekeyResticRepos", (request) => this.rekeyResticRepos(request));
    addIpcAsyncListener("backup:hasCustomPassword", (request) => this.hasCustomPassword(request));
    addIpcAsyncListener("backup:openFileAtPath", (path) => this.openFilePath(path));
  }

  /** Deletes what the end of an earlier run has left of backups, above all secrets. */
  async recover(): Promise<void> {
    await Promise.all([removeLeftOperations(), removeLeftRecords(this.#services)]);
  }

  async createBackup({ site: { id }, provider, accountId, note }: Request<"backup:createBackup">): Promise<void> {
    const { name } = this.#getSite(id);
    const report = {
      event: "v2_backup_created",
      properties: { provider, hasDescription: Boolean(note) },
      success: `Backup created for: ${name}`,
      failure: `Backup failed for ${name}`,
    };
    await this.#report(report, async () => {
      await this.#ensureSiteIsRunning(id);
      using _progress = this.#showProgress(id, "backing_up", "Starting backup");
      await this.#backups.run(id, () =>
        createBackup(this.#services, this.#tools, this.#getSite(id), { provider, accountId, note }),
      );
    });
  }

  async restoreBackup({ site: { id }, snapshotId, ...request }: Request<"backup:restoreBackup">): Promise<void> {
    const { siteChanges, siteProgress } = this.#services;
    const { name } = this.#getSite(id);
    const report = {
      event: "v2_backup_restored",
      properties: { provider: request.provider },
      success: `Backup restored: ${name}`,
      failure: `Restore failed for ${name}`,
    };
    await this.#report(report, async () => {
      await this.#ensureSiteIsRunning(id);
      using _progress = this.#showProgress(id, "restoring_backup", "Preparing restore");
      const opening = { ...this.#toRepository(id, request), loadingTitle: "Restoring backup..." };
      // Each attempt with a password takes its own turn in the site's queue, so that nothing waits for the user there.
      await this.#open(opening, (repository) =>
        siteChanges.prepare(this.#getSite(id), async (newContent) => {
          siteProgress.show(id, "Restoring snapshot to temporary folder");
          const place = this.#getSite(id).longPath;
          await restoreWithRetry(this.#tools, repository, { snapshotId, targetDir: newContent, place });
          await replaceContent(this.#services, this.#getSite(id), newContent, this.#tools.logger);
        }),
      );
      this.#services.sendIPCEvent("refreshSiteVersions");
    });
  }

  /** Brings the files of a backup into a folder, unless the signal ends that. */
  async restoreSnapshotFromRepo(backup: SnapshotAddress & RestoreTarget): Promise<{ restoredPath: string }> {
    await this.#restore(backup, "Restoring backup...");
    return { restoredPath: backup.targetDir };
  }

  async downloadZip({ site: { id }, ...request }: Request<"backup:downloadZip">): Promise<void> {
    const { siteProgress } = this.#services;
    const { name } = this.#getSite(id);
    const backup = { ...request, ...this.#toRepository(id, request) };
    const report = {
      event: downloadEvent,
      properties: { provider: backup.provider },
      success: "Backup downloaded.",
      failure: "Failed to download backup",
    };
    await this.#report(report, async () => {
      using _progress = this.#showProgress(id, "downloading_backup", "Downloading backup");
      await this.#downloadZip(backup, name, (step) => siteProgress.show(id, step));
    });
  }

  async downloadSnapshotAsZip(backup: Request<"backup:downloadZipForSnapshot">): Promise<void> {
    await this.#track(downloadEvent, { provider: backup.provider }, () => this.#downloadZip(backup, backup.siteName));
  }

  async listBackups({ site: { id }, provider, accountId }: Request<"backup:listBackups">): Promise<BackupMetadata[]> {
    return await this.#snapshots.listOfSite(this.#getSite(id), { provider, accountId });
  }

  async getSnapshots(accounts = this.getAccounts()): Promise<BackupMetadata[]> {
    return await this.#snapshots.listOfAccounts(accounts.map(({ id, provider }) => ({ provider, accountId: id })));
  }

  /** Those of Dropbox come first. */
  getAccounts(): ReturnType<BackupRequests["backup:getAccounts"]> {
    return storageProviders.flatMap((provider) =>
      this.#cloudProviders[provider].getAccounts().map((account) => ({ ...account, provider })),
    );
  }

  async editBackupDescription(request: Request<"backup:editBackupDescription">): Promise<void> {
    const { siteProgress } = this.#services;
    const { id } = request.site;
    const backup = { ...request, ...this.#toRepository(id, request) };
    using _progress = this.#showProgress(id, "backing_up", "Updating backup description");
    await this.#editDescription(backup, request.newDescription, (step) => siteProgress.show(id, step));
  }

  async editSnapshotDescription(request: Request<"backup:editSnapshotDescription">): Promise<void> {
    await this.#editDescription(request.backup, request.newDescription);
  }

  async deleteBackup(request: Request<"backup:deleteBackup">): Promise<void> {
    const { siteProgress } = this.#services;
    const { id } = request.site;
    const backup = { ...request, ...this.#toRepository(id, request) };
    using _progress = this.#showProgress(id, "deleting_backup", "Deleting backup");
    await this.deleteSnapshot(backup, (step) => siteProgress.show(id, step));
  }

  async deleteSnapshot(backup: SnapshotAddress, tellStep?: (step: string) => void): Promise<void> {
    await this.#track("v2_backup_deleted", { provider: backup.provider }, () =>
      this.#snapshots.delete(backup, tellStep),
    );
  }

  /** Changes the password of all repositories of a site. Those that were changed before a failure keep the new one. */
  async rekeyResticRepos(request: Request<"backup:rekeyResticRepos">): Promise<void> {
    const { userData } = this.#services;
    const { site, provider, accountId, password = getDefaultPassword(userData) } = request;
    // restic leaves out blanks around a password, and afterwards opens nothing with an empty one.
    if (!password.trim()) throw new Error("A password can't consist of blanks.");
    const { remoteBackups, orvelBackupRepoID } = this.#getSite(site.id);
    const repoIds = getResticRepoIds({
      remoteBackups: { resticRepoId: remoteBackups?.resticRepoId || request.resticRepoId || "" },
      orvelBackupRepoID: orvelBackupRepoID || request.orvelBackupRepoId || "",
    }).toReversed();
    // After a change of provider, some are only in the other account.
    const ownRepoIds = await this.#tools.access.findRepositories({ provider, accountId }, repoIds);
    if (ownRepoIds.length === 0) throw new Error(`No backup repository found for site ${site.id}`);
    const { safeId } = getAccountIds(provider, accountId);
    const { access, resticClient } = this.#tools;
    await using operation = await beginOperation();
    const { folder } = operation;
    const newPasswordPath = resticClient.createPasswordFile(password, folder, "new-restic-password");
    for (const resticRepoId of ownRepoIds) {
      const opening = { provider, accountId, resticRepoId, folder, loadingTitle: "Updating password..." };
      await access.withResticPasswordRetry({ ...opening, savePasswordOnSuccess: false, isShort: true }, (repository) =>
        resticClient.rekeyRepository(repository, newPasswordPath),
      );
      setResticPasswordForRepo(userData, { provider, safeAccountId: safeId, resticRepoId }, password);
    }
  }

  /** As far as this computer knows. */
  hasCustomPassword(request: Request<"backup:hasCustomPassword">): boolean {
    const { provider, accountId, resticRepoId, orvelBackupRepoId } = request;
    const { userData } = this.#services;
    const { safeId } = getAccountIds(provider, accountId);
    return [resticRepoId, orvelBackupRepoId].some(
      (repoId) =>
        repoId &&
        getResticPasswordForRepo(userData, { provider, safeAccountId: safeId, resticRepoId: repoId }) !==
          getDefaultPassword(userData),
    );
  }

  /** Only ignore files of sites: pages could have any program started otherwise. */
  async openFilePath(path: string): Promise<void> {
    const { desktopShell, siteData } = this.#services;
    const site = siteData.readSites().find(({ longPath }) => join(longPath, IGNORE_FILE_NAME) === path);
    if (!site) throw new Error(`${path} is not the ignore file of a site.`);
    await desktopShell.desktop.openPath(getIgnoreFilePath(site));
  }

  async #downloadZip(backup: SnapshotAddress, siteName: string, tellStep = (_step: string) => {}): Promise<void> {
    const { app, desktop } = this.#services.desktopShell;
    const downloads = app.getPath("downloads");
    const name = toFileName(siteName) || "site";
    await this.#writeZip(backup, join(downloads, `${name}-backup-${checkSnapshotId(backup.snapshotId)}.zip`), tellStep);
    await desktop.openPath(downloads).catch(() => {});
  }

  async #writeZip(backup: SnapshotAddress, zipPath: string, tellStep: (step: string) => void): Promise<void> {
    await using operation = await beginOperation();
    const { folder } = operation;
    tellStep("Restoring snapshot to temporary folder");
    await this.#restore({ ...backup, targetDir: folder }, "Downloading backup...");
    tellStep("Creating zip file in Downloads");
    await zipSnapshot(this.#services, folder, zipPath);
  }

  async #restore(backup: SnapshotAddress & RestoreTarget, loadingTitle: string): Promise<void> {
    await this.#open({ ...backup, loadingTitle }, (repository) => restoreWithRetry(this.#tools, repository, backup));
  }

  async #editDescription(backup: SnapshotAddress, note: string, tellStep?: (step: string) => void): Promise<void> {
    const properties = { provider: backup.provider, hasDescription: note !== "" };
    await this.#track("v2_backup_description_edited", properties, () =>
      this.#snapshots.updateSnapshotMetadata(backup, { note }, tellStep),
    );
  }

  async #open(opening: Omit<Opening, "folder">, action: (repository: Repository) => Promise<void>): Promise<void> {
    await using operation = await beginOperation();
    await this.#tools.access.withResticPasswordRetry({ ...opening, folder: operation.folder }, action);
  }

  /** Also when somebody else is working on the site, which then has another status. */
  async #ensureSiteIsRunning(id: string): Promise<void> {
    const { siteDatabase, siteProcessManager, siteProgress } = this.#services;
    const site = this.#getSite(id);
    using _progress = this.#showProgress(id, siteProcessManager.getSiteStatus(site), "Ensuring site is running");
    if (!siteProcessManager.hasRunningProcess(site)) await siteProcessManager.start(site);
    siteProgress.show(id, "Site is running, waiting for database");
    if (!(await siteDatabase.waitForDB(site))) throw new Error("Database failed to become ready");
  }

  #getSite(id: string): Site {
    const site = this.#services.siteData.getSite(id);
    if (!site) throw new Error(`Site ${id} not found`);
    return site;
  }

  /** Completes a request that names no repository: it means the site's own. */
  #toRepository(
    id: string,
    { provider, accountId, resticRepoId }: StorageAccount & { resticRepoId?: string },
  ): StorageAccount & { resticRepoId: string } {
    const [ownRepoId] = getResticRepoIds(this.#getSite(id));
    const repoId = resticRepoId || ownRepoId;
    if (!repoId) throw new Error(`No backup repository found for site ${id}`);
    return { provider, accountId, resticRepoId: repoId };
  }

  /** What a site shows until this is disposed. */
  #showProgress(id: string, status: SiteStatus, label: string): Disposable {
    return { [Symbol.dispose]: this.#services.siteProgress.begin(id, status, label) };
  }

  async #track(event: string, properties: AnalyticsProperties, task: () => Promise<void>): Promise<void> {
    await trackTask(this.#services.analyticsV2, event, properties, task);
  }

  /** Also tells people, who may be somewhere else by now, how it has ended. Those who have cancelled know already. */
  async #report({ event, properties, success, failure }: Report, task: () => Promise<void>): Promise<void> {
    const tell = (toastType: ToastRequest["toastType"], message: string) =>
      this.#services.sendIPCEvent("showToast", { toastTrigger: "backup", toastType, message });
    try {
      await this.#track(event, properties, task);
    } catch (error) {
      if (!(error instanceof BackupPasswordCancelledError)) {
        this.#tools.logger.error(failure, { error });
        tell("error", `${failure}: ${describeReason(error)}`);
      }
      throw error;
    }
    tell("success", success);
  }
}

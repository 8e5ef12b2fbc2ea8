import { action, computed, makeObservable, observable, ObservableMap, observableRef, runInAction } from "mobx";
import { BACKUP_PASSWORD_CANCELLED_MESSAGE } from "../../shared/constants/backup.ts";
import type { BackupRequests, SnapshotAddress } from "../../shared/ipc/backupMessages.ts";
import { ipcEvents } from "../../shared/ipc/ipcEvents.ts";
import { getLogger } from "../../shared/logging.ts";
import type { BackupMetadata } from "../../shared/types/BackupMetadata.ts";
import { ipcAsync, type IpcAsyncError } from "../_helpers/ipcAsync.ts";
import { LatestRequest } from "../_helpers/LatestRequest.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { toastHelper } from "../_modals/toastHelper.tsx";

type Request<Channel extends keyof BackupRequests> = Parameters<BackupRequests[Channel]>[0];

/** The ids of all things of which something is true. */
type Flags = ObservableMap<string, true>;

const logger = getLogger({ class: "BackupStore" });

/** The backups in all connected storage accounts, and what this window is doing with backups. */
export class BackupStore {
  // Sites. Their flags outlive the site's page.
  readonly isBackingUp: Flags = new ObservableMap();
  readonly isDeletingBackUp: Flags = new ObservableMap();
  // Snapshots.
  readonly isDeletingSnapshot: Flags = new ObservableMap();
  readonly isDownloadingSnapshot: Flags = new ObservableMap();
  readonly isEditingSnapshot: Flags = new ObservableMap();

  /** The newest first. */
  snapshots: readonly BackupMetadata[] = [];
  isLoadingSnapshots = false;
  /** Whether there may be others, because the latest attempt to load them has failed. */
  hasMissedSnapshots = false;
  /** Grows when the backups of a site or the accounts have changed, so that the pages that show them list them again. */
  siteBackupsVersion = 0;
  readonly #fetches = new LatestRequest();

  constructor() {
    makeObservable(this, {
      snapshots: observableRef,
      isLoadingSnapshots: observable,
      hasMissedSnapshots: observable,
      siteBackupsVersion: observable,
      hasSnapshots: computed,
      operationsInProgress: computed,
      snapshotsByResticRepo: computed,
      backupSiteOptions: computed,
      resetSnapshots: action,
      refreshSiteBackups: action,
    });
    // People may end a sign-in in their browser while a list is shown here.
    for (const { ACCOUNT_ADDED, ACCOUNT_REMOVED } of [ipcEvents.DROPBOX, ipcEvents.GOOGLE_DRIVE]) {
      onIPCEvent(ACCOUNT_ADDED, () => this.refreshSiteBackups());
      onIPCEvent(ACCOUNT_REMOVED, () => this.refreshSiteBackups());
    }
  }

  get hasSnapshots(): boolean {
    return this.snapshots.length > 0;
  }

  /** Whether any snapshot is being worked on. */
  get operationsInProgress(): boolean {
    return [this.isDeletingSnapshot, this.isDownloadingSnapshot, this.isEditingSnapshot].some(({ size }) => size > 0);
  }

  get snapshotsByResticRepo(): ReadonlyMap<string, readonly BackupMetadata[]> {
    return Map.groupBy(this.snapshots, ({ resticRepoId }) => resticRepoId);
  }

  /** The names of the sites, by the ids of their repositories. */
  get backupSiteOptions(): Record<string, string> {
    return Object.fromEntries([...this.snapshotsByResticRepo].map(([repoId, [newest]]) => [repoId, newest!.siteName]));
  }

  readonly isSiteBackingUp = (siteId: string): boolean => this.isBackingUp.has(siteId);
  readonly isSiteDeletingBackup = (siteId: string): boolean => this.isDeletingBackUp.has(siteId);
  readonly isSnapshotDeleting = (snapshotId: string): boolean => this.isDeletingSnapshot.has(snapshotId);
  readonly isSnapshotDownloading = (snapshotId: string): boolean => this.isDownloadingSnapshot.has(snapshotId);
  readonly isSnapshotEditing = (snapshotId: string): boolean => this.isEditingSnapshot.has(snapshotId);

  getSnapshotMetadata(snapshotId: string): BackupMetadata | undefined {
    return this.snapshots.find((snapshot) => snapshot.snapshotId === snapshotId);
  }

  getSnapshotsForResticRepo(resticRepoId: string): readonly BackupMetadata[] {
    return this.snapshotsByResticRepo.get(resticRepoId) ?? [];
  }

  /** Also gives up a list that is on its way, since it may be out of date. */
  resetSnapshots(): void {
    this.#fetches.begin();
    this.snapshots = [];
    this.isLoadingSnapshots = false;
  }

  /** Loads the snapshots of all accounts. If that fails, the user is told, and those that were known stay. */
  async fetchSnapshots(): Promise<void> {
    const isLatest = this.#fetches.begin();
    runInAction(() => (this.isLoadingSnapshots = true));
    const snapshots = await ipcAsync("backup:getSnapshots").catch((error: unknown) => {
      logger.error("Failed to fetch snapshots:", { error });
      tellFailure("Failed to fetch snapshots", error);
    });
    // A later request may already have answered, and knows more.
    if (!isLatest()) return;
    runInAction(() => {
      this.snapshots = snapshots ?? this.snapshots;
      this.hasMissedSnapshots = !snapshots;
      this.isLoadingSnapshots = false;
    });
  }

  async deleteSnapshot({ provider, accountId, snapshotId, resticRepoId }: SnapshotAddress): Promise<void> {
    await during(this.isDeletingSnapshot, snapshotId, () =>
      tellOutcome("Snapshot successfully deleted", "Failed to delete snapshot", async () => {
        await ipcAsync("backup:deleteSnapshot", { provider, accountId, snapshotId, resticRepoId });
        this.#showChange(snapshotId, () => []);
        await this.fetchSnapshots();
      }),
    );
  }

  async downloadSnapshotAsZip(snapshot: BackupMetadata): Promise<void> {
    await during(this.isDownloadingSnapshot, snapshot.snapshotId, () =>
      tellOutcome("Snapshot downloaded to Downloads folder", "Failed to download snapshot", () =>
        ipcAsync("backup:downloadZipForSnapshot", snapshot),
      ),
    );
  }

  async editSnapshotDescription(request: Request<"backup:editSnapshotDescription">): Promise<void> {
    await during(this.isEditingSnapshot, request.backup.snapshotId, () =>
      tellOutcome("Description successfully updated", "Failed to update description", async () => {
        await ipcAsync("backup:editSnapshotDescription", request);
        this.#showChange(request.backup.snapshotId, (snapshot) => [{ ...snapshot, note: request.newDescription }]);
        await this.fetchSnapshots();
      }),
    );
  }

  /** The list may not come again, and then the known one stays. */
  #showChange(snapshotId: string, change: (snapshot: BackupMetadata) => BackupMetadata[]): void {
    runInAction(() => {
      this.snapshots = this.snapshots.flatMap((each) => (each.snapshotId === snapshotId ? change(each) : [each]));
    });
  }

  /** Makes pages that show backups list them again, and others when they are next shown. */
  refreshSiteBackups(): void {
    this.siteBackupsVersion++;
    this.resetSnapshots();
  }

  async createBackup(request: Request<"backup:createBackup">): Promise<void> {
    await during(this.isBackingUp, request.site.id, async () => {
      // The main process tells the user how it has ended.
      await ipcAsync("backup:createBackup", request).catch(() => {});
      this.refreshSiteBackups();
    });
  }

  async deleteBackup(request: Request<"backup:deleteBackup">): Promise<void> {
    await during(this.isDeletingBackUp, request.site.id, () =>
      tellOutcome("Backup successfully deleted", "Failed to delete backup", async () => {
        await ipcAsync("backup:deleteBackup", request);
        this.refreshSiteBackups();
      }),
    );
  }

  async editBackupDescription(request: Request<"backup:editBackupDescription">): Promise<void> {
    await tellOutcome("Description successfully updated", "Failed to update description", async () => {
      await ipcAsync("backup:editBackupDescription", request);
      this.refreshSiteBackups();
    });
  }
}

/** Sets a flag while the task runs. Does nothing if it is set already. */
async function during(flags: Flags, id: string, task: () => Promise<void>): Promise<void> {
  if (flags.has(id)) return;
  runInAction(() => flags.set(id, true));
  await task().finally(() => runInAction(() => flags.delete(id)));
}

/** Doesn't tell those who gave no password that nothing has happened: they know. */
async function tellOutcome(success: string, failure: string, task: () => Promise<void>): Promise<void> {
  try {
    await task();
    toastHelper({ toastTrigger: "backup", toastType: "success", message: success });
  } catch (error) {
    if ((error as IpcAsyncError).messageMain !== BACKUP_PASSWORD_CANCELLED_MESSAGE) tellFailure(failure, error);
  }
}

function tellFailure(failure: string, error: unknown): void {
  const message = `${failure}: ${(error as IpcAsyncError).messageMain || "Unknown error"}`;
  toastHelper({ toastTrigger: "backup", toastType: "error", message });
}

import { getLogger } from "../../shared/logging.ts";
import { BackupStore } from "./BackupStore.ts";
import { ConnectStore } from "./connect/ConnectStore.ts";
import { DezorOzizViewerStore } from "./connect/DezorOzizViewerStore.ts";
import { CreateSiteStore } from "./createSite/CreateSiteStore.ts";
import { FeatureFlagStore } from "./FeatureFlagStore.ts";
import { createFirstStores, firstStores } from "./firstStores.ts";
import { ImportBackupStore } from "./ImportBackupStore.ts";
import { OfflineStore } from "./OfflineStore.ts";
import { DropboxStore, GoogleDriveStore } from "./StorageAccountsStore.ts";
import { TarnwellStore } from "./TarnwellStore.ts";
import { VelStore } from "./VelStore.ts";

const logger = getLogger({ class: "RootStore" });

/** The stores of this window. Add-ons get them as their `store`. */
export let $root: RootStore;

/**
 * Owns all stores of a window. They are created once and live as long as the window. The first screen does without this
 * module, so a new store belongs here unless that screen reads it.
 */
export class RootStore {
  readonly #first = $root ? createFirstStores() : firstStores;
  readonly $router = this.#first.$router;
  readonly $offline = new OfflineStore();
  readonly $sites = this.#first.$sites;
  readonly $backup = new BackupStore();
  readonly $dropbox = new DropboxStore();
  readonly $googleDrive = new GoogleDriveStore();
  readonly $createSite = new CreateSiteStore([this.$dropbox, this.$googleDrive]);
  readonly $importBackup = new ImportBackupStore();
  readonly $tarnwell = new TarnwellStore();
  readonly $vel = new VelStore();
  readonly $connect = new ConnectStore(this.$tarnwell, this.$vel, this.$sites);
  readonly $dezorOzizViewer = new DezorOzizViewerStore();
  readonly $hub = this.#first.$hub;
  readonly $banner = this.#first.$banner;
  readonly $featureFlags = new FeatureFlagStore();

  constructor(forceNewInstance = false) {
    if (!$root || forceNewInstance) return;
    logger.warn(
      "Warning: RootStore is a singleton, an instance already exists, and you called `new`. While the existing " +
        "instance will be returned here, it's best to switch it to `getInstance`.",
    );
    return $root;
  }

  static getInstance(mock?: Partial<RootStore>, prewipe = false, forceNewInstance = false): RootStore {
    if (!$root || forceNewInstance) $root = new RootStore(true);
    if (mock) mockRootStoreReplace($root, mock, prewipe);
    return $root;
  }
}

/** Replaces stores with mocks. With `prewipe`, stores without a mock become undefined. */
export function mockRootStoreReplace(instance: RootStore, mock: Partial<RootStore>, prewipe: boolean): void {
  if (prewipe) Object.assign(instance, Object.fromEntries(Object.keys(instance).map((name) => [name, undefined])));
  Object.assign(instance, mock);
}

RootStore.getInstance();

import { configure } from "mobx";
import { getLogger } from "../../shared/logging.ts";
import { BannerStore } from "./BannerStore.ts";
import { CreateSiteStore } from "./createSite/CreateSiteStore.ts";
import { FeatureFlagStore } from "./FeatureFlagStore.ts";
import { HubStore } from "./HubStore.ts";
import { OfflineStore } from "./OfflineStore.ts";
import { RouterStore } from "./RouterStore.ts";
import { SitesStore } from "./SitesStore.ts";

configure({ enforceActions: "always" });

const logger = getLogger({ class: "RootStore" });

/** The stores of this window. Add-ons get them as their `store`. */
export let $root: RootStore;

/** Owns all stores of a window. They are created once, in this order, and live as long as the window. */
export class RootStore {
  readonly $router = new RouterStore();
  readonly $offline = new OfflineStore();
  readonly $sites = new SitesStore();
  readonly $hub = new HubStore();
  readonly $banner = new BannerStore();
  readonly $featureFlags = new FeatureFlagStore();
  readonly $createSite = new CreateSiteStore();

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

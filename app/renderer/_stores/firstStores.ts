import { configure } from "mobx";
import { BannerStore } from "./BannerStore.ts";
import { HubStore } from "./HubStore.ts";
import { RouterStore } from "./RouterStore.ts";
import { SidebarStore } from "./SidebarStore.ts";
import { SitesStore } from "./SitesStore.ts";

configure({ enforceActions: "always" });

/**
 * Creates the stores that the first screen reads, and the one that keeps the addresses of sites right. All others come
 * with `RootStore`, which is loaded later.
 */
export const createFirstStores = () => ({
  $router: new RouterStore(),
  $sites: new SitesStore(),
  $hub: new HubStore(),
  $banner: new BannerStore(),
});

export const firstStores = createFirstStores();

/** Not part of `RootStore`, because add-ons find the same in the GraphQL cache. */
export const $sidebar = new SidebarStore();

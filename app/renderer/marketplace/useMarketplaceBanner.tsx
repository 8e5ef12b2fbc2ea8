/*
 * Compares the add-ons that are enabled with those that are loaded and keeps one banner in the
 * banner store in step with the result. The hook derives a yes or no on each render, and an effect
 * passes it on to the store. The button of the banner only sends an IPC event, so the relaunch
 * itself happens outside the renderer.
 */
import { type ContextType, useEffect } from "react";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { Banner } from "../_components/feedback/Banner.tsx";
import type { AddonsContext } from "../_stores/AddonsContext.ts";
import { BannerStoreDomain, type NewBanner } from "../_stores/BannerStore.ts";
import { useRootStores } from "../_stores/useRootStores.ts";

type Addons = Pick<ContextType<typeof AddonsContext>, "updatedAddons" | "enabledAddons" | "loadedAddons">;

const relaunchBanner: NewBanner = {
  id: "marketplace-relaunch",
  domain: BannerStoreDomain.MARKETPLACE,
  component: (
    <Banner
      variant="warning"
      buttonText="Relaunch"
      buttonOnClick={() => sendIPCEvent("addonInstallerService:relaunch")}
    >
      <strong>Heads-up!</strong> Orvel needs to relaunch for your Add-on changes to take effect.
    </Banner>
  ),
};

/** Shows a banner on all pages about add-ons while other add-ons are running than those that are enabled. */
export function useMarketplaceBanner(addons: Addons): void {
  const { $banner } = useRootStores().$root;
  const isNeeded = needsRelaunch(addons);
  // The effect depends on the boolean and not on the lists, so a new list that leads to the same
  // answer doesn't touch the store again.
  useEffect(() => {
    if (isNeeded) $banner.addBanner(relaunchBanner);
    else $banner.removeBanner(relaunchBanner.id);
  }, [isNeeded, $banner]);
}

export function needsRelaunch({ updatedAddons, enabledAddons, loadedAddons }: Addons): boolean {
  const enabled = Object.keys(enabledAddons);
  // An add-on can be loaded from two folders.
  const loaded = new Set(loadedAddons.map(({ name }) => name));
  // Names in both collections are unique, so equal sizes plus every enabled name being loaded
  // means equal sets. The size alone isn't enough: with a and b enabled and a and c loaded, both
  // sizes are 2, but b is missing, so the result is true.
  return updatedAddons.length > 0 || enabled.length !== loaded.size || enabled.some((name) => !loaded.has(name));
}

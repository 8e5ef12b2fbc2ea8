import { useCallback, useEffect, useMemo, useRef } from "react";
import type { Blueprint } from "../../shared/types/Blueprint.ts";
import { Banner } from "../_components/feedback/Banner.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import { useAnswer } from "../_hooks/useAnswer.ts";

interface GetBlueprintsOptions {
  /** Tells the user if the Blueprints can't be read. */
  showBannerOnError?: boolean;
  /** The name that `containsBlueprint` is about. */
  checkForBlueprint?: string;
}

const bannerId = "blueprint-banner";
const none: Blueprint[] = [];

/** The saved Blueprints by name, kept up to date while the screen is shown, and a banner for what became of them. */
export function useGetBlueprints({ showBannerOnError, checkForBlueprint = "" }: GetBlueprintsOptions = {}) {
  const { $banner } = useRootStores().$root;
  const removeBanner = useCallback(() => $banner.removeBanner(bannerId), [$banner]);
  const showBanner = (variant: "success" | "error", message: string) => {
    removeBanner();
    const component = (
      <Banner variant={variant} onDismiss={removeBanner}>
        <strong>{message}</strong>
      </Banner>
    );
    $banner.addBanner({ id: bannerId, component });
  };

  const lastKnown = useRef(none);
  const { value, askAgain: getBlueprints } = useAnswer("blueprints", async () => {
    try {
      lastKnown.current = await ipcAsync("blueprintsService:getBlueprints");
    } catch (error) {
      reportError(error);
      if (showBannerOnError) showBanner("error", "Couldn't get Blueprints. See the Orvel log for more details.");
    }
    return lastKnown.current;
  });
  const blueprints = useMemo(
    () => (value ?? none).toSorted((one, other) => one.name.localeCompare(other.name)),
    [value],
  );

  useEffect(() => onIPCEvent("blueprints:refreshUIState", getBlueprints), [getBlueprints]);
  useEffect(() => removeBanner, [removeBanner]);

  return {
    blueprints,
    /** Keeps the old list until the new one is there. */
    getBlueprints,
    /** True until the first answer. */
    isLoadingBlueprints: value === undefined,
    showBanner,
    removeBanner,
    containsBlueprint: blueprints.some(({ name }) => name === checkForBlueprint),
  };
}

import { FEATURE_FLAGS } from "../../../shared/constants/features.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";

/** Whether the user has to sign in to the hub before a Live Link can open. Has to be called by an observer. */
export function useMissingAccount(): boolean {
  const { $featureFlags, $hub } = useRootStores().$root;
  return $featureFlags.isEnabled(FEATURE_FLAGS.REQUIRE_ACCOUNT_FOR_LIVE_LINKS) && !$hub.user;
}

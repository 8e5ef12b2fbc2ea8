import { HostId } from "../../shared/constants/siteRecords.ts";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import { ConnectButton } from "./ConnectButton.tsx";
import { signInToTarnwell } from "./tarnwellSignIn.ts";

/** Lets the user sign in to a hosting platform in the browser. */
export function HostSignInButton({ hostId }: { hostId: HostId }) {
  const { $hostAdapters } = useRootStores().$root.$connect;
  const signIn = async () => {
    const isTarnwell = hostId === HostId.TARNWELL;
    analyticsV2.trackEvent("v2_connect_start_host_auth_flow", { host: isTarnwell ? "TW" : "VEL" });
    if (isTarnwell) await signInToTarnwell();
    // If it fails, the main process tells the user why.
    else await ipcAsync("velOauth:authenticate").catch(() => undefined);
  };
  return (
    <ConnectButton aria-label={`Sign in to ${$hostAdapters.getHostAdapter(hostId)?.name}.`} onConnect={signIn}>
      Sign in
    </ConnectButton>
  );
}

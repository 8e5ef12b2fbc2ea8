import { HostId } from "../../shared/constants/siteRecords.ts";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import type { ConnectHostAdapterConfig } from "../_stores/connect/ConnectHostAdapterConfig.ts";
import { ConnectButton } from "./ConnectButton.tsx";
import { signInToTarnwell } from "./tarnwellSignIn.ts";

/** Lets the user sign in to a hosting platform in the browser. */
export function HostSignInButton({ host }: { host: ConnectHostAdapterConfig }) {
  const signIn = async () => {
    analyticsV2.trackEvent("v2_connect_start_host_auth_flow", { host: host.usageName });
    if (host.id === HostId.TARNWELL) await signInToTarnwell();
    // If it fails, the main process tells the user why.
    else await ipcAsync("velOauth:authenticate").catch(() => undefined);
  };
  return (
    <ConnectButton aria-label={`Sign in to ${host.name}.`} onConnect={signIn}>
      Sign in
    </ConnectButton>
  );
}

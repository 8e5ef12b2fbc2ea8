import { observer } from "mobx-react-lite";
import { UnreachableAccount } from "../_accounts/UnreachableAccount.tsx";
import { LoadingDots } from "../_components/feedback/LoadingDots.tsx";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import { ConnectedSites } from "./ConnectedSites.tsx";
import { HostingPlatformLanding } from "./HostingPlatformLanding.tsx";

export const HostingPlatforms = observer(function HostingPlatforms() {
  const { $connect, $tarnwell, $vel } = useRootStores().$root;
  if ($connect.$users.connectionsByUser.length > 0) return <ConnectedSites />;
  const isLoading = $vel.isLoading || $tarnwell.isLoading;
  if (!isLoading && !$vel.authed && !$tarnwell.authed) return <HostingPlatformLanding />;
  return <EmptyArea border={false}>{isLoading ? <LoadingDots /> : <UnreachableAccount />}</EmptyArea>;
});

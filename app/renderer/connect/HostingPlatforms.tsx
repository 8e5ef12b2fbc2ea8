import { observer } from "mobx-react-lite";
import { useRootStores } from "../_stores/useRootStores.ts";
import { ConnectedSites } from "./ConnectedSites.tsx";
import { HostingPlatformLanding } from "./HostingPlatformLanding.tsx";

export const HostingPlatforms = observer(function HostingPlatforms() {
  const { connectionsByUser } = useRootStores().$root.$connect.$users;
  return connectionsByUser.length > 0 ? <ConnectedSites /> : <HostingPlatformLanding />;
});

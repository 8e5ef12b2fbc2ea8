import { observer } from "mobx-react-lite";
import { ContextMenu } from "../_components/menus/ContextMenu.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import type { SiteStore } from "../_stores/SiteStore.ts";

/** Lets whoever is signed in there end the connection of a local site. Both sites stay as they are. */
export const ConnectHostDropdown = observer(function ConnectHostDropdown({ $site }: { $site: SiteStore }) {
  const { hostAdapter, $user } = $site.$connect;
  if (!$user) return null;
  const disconnect = () => {
    analyticsV2.trackEvent("v2_connect_disconnect_site", { host: hostAdapter?.usageName ?? "unknown" });
    $site.removeConnectData().catch(reportError);
  };
  return (
    <ContextMenu
      aria-label={`Connection of ${$site.name}`}
      items={[{ label: "Disconnect", color: "red", onClick: disconnect }]}
    />
  );
});

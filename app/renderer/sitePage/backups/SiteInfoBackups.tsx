/*
 * Decides whether a site can have backups here and which provider is used. Headless sites get a
 * hint, and without a connected account the user is offered to connect one. Otherwise SiteBackups
 * takes over, with the provider kept in this component's state, so that both connecting an account
 * and the dropdown can set it.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { storageProviders } from "../../../shared/constants/backup.ts";
import { StorageConnect } from "../../_accounts/StorageConnect.tsx";
import { OfflineBanner } from "../../_components/feedback/OfflineBanner.tsx";
import { SiteInfoInnerPane } from "../../_components/text/SiteInfoInnerPane.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import type { SiteRouteChildrenProps } from "../routeChildrenProps.ts";
import { Hint } from "./Hint.tsx";
import { SiteBackups } from "./SiteBackups.tsx";

/** The tab for a site's backups, or what has to be done before it can have some. */
export const SiteInfoBackups = observer(function SiteInfoBackups({ site }: Pick<SiteRouteChildrenProps, "site">) {
  const { $dropbox, $googleDrive, $offline } = useRootStores().$root;
  const accountStores = { dropbox: $dropbox, googleDrive: $googleDrive };
  const connected = storageProviders.filter((each) => accountStores[each].hasAccounts);
  // Counts only on the first render. One connected provider is chosen at once; with none or two
  // the user has to choose. Accounts connected later don't change it, which is why connect sets it
  // itself.
  const [provider, selectProvider] = useState(connected.length === 1 ? connected[0] : undefined);

  if (site.customOptions?.useHeadlessFramework === "on") {
    return (
      <SiteInfoInnerPane>
        <Hint>Backups are not supported for headless sites.</Hint>
      </SiteInfoInnerPane>
    );
  }
  const connect = async (name: "google" | "dropbox") => {
    // The connect buttons say "google" where the stores and the provider type say "googleDrive".
    const chosen = name === "google" ? "googleDrive" : "dropbox";
    // An attempt that ends without success leaves the provider as it was.
    if (await accountStores[chosen].authenticate()) selectProvider(chosen);
  };
  return (
    <>
      <OfflineBanner offline={$offline.offline} />
      {connected.length === 0 ? (
        <SiteInfoInnerPane>
          <StorageConnect handleConnect={connect} />
        </SiteInfoInnerPane>
      ) : (
        <SiteBackups
          site={site}
          provider={provider}
          accounts={{ dropbox: $dropbox.accounts, googleDrive: $googleDrive.accounts }}
          onChooseProvider={selectProvider}
        />
      )}
    </>
  );
});

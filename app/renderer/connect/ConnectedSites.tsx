import { observer } from "mobx-react-lite";
import { useLayoutEffect, useMemo, useState } from "react";
import { UnreachableAccount } from "../_accounts/UnreachableAccount.tsx";
import { LoadingDots } from "../_components/feedback/LoadingDots.tsx";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Text } from "../_components/text/Text.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import styles from "./listPage.module.css";
import { ConnectSitesBanner } from "./ConnectSitesBanner.tsx";
import { ConnectSitesSearchInput } from "./ConnectSitesSearchInput.tsx";
import { NoRemoteSites, NoSearchResults, RemoteSiteList } from "./RemoteSiteList.tsx";
import { searchSites } from "./searchSites.ts";

/** The remote sites of all connected accounts. */
export const ConnectedSites = observer(function ConnectedSites() {
  const { $remoteSites, $users } = useRootStores().$root.$connect;
  const { failuresForRequests, isLoading, remoteSitesFilteredCompatible: sites } = $remoteSites;
  const { connectionsByUser } = $users;
  // Somebody may have signed out since then, or the next request may have worked.
  const failures = [...failuresForRequests].filter(
    (connection) => connectionsByUser.includes(connection) && connection.hasFailed,
  );
  const [term, setTerm] = useState("");
  const found = useMemo(() => searchSites(sites, term), [sites, term]);

  // Before the first paint, so that nobody sees an old list, or that there are no sites.
  useLayoutEffect(() => {
    $remoteSites.requestSitesForAllConnections().catch(ignoreFailure);
  }, [$remoteSites, connectionsByUser]);

  return (
    <div className={styles.page}>
      {failures.length > 0 && (
        <ConnectSitesBanner
          failures={failures}
          retryFn={() => void $remoteSites.retryRequestSitesForConnectionFailures().catch(ignoreFailure)}
          dismissFn={() => $remoteSites.clearRequestSitesForConnectionFailures()}
        />
      )}
      <div className={styles.tools}>
        <ConnectSitesSearchInput onChange={setTerm} />
      </div>
      {isLoading ? (
        <EmptyArea border={false}>
          <LoadingDots />
          <Text dimmed>Loading sites from hosts...</Text>
        </EmptyArea>
      ) : found.length > 0 ? (
        <RemoteSiteList
          // Another list begins at its top, and has its heading elsewhere.
          key={`${found.length} ${term}`}
          sites={found}
          incompatibleSites={term ? [] : $remoteSites.remoteSitesFilteredIncompatible}
        />
      ) : sites.length > 0 ? (
        <NoSearchResults term={term} />
      ) : connectionsByUser.every(({ hasFailed }) => !hasFailed) ? (
        <NoRemoteSites />
      ) : (
        // The banner says more, until somebody closes it.
        failures.length === 0 && (
          <EmptyArea border={false}>
            <UnreachableAccount />
          </EmptyArea>
        )
      )}
    </div>
  );
});

/** The banner names the platforms that have failed. */
const ignoreFailure = () => {};

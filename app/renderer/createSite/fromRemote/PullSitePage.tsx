import { useState } from "react";
import { Redirect, Route, Switch, type RouteComponentProps } from "react-router-dom";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { findFreeName } from "../../../shared/helpers/findFreeName.ts";
import { joinPaths } from "../../../shared/helpers/joinPaths.ts";
import { proposeSiteNicename } from "../../../shared/helpers/proposeSiteNicename.ts";
import { TabNav } from "../../_components/navigation/TabNav.tsx";
import { pageContext } from "../../_helpers/pageContext.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import type { ConnectStore } from "../../_stores/connect/ConnectStore.ts";
import type { ConnectHostUser } from "../../_stores/connect/ConnectUsersStore.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { findNameProblem, isDomainTaken } from "../../_validation/findSiteInfoProblem.ts";
import type { RouteChildrenProps } from "../../app/routeChildrenProps.ts";
import { CreateSheet } from "../CreateSheet.tsx";
import styles from "./PullSitePage.module.css";
import { PullSiteExisting } from "./PullSiteExisting.tsx";
import { PullSiteSite } from "./PullSiteSite.tsx";

type PullSitePageProps = RouteComponentProps & Pick<RouteChildrenProps, "sites">;

const routes = { newSite: "/main/pull-site/", existing: "/main/pull-site/existing" };

/** Connects a remote site with a new site, or with one that is there already, and pulls it for the first time. */
export function PullSitePage({ history, location, sites }: PullSitePageProps) {
  const { $connect } = useRootStores().$root;
  const [query] = useState(() => new URLSearchParams(location.search));
  // The list of remote sites may be loaded again meanwhile, and is empty until then.
  const [remoteSite] = useState(() => findRemoteSite($connect, query));
  const [siteSettings, setSiteSettings] = useState(() => {
    const { sitesPath, tld } = pageContext.newSiteDefaults;
    const localSites = Object.values(sites);
    const getNiceName = (name: string) => proposeSiteNicename(name, tld, sites);
    // The same site may have been pulled before.
    const siteName = findFreeName(
      remoteSite?.remoteSiteName ?? "",
      (name) => !findNameProblem(name, localSites) && !isDomainTaken(getNiceName(name) + tld, localSites),
    );
    const niceName = getNiceName(siteName);
    return { siteName, siteDomain: niceName + tld, sitePath: joinPaths(sitesPath, niceName) };
  });

  if (!remoteSite) return <Redirect to="/main" />;
  const leave = () => history.push(query.get("returnPath") ?? "/main/connect/hosting-platforms");
  const view = {
    remoteSite,
    navigation: (
      <div className={styles.tabs}>
        <TabNav
          aria-label="Where to"
          tabs={[
            { path: routes.newSite + location.search, label: "Create a new site" },
            { path: routes.existing + location.search, label: "Pull to existing" },
          ]}
        />
      </div>
    ),
    onGoBack: leave,
  };
  return (
    <CreateSheet
      name={`Connect ${remoteSite.remoteSiteName}`}
      bar={null}
      closeButton={{ "aria-label": "Close connect site modal", ...getElTrackAttrs("PullSiteClose") }}
      onClose={leave}
    >
      <Switch>
        <Route path={routes.existing}>
          <PullSiteExisting {...view} sites={sites} />
        </Route>
        <Route>
          <PullSiteSite
            {...view}
            siteSettings={siteSettings}
            updateSiteSettings={(changes) => setSiteSettings((last) => ({ ...last, ...changes }))}
          />
        </Route>
      </Switch>
    </CreateSheet>
  );
}

function findRemoteSite({ $users }: ConnectStore, query: URLSearchParams): RemoteSite | undefined {
  try {
    const user = JSON.parse(query.get("user") ?? "{}") as Partial<ConnectHostUser>;
    const connection = $users.getConnectionForHostUser(user);
    return connection?._remoteSites.find(({ id }) => id === query.get("remoteSiteId"));
  } catch {
    // Any link can lead here.
    return undefined;
  }
}

import { useQuery } from "@apollo/client/react";
import { use } from "react";
import { Route, Switch } from "react-router-dom";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { routes } from "../../shared/constants/routes.ts";
import { computeAvailableAddonUpdateCount } from "../_actions/addonUpdates.ts";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { FileAddedIcon } from "../_components/icons/icons.tsx";
import { TabNav } from "../_components/navigation/TabNav.tsx";
import { NotificationCount } from "../_page/NotificationCount.tsx";
import { PageTitleBar } from "../_page/PageTitleBar.tsx";
import { AddonsContext } from "../_stores/AddonsContext.ts";
import { addonServiceClient } from "./addonServiceClient.ts";
import styles from "./Marketplace.module.css";
import { MarketplacePage } from "./MarketplacePage.tsx";
import { MarketplacePageHomeCommunity } from "./MarketplacePageHomeCommunity.tsx";
import { MarketplacePageHomeInstalled } from "./MarketplacePageHomeInstalled.tsx";
import { ADDONS_QUERY } from "./queries.ts";
import { useMarketplaceBanner } from "./useMarketplaceBanner.tsx";

/** The two lists of add-ons: all that there are, and those that are installed. */
export function MarketplacePageHome() {
  const addons = use(AddonsContext);
  useMarketplaceBanner(addons);
  const { data, loading } = useQuery(ADDONS_QUERY, { client: addonServiceClient });
  const updateCount = (data && computeAvailableAddonUpdateCount(addons.visibleAddons, data.addons)) ?? 0;

  const installed = (
    <span className={styles.tab} data-waiting={loading}>
      Installed
      {updateCount > 0 && <NotificationCount className={styles.count} notificationCount={updateCount} />}
    </span>
  );
  return (
    <MarketplacePage
      top={
        <>
          <PageTitleBar title="Add-ons">
            <TextButtonExternal
              {...getElTrackAttrs("AddonsGotoBuildInfo")}
              href={ORVELWP_LINKS.BUILD_ADDONS}
              leftIcon={<FileAddedIcon />}
            >
              Create an Add-on
            </TextButtonExternal>
          </PageTitleBar>
          <TabNav
            aria-label="Add-ons"
            tabs={[
              { path: routes.ADDONS_LISTINGS, label: "Library" },
              { path: routes.ADDONS_LISTINGS_INSTALLED, label: installed },
            ]}
          />
        </>
      }
    >
      <Switch>
        <Route exact path={routes.ADDONS_LISTINGS} component={MarketplacePageHomeCommunity} />
        <Route path={routes.ADDONS_LISTINGS_INSTALLED} component={MarketplacePageHomeInstalled} />
      </Switch>
    </MarketplacePage>
  );
}

import { Redirect, Switch } from "react-router-dom";
import { routes } from "../../shared/constants/routes.ts";
import { RoutePlus } from "../_page/RoutePlus.tsx";
import { withBannerContainer } from "../_page/withBannerContainer.tsx";
import { BannerStoreDomain } from "../_stores/BannerStore.ts";
import { MarketplacePageAddon } from "./MarketplacePageAddon.tsx";
import { MarketplacePageHome } from "./MarketplacePageHome.tsx";

/** The screen for add-ons: what there is, what is installed, and a page for each add-on. */
export const Marketplace = withBannerContainer(
  function Marketplace() {
    return (
      <Switch>
        <Redirect exact from={routes.ADDONS_INDEX} to={routes.ADDONS_LISTINGS} />
        <RoutePlus path={routes.ADDONS_LISTINGS} component={MarketplacePageHome} />
        <RoutePlus path={routes.ADDONS_SINGLE} component={MarketplacePageAddon} />
      </Switch>
    );
  },
  BannerStoreDomain.MARKETPLACE,
  "Add-ons",
);

import { observer } from "mobx-react-lite";
import { Route, Switch } from "react-router-dom";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { openConnectedAccounts } from "../_accounts/openConnectedAccounts.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { TabNav } from "../_components/navigation/TabNav.tsx";
import { PageTitleBar } from "../_page/PageTitleBar.tsx";
import { withBannerContainer } from "../_page/withBannerContainer.tsx";
import { BannerStoreDomain } from "../_stores/BannerStore.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import { CloudStorage } from "./CloudStorage.tsx";
import { HostingPlatforms } from "./HostingPlatforms.tsx";

const routes = { storage: "/main/connect", hosting: "/main/connect/hosting-platforms" };

/** What the application works with outside this computer: storage for backups, and hosting platforms. */
export const MainConnect = withBannerContainer(
  observer(function MainConnect() {
    const { $dropbox, $googleDrive, $tarnwell, $vel } = useRootStores().$root;
    const hasAccounts = $dropbox.hasAccounts || $googleDrive.hasAccounts || $vel.authed || $tarnwell.authed;
    return (
      <>
        <PageTitleBar title="Connect">
          <TextButtonExternal href={ORVELWP_LINKS.CONNECT}>Learn about Connect</TextButtonExternal>
          {hasAccounts && <Button onClick={openConnectedAccounts}>Manage connected accounts</Button>}
        </PageTitleBar>
        <TabNav
          aria-label="Connect"
          tabs={[
            { path: routes.storage, label: "Cloud storage" },
            { path: routes.hosting, label: "Hosting platforms" },
          ]}
        />
        <Switch>
          <Route path={routes.hosting} component={HostingPlatforms} />
          <Route component={CloudStorage} />
        </Switch>
      </>
    );
  }),
  BannerStoreDomain.CONNECT,
  "Connect",
);

import { AppWindow, CloudUpload, Layers, LayoutGrid, LifeBuoy, Plus, Puzzle } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useLocation } from "react-router-dom";
import { getHubUrls } from "../../shared/constants/hub.ts";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { Icon } from "../_components/Icon.tsx";
import { whenFirstScreenIsShown } from "../_helpers/firstScreen.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { loadWhenShown } from "../_page/loadWhenShown.tsx";
import { firstStores } from "../_stores/firstStores.ts";
import { LoginTab } from "./LoginTab.tsx";
import styles from "./MainVerticalNav.module.css";
import { NavItem } from "./NavItem.tsx";

interface MainVerticalNavProps {
  selectedSites: readonly string[];
  isDrawerOpen: boolean;
  onToggleDrawer: () => void;
}

const AddonUpdateCount = loadWhenShown(async () => {
  // Although it is a part of the first screen, that must not wait for it.
  await whenFirstScreenIsShown;
  return (await import("./otherScreens.ts")).AddonUpdateCount;
});

/** Parts of the main page that have their own item in the navigation. */
const otherParts = ["tarnwell", "connect", "support", "marketplace", "blueprints"].map((name) => `/main/${name}`);

/** The main navigation, at the left edge of the window. */
export const MainVerticalNav = observer(function MainVerticalNav(props: MainVerticalNavProps) {
  const { selectedSites, isDrawerOpen, onToggleDrawer } = props;
  const { $hub } = firstStores;
  const { pathname } = useLocation();
  const isWithin = (path: string) => pathname.startsWith(path);
  const [selectedSite] = selectedSites;
  const { user } = $hub;

  return (
    <nav id="Sidebar" className={`TID_Main_Nav ${styles.nav}`} aria-label="Orvel Task Sidebar">
      <LoginTab
        showLoginButton={!user}
        {...(user && { username: user.name, userEmail: user.email })}
        {...(user?.photo_url && { avatarUrl: user.photo_url })}
        initials={user?.initials}
        onClickLogin={$hub.login}
        onClickLogout={() => void $hub.logout().catch(reportError)}
        onClickAccount={() => void ipcAsync("browserService:launch", getHubUrls().ACCOUNT_URL).catch(reportError)}
        refreshHubAuth={() => {
          if (user) void $hub.refreshHubAuth();
        }}
      />
      <NavItem
        icon={AppWindow}
        tooltip="Orvel sites"
        to={selectedSite === undefined ? "/main" : `/main/site-info/${selectedSite}`}
        isCurrent={isWithin("/main") && !otherParts.some(isWithin)}
      />
      <NavItem icon={CloudUpload} tooltip="Connect" to="/main/connect" isCurrent={isWithin("/main/connect")} />
      <NavItem icon={Layers} tooltip="Blueprints" to="/main/blueprints" isCurrent={isWithin("/main/blueprints")} />
      <NavItem icon={Puzzle} tooltip="Add-ons" to="/main/marketplace" isCurrent={isWithin("/main/marketplace")}>
        <AddonUpdateCount />
      </NavItem>
      <NavItem icon={LifeBuoy} tooltip="Support" to="/main/support" isCurrent={isWithin("/main/support")} />
      <div className={styles.filler} />
      <Tooltip content="More from Veltrane" position="right">
        <button
          type="button"
          id="ProductDrawerButton"
          className={styles.item}
          aria-label="Toggle ‘More from Veltrane’ drawer"
          aria-expanded={isDrawerOpen}
          aria-controls="ProductDrawer"
          onClick={onToggleDrawer}
        >
          <Icon of={LayoutGrid} size={20} />
        </button>
      </Tooltip>
      <NavItem isMain icon={Plus} tooltip="Add Orvel site" to="/main/create-site" />
    </nav>
  );
});

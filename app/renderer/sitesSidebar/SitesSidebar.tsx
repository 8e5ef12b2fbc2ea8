import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { Title } from "../_components/text/Title.tsx";
import type { RouteChildrenProps } from "../app/routeChildrenProps.ts";
import { $sidebar } from "../_stores/firstStores.ts";
import { act } from "./withActions.ts";
import { SiteList } from "./SiteList.tsx";
import styles from "./SitesSidebar.module.css";
import { SitesSidebarStatusBar } from "./SitesSidebarStatusBar.tsx";
import { SitesSidebarToolbar } from "./SitesSidebarToolbar.tsx";

/** What the list needs to show and change the selection. */
export type SelectionProps = Pick<
  RouteChildrenProps,
  "selectedSites" | "selectSite" | "selectSites" | "unselectSite" | "deleteMultipleSitesConfirm"
>;

interface SitesSidebarProps extends SelectionProps {
  /** True while the window has just opened. */
  fadeIn: boolean;
}

const setCollapsed = (collapsed: boolean) => act(({ setSidebarCollapsed }) => setSidebarCollapsed(collapsed));

/** All sites in their groups. */
export const SitesSidebar = observer(function SitesSidebar({ fadeIn, ...selection }: SitesSidebarProps) {
  const collapsed = $sidebar.sidebarCollapsed;

  // The page of a site can ask for a new group too, whose name is entered here.
  useEffect(() => {
    if (!collapsed) return;
    const expand = () => setCollapsed(false);
    window.addEventListener("createSiteGroup", expand);
    return () => window.removeEventListener("createSiteGroup", expand);
  }, [collapsed]);

  return (
    <aside className={styles.sidebar} data-fade-in={fadeIn} data-collapsed={collapsed}>
      <header className={styles.header}>
        <span className={`${styles.title} ${styles.expandedOnly}`}>
          <Title tag="h1" size="medium">
            Orvel sites
          </Title>
        </span>
        <SitesSidebarToolbar collapsed={collapsed} toggleSidebarCollapsed={setCollapsed} />
      </header>
      <SiteList {...selection} />
      <SitesSidebarStatusBar />
    </aside>
  );
});

import { memo, useEffect } from "react";
import { Title } from "../_components/text/Title.tsx";
import type { RouteChildrenProps } from "../app/routeChildrenProps.ts";
import {
  SidebarCollapsedDocument,
  useSetSidebarCollapsedMutation,
  useSidebarCollapsedQuery,
} from "../_graphql/operations.ts";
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

/** All sites in their groups. */
export const SitesSidebar = memo(function SitesSidebar({ fadeIn, ...selection }: SitesSidebarProps) {
  const collapsed = useSidebarCollapsedQuery().data?.sidebarCollapsed ?? false;
  const [setCollapsed] = useSetSidebarCollapsedMutation({
    update: (cache, { data }) => {
      const sidebarCollapsed = Boolean(data?.setSidebarCollapsed);
      cache.writeQuery({ query: SidebarCollapsedDocument, data: { sidebarCollapsed } });
    },
  });
  const toggleSidebarCollapsed = (sidebarCollapsed: boolean) => {
    setCollapsed({ variables: { sidebarCollapsed } }).catch(reportError);
  };

  // The page of a site can ask for a new group too, whose name is entered here.
  useEffect(() => {
    if (!collapsed) return;
    const expand = () => {
      setCollapsed({ variables: { sidebarCollapsed: false } }).catch(reportError);
    };
    window.addEventListener("createSiteGroup", expand);
    return () => window.removeEventListener("createSiteGroup", expand);
  }, [collapsed, setCollapsed]);

  return (
    <aside className={styles.sidebar} data-fade-in={fadeIn} data-collapsed={collapsed}>
      <header className={styles.header}>
        <span className={`${styles.title} ${styles.expandedOnly}`}>
          <Title tag="h1" size="medium">
            Orvel sites
          </Title>
        </span>
        <SitesSidebarToolbar collapsed={collapsed} toggleSidebarCollapsed={toggleSidebarCollapsed} />
      </header>
      <SiteList {...selection} />
      <SitesSidebarStatusBar />
    </aside>
  );
});

import { Children, type ReactElement, type ReactNode } from "react";
import type { RouteComponentProps } from "react-router-dom";
import { HooksRenderer } from "../../../shared/hooks/HooksRenderer.ts";
import { TableList } from "../../_components/lists/TableList.tsx";
import { TertiaryNav, TertiaryNavItem } from "../../_components/navigation/TertiaryNav.tsx";
import { LiveLinksContent } from "../liveLinks/LiveLinksContent.tsx";
import type { SiteRouteChildrenProps } from "../routeChildrenProps.ts";
import { MailpitTool } from "./MailpitTool.tsx";

interface SiteInfoToolsProps extends RouteComponentProps<{ siteID: string }>, SiteRouteChildrenProps {
  host: string;
  url: string;
}

export interface SiteTool {
  /** Starts with a slash. */
  path: string;
  menuItem: string;
  render: () => ReactNode;
}

/** Tools of the application and of add-ons, with a list of them at the side. */
export function SiteInfoTools(props: SiteInfoToolsProps) {
  const { match, history, location, site, siteStatus } = props;
  const ownTools: SiteTool[] = [
    { path: "/mailpit", menuItem: "Mailpit", render: () => <MailpitTool site={site} siteStatus={siteStatus} /> },
    { path: "/liveLinks", menuItem: "Live Links", render: () => <LiveLinksContent {...props} /> },
  ];
  const tools = HooksRenderer.applyFilters("siteInfoToolsItem", ownTools, { routeChildrenProps: props });
  const rows = Children.toArray(HooksRenderer.doContent("SiteInfoTools_TableList", site));
  const rowTools = (rows as ReactElement<{ label: string }>[]).map((row): SiteTool => {
    const { label } = row.props;
    return { path: `/${label}`, menuItem: label, render: () => <TableList>{row}</TableList> };
  });
  return (
    <TertiaryNav match={match} history={history} location={location} aria-label="Tools">
      {[...tools, ...rowTools].map(({ path, menuItem, render }) => (
        <TertiaryNavItem key={path} path={path} render={render}>
          {menuItem}
        </TertiaryNavItem>
      ))}
    </TertiaryNav>
  );
}

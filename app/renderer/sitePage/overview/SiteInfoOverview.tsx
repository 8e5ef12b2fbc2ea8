import { siteStatusText } from "../../../shared/helpers/siteStatusText.ts";
import { type ContentHooks, HooksRenderer } from "../../../shared/hooks/HooksRenderer.ts";
import { TableList } from "../../_components/lists/TableList.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { SiteInfoInnerPane } from "../../_components/text/SiteInfoInnerPane.tsx";
import { Title } from "../../_components/text/Title.tsx";
import { AddonContent } from "../../_page/AddonContent.tsx";
import type { SiteRouteChildrenProps } from "../routeChildrenProps.ts";
import { DomainRow } from "./DomainRow.tsx";
import { MultisiteRow } from "./MultisiteRow.tsx";
import { SiteInfoEnvironment } from "./SiteInfoEnvironment.tsx";
import { SiteInfoOneClickAdmin } from "./SiteInfoOneClickAdmin.tsx";
import styles from "./SiteInfoOverview.module.css";
import { SiteInfoOverviewAddonSection } from "./SiteInfoOverviewAddonSection.tsx";
import { SiteInfoSSL } from "./SiteInfoSSL.tsx";
import { SiteInfoToggleXdebug } from "./SiteInfoToggleXdebug.tsx";
import { WordPressVersionRow } from "./WordPressVersionRow.tsx";

interface SiteInfoOverviewProps extends SiteRouteChildrenProps {
  /** Where visitors find the site, without the protocol. */
  host: string;
}

/** The first tab of a site's page: where the site is, and what it runs on. */
export function SiteInfoOverview({ site, siteStatus, host, wpVersion, latestWpVersion }: SiteInfoOverviewProps) {
  const status = siteStatusText(siteStatus ?? "halted");
  const sections = HooksRenderer.applyFilters("SiteInfoOverview_Addon_Section", [], site, status).filter(
    ({ component }) => Boolean(component),
  );
  const shown = { site, siteStatus };
  const args: ContentHooks["SiteInfoOverview"] = [site, siteStatus];

  return (
    <SiteInfoInnerPane>
      {/* With a key, no row keeps anything of the site that was shown before. */}
      <div className={styles.pane} key={site.id}>
        <AddonContent hook="SiteInfoOverview:Before" args={args} />
        {sections.length > 0 && <Title size="medium">General</Title>}
        <TableList>
          <AddonContent hook="SiteInfoOverview_TableList:Before" args={[site, host]} />
          <DomainRow {...shown} host={host} />
          <TableListRow label="SSL">
            <SiteInfoSSL site={site} />
          </TableListRow>
        </TableList>
        {sections.length > 0 && <Title size="medium">WordPress</Title>}
        <TableList>
          <SiteInfoEnvironment {...shown} />
          <TableListRow label="One-click admin" alignMiddle>
            <SiteInfoOneClickAdmin {...shown} />
          </TableListRow>
          <WordPressVersionRow {...shown} wpVersion={wpVersion} latestWpVersion={latestWpVersion} />
          <MultisiteRow {...shown} />
          <SiteInfoToggleXdebug {...shown} />
          <AddonContent hook="SiteInfoOverview_TableList" args={args} />
        </TableList>
        {sections.map((section) => (
          <SiteInfoOverviewAddonSection {...section} key={section.title} />
        ))}
        <AddonContent hook="SiteInfoOverview" args={args} />
      </div>
    </SiteInfoInnerPane>
  );
}

import { ANALYTICS_LOCATION } from "../../../shared/analytics/analyticsLocation.ts";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { handleStopSite } from "../../_actions/handleStopSite.ts";
import { onFirstClick } from "../../_actions/onFirstClick.ts";
import { openSite } from "../../_actions/openSite.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { FileFolderOpenedIcon, SiteShellIcon, VSIcon } from "../../_components/icons/icons.tsx";
import { ContextMenu } from "../../_components/menus/ContextMenu.tsx";
import type { TriggeredMenuItem } from "../../_components/menus/useTriggeredMenu.tsx";
import { Title } from "../../_components/text/Title.tsx";
import { analyticsV2 } from "../../_helpers/analyticsV2.ts";
import { getSiteStatusClass } from "../../_helpers/getSiteStatusClass.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { AddonContent } from "../../_page/AddonContent.tsx";
import { ErrorBoundaryDialog } from "../../_page/ErrorBoundaryDialog.tsx";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import type { SiteMenuItem } from "../../_siteMenus/SiteMenuItem.ts";
import { useSingleSiteContextMenu } from "../../_siteMenus/useSingleSiteContextMenu.ts";
import styles from "./SiteInfoHeader.module.css";
import { SiteLastStartedTime } from "./SiteLastStartedTime.tsx";
import { SiteStatusIndicator } from "./SiteStatusIndicator.tsx";

interface SiteInfoHeaderProps {
  site: Site;
  siteStatus: SiteStatus | undefined;
}

/** Names the site, starts and stops it, and leads to its files. */
export function SiteInfoHeader({ site, siteStatus }: SiteInfoHeaderProps) {
  const menu = useSingleSiteContextMenu({ site, siteStatus });
  const { value: hasEditor } = useAnswer("editor", () => ipcAsync("vsCode:isInstalled"));

  const openFolder = () => {
    analyticsV2.trackEvent("v2_site_new_browse_path");
    window.desktopShell.openPath(site.longPath);
  };
  return (
    <header className={styles.header}>
      <div className={styles.line}>
        <Title size="extra-large">
          <TextButtonExternal
            {...getElTrackAttrs("SiteOpenUrl")}
            size="extra-large"
            intent="plain"
            onClick={onFirstClick(() => void openSite(site.id, ANALYTICS_LOCATION.OVERVIEW).catch(reportError))}
          >
            {site.name}
          </TextButtonExternal>
        </Title>
        {menu.length > 0 && <ContextMenu items={menu.map(toMenuItem)} />}
        <div className={styles.right}>
          <div className={styles.addons}>
            <ErrorBoundaryDialog place={site.id} fallback={null}>
              <AddonContent hook="SiteInfo_Top_TopRight" args={[site, siteStatus]} />
            </ErrorBoundaryDialog>
          </div>
          {getSiteStatusClass(siteStatus) !== "Error" && (
            <SiteStatusIndicator
              site={site}
              siteStatus={siteStatus}
              handleStopSite={(stopped) => void handleStopSite(stopped, ANALYTICS_LOCATION.TOP_RIGHT)}
            />
          )}
        </div>
      </div>
      <div className={styles.tools}>
        <TextButton intent="plain" leftIcon={<FileFolderOpenedIcon />} onClick={onFirstClick(openFolder)}>
          Site folder
        </TextButton>
        <TextButton
          intent="plain"
          leftIcon={<SiteShellIcon />}
          onClick={onFirstClick(() => sendIPCEvent("siteShellEntry:launch", site))}
        >
          Site shell
        </TextButton>
        {hasEditor && (
          <TextButton
            intent="plain"
            leftIcon={<VSIcon />}
            onClick={onFirstClick(() => sendIPCEvent("vsCode:launch", site))}
          >
            VS Code
          </TextButton>
        )}
        <div className={styles.right}>
          <SiteLastStartedTime siteID={site.id} />
        </div>
      </div>
    </header>
  );
}

function toMenuItem({ click, submenu, ...item }: SiteMenuItem): TriggeredMenuItem {
  return { ...item, ...(click && { onClick: click }), ...(submenu && { submenu: submenu.map(toMenuItem) }) };
}

import { observer } from "mobx-react-lite";
import { ANALYTICS_LOCATION } from "../../../shared/analytics/analyticsLocation.ts";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { handleStartSite } from "../../_actions/handleStartSite.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { Tooltip } from "../../_components/feedback/Tooltip.tsx";
import { ConnectPullIcon, ConnectPushIcon } from "../../_components/icons/icons.tsx";
import { SpinnerIcon } from "../../_components/icons/SpinnerIcon.tsx";
import { Divider } from "../../_components/text/Divider.tsx";
import { orvelHistory } from "../../_helpers/orvelHistory.ts";
import { getConnectIncompats } from "../../_stores/connect/connectIncompatibilities.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import type { AppStore } from "../../app/AppStore.ts";
import styles from "./SiteInfoConnect.module.css";
import { SiteInfoConnectHistoryPane } from "./SiteInfoConnectHistoryPane.tsx";
import { SiteInfoConnectIncompatibilityTooltip } from "./SiteInfoConnectIncompatibilityTooltip.tsx";
import { getDrawerPath } from "./useConnectDrawer.ts";

interface SiteInfoConnectProps {
  $site: SiteStore;
  selectSite: AppStore["selectSite"];
  isDrawerOpen: boolean;
}

/** The site's last push or pull, and the buttons for the next one. */
export const SiteInfoConnect = observer(function SiteInfoConnect(props: SiteInfoConnectProps) {
  const [event] = props.$site.$connect.connectHistoryEvents;
  return (
    <div className={styles.panel}>
      {event && (
        <>
          <SiteInfoConnectHistoryPane event={event} />
          <Divider vertical />
        </>
      )}
      <ConnectButton {...props} direction="pull" />
      <Divider vertical />
      <ConnectButton {...props} direction="push" />
    </div>
  );
});

const looks = {
  pull: { text: "Pull", label: "Pull from remote", icon: <ConnectPullIcon />, ...getElTrackAttrs("SiteConnectPull") },
  push: { text: "Push", label: "Push changes", icon: <ConnectPushIcon />, ...getElTrackAttrs("SiteConnectPush") },
};

const ConnectButton = observer(function ConnectButton(props: SiteInfoConnectProps & { direction: ConnectDirection }) {
  const { $site, direction, selectSite, isDrawerOpen } = props;
  const { id, siteStatus, siteRunning } = $site;
  const { text, label, icon, id: elementId } = looks[direction];
  const incompats = getConnectIncompats($site.siteData);
  // Sites that have never run have no status.
  const isStopped = siteStatus === undefined || siteStatus === "halted";

  const openDrawer = () => {
    const drawerPath = getDrawerPath(orvelHistory.location.pathname, direction);
    // The drawer opens at once. What is chosen there waits for the site.
    if (!siteRunning) void handleStartSite($site, ANALYTICS_LOCATION.CONNECT_PUSH_PULL);
    selectSite(id, true, true);
    orvelHistory.push(drawerPath);
  };

  const button = (
    <TextButton
      id={elementId}
      intent="plain"
      aria-label={label}
      aria-controls="ConnectDrawerContainer"
      aria-expanded={isDrawerOpen}
      disabled={incompats.length > 0 || (!siteRunning && !isStopped)}
      leftIcon={siteStatus?.startsWith(`${direction}ing`) ? <SpinnerIcon /> : icon}
      onClick={openDrawer}
    >
      {text}
    </TextButton>
  );
  return incompats.length > 0 ? (
    <SiteInfoConnectIncompatibilityTooltip incompats={incompats}>{button}</SiteInfoConnectIncompatibilityTooltip>
  ) : (
    <Tooltip content={isStopped ? `Start site and ${direction}` : label}>{button}</Tooltip>
  );
});

import { ChevronDown, Minus } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { Popup } from "../../_components/feedback/Popup.tsx";
import { Tooltip } from "../../_components/feedback/Tooltip.tsx";
import { Icon } from "../../_components/Icon.tsx";
import { SpinnerIcon } from "../../_components/icons/SpinnerIcon.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import styles from "./liveLinks.module.css";
import { LiveLinksPopupContent } from "./LiveLinksPopupContent.tsx";
import { progressTexts } from "./texts.ts";
import type { LiveLinkStatus } from "./useLiveLink.ts";
import { useMissingAccount } from "./useMissingAccount.ts";

interface LiveLinksToggleProps {
  site: Pick<SiteJSON, "id">;
  siteStatus: SiteStatus | undefined;
  status: LiveLinkStatus | undefined;
  onClickEnableButton: () => Promise<void>;
  onClickDisableButton: () => Promise<void>;
  username: string | undefined;
  password: string | undefined;
  /** The public address without the protocol. */
  siteUrl: string | undefined;
}

/** Shows in the bar at the bottom of a site's page whether others can see the site, and lets the user change that. */
export function LiveLinksToggle(props: LiveLinksToggleProps) {
  const { site, status, username, password, siteUrl, onClickDisableButton } = props;
  const [isOpen, setIsOpen] = useState(false);

  if (status === "enabled") {
    const content = (
      <LiveLinksPopupContent
        site={site}
        siteUrl={siteUrl}
        username={username}
        password={password}
        onClickDisableButton={onClickDisableButton}
        onClose={() => setIsOpen(false)}
      />
    );
    return (
      <div className={styles.name}>
        <span className={styles.lamp} data-on />
        <Popup isOpen={isOpen} onToggle={setIsOpen} aria-label="Live Link" offset={[133, 10]} content={content}>
          <TextButton intent="plain" rightIcon={<Icon of={isOpen ? Minus : ChevronDown} size={14} />}>
            Live Link
          </TextButton>
        </Popup>
      </div>
    );
  }
  if (status === "enabling" || status === "disabling") {
    return (
      <div className={styles.progress} role="status">
        <SpinnerIcon /> {progressTexts[status]}
      </div>
    );
  }
  return (
    <div className={styles.toggle}>
      <span className={styles.name}>
        {status === "reconnecting" ? <SpinnerIcon /> : <span className={styles.lamp} />} Live Link
      </span>
      {status === "reconnecting" ? (
        <span className={styles.progress} role="status">
          Reconnecting...
        </span>
      ) : (
        <EnableButton {...props} />
      )}
    </div>
  );
}

const EnableButton = observer(function EnableButton(props: LiveLinksToggleProps) {
  const { siteStatus, status, onClickEnableButton } = props;
  const { $hub } = useRootStores().$root;
  const isAccountMissing = useMissingAccount();
  const isOffline = status === "offline";
  const disabled = isOffline || isAccountMissing;
  const hasTooltip = disabled || siteStatus === "halted";

  const reason = isOffline ? (
    <>
      Live Links is disabled when
      <br />
      there is no internet
      <br />
      connection.
    </>
  ) : isAccountMissing ? (
    <>
      Oops! You’re not logged into
      <br />
      Orvel.
      <br />
      <TextButton inline onClick={$hub.login}>
        <u>
          Log in to your Orvel
          <br />
          account
        </u>
      </TextButton>
      <br />
      to use Live Links.
    </>
  ) : (
    "Start Site and Enable"
  );
  return (
    <Tooltip content={reason} hideTooltip={!hasTooltip}>
      <TextButton
        {...getElTrackAttrs(hasTooltip ? "LiveLinksEnable1" : "LiveLinksEnable2")}
        disabled={disabled}
        onClick={() => void onClickEnableButton().catch(reportError)}
      >
        Enable
      </TextButton>
    </Tooltip>
  );
});

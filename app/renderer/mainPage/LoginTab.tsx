import { User } from "lucide-react";
import { useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { attachReturnPath } from "../_actions/routeParameters.ts";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Popup } from "../_components/feedback/Popup.tsx";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { Icon } from "../_components/Icon.tsx";
import { Avatar } from "../_components/icons/Avatar.tsx";
import { Divider } from "../_components/text/Divider.tsx";
import { Text } from "../_components/text/Text.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { orvelHistory } from "../_helpers/orvelHistory.ts";
import styles from "./LoginTab.module.css";
import navStyles from "./MainVerticalNav.module.css";

interface LoginTabProps {
  /** True while nobody is signed in. */
  showLoginButton: boolean;
  /** Shown if there is no photo, or if it can't be loaded. */
  initials?: string | undefined;
  avatarUrl?: string;
  username?: string;
  userEmail?: string;
  onClickLogin: () => void;
  onClickLogout: () => void;
  onClickAccount: () => void;
  refreshHubAuth: () => void;
  className?: string;
}

/** A menu with the user's account and the preferences. */
export function LoginTab(props: LoginTabProps) {
  const { showLoginButton, initials, avatarUrl, username, userEmail, className = "" } = props;
  const [isOpen, setIsOpen] = useState(false);
  const tooltip = showLoginButton ? "Login" : "My Account";

  const choose = (act: () => void) => () => {
    setIsOpen(false);
    act();
  };
  const openPreferences = () => {
    analyticsV2.trackEvent("v2_preferences_open_logintab");
    orvelHistory.push(attachReturnPath("/settings"));
  };

  const content = (
    <div className={styles.menu}>
      {!showLoginButton && (username || userEmail) && (
        <div className={styles.user}>
          <Text bold ellipsis id="account-username">
            {username}
          </Text>
          <Text dimmed ellipsis size="small" id="account-email">
            {userEmail}
          </Text>
        </div>
      )}
      {showLoginButton ? (
        <TextButtonExternal {...getElTrackAttrs("AccountLogin")} onClick={choose(props.onClickLogin)}>
          Log in to Orvel
        </TextButtonExternal>
      ) : (
        <>
          <TextButtonExternal {...getElTrackAttrs("AccountMyAccount")} onClick={choose(props.onClickAccount)}>
            My account
          </TextButtonExternal>
          <TextButton {...getElTrackAttrs("AccountLogout")} intent="destructive" onClick={choose(props.onClickLogout)}>
            Log out
          </TextButton>
        </>
      )}
      <Divider />
      <TextButton intent="plain" onClick={choose(openPreferences)}>
        Preferences
      </TextButton>
    </div>
  );

  return (
    <Tooltip content={tooltip} position="right" hideTooltip={isOpen}>
      <span className={className}>
        <Popup isOpen={isOpen} onToggle={setIsOpen} position="right-start" aria-label={tooltip} content={content}>
          <button
            type="button"
            {...getElTrackAttrs("AccountRefreshWorkspace")}
            className={navStyles.item}
            aria-label={tooltip}
            onClick={props.refreshHubAuth}
          >
            {showLoginButton ? <Icon of={User} size={20} /> : <Avatar initials={initials} url={avatarUrl} />}
          </button>
        </Popup>
      </span>
    </Tooltip>
  );
}

import { Server } from "lucide-react";
import { useEffect, type ReactNode } from "react";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { Icon } from "../_components/Icon.tsx";
import { DropboxLogo, GoogleDriveLogo } from "../_components/icons/ProviderLogo.tsx";
import { TextBase } from "../_components/text/TextBase.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { PreferencesSubHeading } from "./PreferencesSubHeading.tsx";
import styles from "./SettingsConnectedAccounts.module.css";
import { SettingsPane } from "../_page/SettingsPane.tsx";

/** The user's accounts at hosting platforms and cloud storage providers. */
export function SettingsConnectedAccounts() {
  useEffect(() => analyticsV2.trackEvent("v2_connect_open_hosts"), []);

  return (
    <SettingsPane title="Connected accounts" noApply>
      <PreferencesSubHeading>Hosting platforms</PreferencesSubHeading>
      <TextBase tag="p" size="small" dimmed>
        Manage your hosting accounts here. Sign in to your Veltrane or Tarnwell account to easily push and pull.{" "}
        <TextButtonExternal inline href={ORVELWP_LINKS.CONNECT}>
          Learn more.
        </TextButtonExternal>
      </TextBase>
      <ConnectHostSlat id="ConnectHostVeltrane" name="Veltrane" signupUrl={ORVELWP_LINKS.VELTRANE_SIGN_UP} />
      <ConnectHostSlat id="ConnectHostTarnwell" name="Tarnwell" signupUrl={ORVELWP_LINKS.TARNWELL_SIGN_UP} />

      <PreferencesSubHeading>Cloud storage</PreferencesSubHeading>
      <TextBase tag="p" size="small" dimmed>
        Connect Orvel to your Cloud Storage provider to save site backups.{" "}
        <TextButtonExternal inline href={ORVELWP_LINKS.CLOUD_BACKUPS}>
          Learn more about backups.
        </TextButtonExternal>
      </TextBase>
      <AccountRow id="dropbox-accounts" logo={<DropboxLogo />}>
        <LaterButton>Connect</LaterButton>
      </AccountRow>
      <AccountRow id="google-drive-accounts" logo={<GoogleDriveLogo />}>
        <LaterButton>Connect</LaterButton>
      </AccountRow>
    </SettingsPane>
  );
}

function ConnectHostSlat({ id, name, signupUrl }: { id: string; name: string; signupUrl: string }) {
  const logo = (
    <>
      <Icon of={Server} />
      {name}
    </>
  );
  return (
    <AccountRow id={id} logo={logo}>
      <TextButtonExternal href={signupUrl}>Sign up</TextButtonExternal>
      <LaterButton>Sign in</LaterButton>
    </AccountRow>
  );
}

function AccountRow({ id, logo, children }: { id: string; logo: ReactNode; children: ReactNode }) {
  return (
    <div id={id} className={styles.account}>
      <span className={styles.logo}>{logo}</span>
      {children}
    </div>
  );
}

function LaterButton({ children }: { children: string }) {
  return (
    <Tooltip content="This part of Orvel comes with a later version.">
      <Button disabled>{children}</Button>
    </Tooltip>
  );
}

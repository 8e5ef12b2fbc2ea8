/*
 * Puts the accounts at hosting platforms and at cloud storage providers on one pane, each group
 * under its own heading with a short explanation. It holds no state and hands nothing to the
 * account components, which take care of their own data. The pane has no Apply step; signing out
 * of a platform, for example, acts as soon as its button is clicked.
 */
import { useEffect } from "react";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { DropboxAccounts, GoogleDriveAccounts } from "../_accounts/StorageAccounts.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { TextBase } from "../_components/text/TextBase.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { SettingsPane } from "../_page/SettingsPane.tsx";
import { HostingAccounts } from "./HostingAccounts.tsx";
import { PreferencesSubHeading } from "./PreferencesSubHeading.tsx";

/** The user's accounts at hosting platforms and cloud storage providers. */
export function SettingsConnectedAccounts() {
  // The empty dependency list ties the event to opening the pane, so later renders don't send it
  // again.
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
      <HostingAccounts />

      <section id="ConnectedAccountsBackupProviders">
        <PreferencesSubHeading>Cloud storage</PreferencesSubHeading>
        <TextBase tag="p" size="small" dimmed>
          Connect Orvel to your Cloud Storage provider to save site backups.{" "}
          <TextButtonExternal inline href={ORVELWP_LINKS.CLOUD_BACKUPS}>
            Learn more about backups.
          </TextButtonExternal>
        </TextBase>
        <DropboxAccounts />
        <GoogleDriveAccounts />
      </section>
    </SettingsPane>
  );
}

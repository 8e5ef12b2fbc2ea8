import { observer } from "mobx-react-lite";
import { openConnectedAccounts } from "../_accounts/openConnectedAccounts.ts";
import { DropboxAccounts, GoogleDriveAccounts } from "../_accounts/StorageAccounts.tsx";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { BackupAnimation } from "../_components/feedback/BackupAnimation.tsx";
import { SiteInfoInnerPane } from "../_components/text/SiteInfoInnerPane.tsx";
import { Title } from "../_components/text/Title.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import { HeroCard } from "./HeroCard.tsx";
import { SnapshotList } from "./SnapshotList.tsx";

/** All backups. Without an account that could hold some, people learn what they are good for. */
export const CloudStorage = observer(function CloudStorage() {
  const { $dropbox, $googleDrive } = useRootStores().$root;
  if ($dropbox.hasAccounts || $googleDrive.hasAccounts) return <SnapshotList />;
  return (
    <SiteInfoInnerPane>
      <HeroCard
        title="Back up your Orvel sites to the cloud"
        description="Connect to Google Drive or Dropbox to back up your sites, keeping your work safe and ready to sync to any computer."
        cta={
          <PrimaryButton size="large" onClick={openConnectedAccounts}>
            Manage storage providers
          </PrimaryButton>
        }
        media={<BackupAnimation aria-label="Back up your Orvel sites to the cloud animation" />}
      />
      <Title size="medium">Sign in to your provider to back up your Orvel sites</Title>
      <GoogleDriveAccounts />
      <DropboxAccounts />
    </SiteInfoInnerPane>
  );
});

/*
 * Lists a site's backups at the chosen provider and runs what the user asks for. The provider
 * leads to an account, the account to a place, and the place to a key under which the list is
 * requested; the password state is asked for after the list has arrived. Actions first wait for
 * their dialog and then send a request built from the same place. The $backup store supplies a
 * version that is part of the key, which ties the list to changes made elsewhere.
 */
import { observer } from "mobx-react-lite";
import type { StorageProvider } from "../../../shared/constants/backup.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { BackupMetadata } from "../../../shared/types/BackupMetadata.ts";
import type { CloudStorageAccount } from "../../../shared/types/CloudStorageAccount.ts";
import { confirmDeleteBackup } from "../../_backups/confirmDeleteBackup.tsx";
import { editBackupDescription } from "../../_backups/editBackupDescription.tsx";
import { NoBackups } from "../../_backups/NoBackups.tsx";
import { Button } from "../../_components/buttons/Button.tsx";
import { BackupIcon } from "../../_components/icons/icons.tsx";
import { ContextMenu } from "../../_components/menus/ContextMenu.tsx";
import { EmptyArea } from "../../_components/text/EmptyArea.tsx";
import { Text } from "../../_components/text/Text.tsx";
import { ipcAsync, type IpcAsyncError } from "../../_helpers/ipcAsync.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import styles from "./backups.module.css";
import { BackupTable } from "./BackupTable.tsx";
import { createBackupModal } from "./createBackupModal.tsx";
import { editBackupPassword, getPasswordTitle } from "./editBackupPassword.tsx";
import { ProviderDropdown } from "./ProviderDropdown.tsx";
import { confirmRestore } from "./confirmRestore.tsx";

interface SiteBackupsProps {
  site: Site;
  provider: StorageProvider | undefined;
  accounts: Record<StorageProvider, readonly CloudStorageAccount[]>;
  onChooseProvider: (provider: StorageProvider) => void;
}

/** The backups that a site has at one provider. */
export const SiteBackups = observer(function SiteBackups(props: SiteBackupsProps) {
  const { site, provider, accounts, onChooseProvider } = props;
  const { $backup } = useRootStores().$root;
  const { id, remoteBackups, orvelBackupRepoID } = site;
  // The first account stands for the provider, even if there are more. Without a provider or an
  // account this is undefined, and so are place and key below.
  const account = provider && accounts[provider][0];
  const place = account && { site: { id }, provider, accountId: account.id };
  const repositories = { resticRepoId: remoteBackups?.resticRepoId, orvelBackupRepoId: orvelBackupRepoID };
  // A text, because the objects in it are made anew on each render and would never compare as
  // equal. The repository IDs and the version take part so that a change in any of them gives a
  // new key, though the list request itself uses only place.
  const key = place && JSON.stringify([place, repositories, $backup.siteBackupsVersion]);
  // The "!" holds only as long as useAnswer doesn't ask without a key, since key and place are
  // undefined together.
  const { value: backups, error } = useAnswer(key, () => ipcAsync("backup:listBackups", place!));
  // There is something to ask, but neither a list nor an error yet. An empty list is truthy and so
  // ends the loading.
  const isLoading = key !== undefined && !backups && !error;
  // The key stays undefined until the list is there. The repository ID of the first backup then
  // replaces the one from the site, because it is spread last. For an empty list that spread adds
  // nothing, and the site's own ID is used. Until the answer comes, the password counts as not
  // custom.
  const { value: hasCustomPassword = false, askAgain: readPassword } = useAnswer(backups && key, () =>
    ipcAsync("backup:hasCustomPassword", {
      ...place!,
      ...repositories,
      ...(backups![0] && { resticRepoId: backups![0].resticRepoId }),
    }),
  );

  const refresh = () => $backup.refreshSiteBackups();
  // The button is disabled without an account, which is what allows the "!" here. The backup
  // starts only after the dialog's promise has resolved, so a cancelled dialog creates none.
  const create = async () => {
    const note = await createBackupModal({ site, provider: provider!, email: account!.email });
    await $backup.createBackup({ ...place!, note });
  };
  const changePassword = async () => {
    await editBackupPassword({ ...place!, ...repositories }, hasCustomPassword);
    // A new password need not change the key, so the answer is asked for again by hand. Otherwise
    // the menu could keep its former title.
    readPassword();
  };
  // The repository ID comes from the backup and not from the site, so each request names the
  // repository in which that snapshot was listed.
  const toRequest = ({ snapshotId, resticRepoId }: BackupMetadata) => ({ ...place!, snapshotId, resticRepoId });
  const actions = {
    editDescription: async (backup: BackupMetadata) => {
      const newDescription = await editBackupDescription({ currentDescription: backup.note });
      await $backup.editBackupDescription({ ...toRequest(backup), newDescription });
    },
    // The main process tells how these two end.
    restore: async (backup: BackupMetadata) => {
      await confirmRestore(backup);
      // The catch covers the request alone. It stands after the confirmation, so nothing is sent
      // before the user has agreed.
      await ipcAsync("backup:restoreBackup", toRequest(backup)).catch(() => {});
    },
    downloadZip: async (backup: BackupMetadata) => {
      await ipcAsync("backup:downloadZip", toRequest(backup)).catch(() => {});
    },
    delete: async (backup: BackupMetadata) => {
      // Must come first: the store is asked to delete only once this has resolved.
      await confirmDeleteBackup("backup");
      await $backup.deleteBackup(toRequest(backup));
    },
  };

  // Without a provider there is a request to choose one; with one, either the table or the error
  // is shown. While the list loads, the table gets an empty array together with isLoading, which
  // keeps it from saying that there are no backups. "Try again" and "Refresh list" do the same
  // thing.
  return (
    <div className={styles.pane}>
      <div className={styles.tools}>
        <span>Back up to:</span>
        <ProviderDropdown
          id={`backup-provider-dropdown-${id}`}
          provider={provider}
          accounts={accounts}
          onChoose={onChooseProvider}
        />
        <div className={styles.actions}>
          <Button
            leftIcon={<BackupIcon />}
            disabled={!account || $backup.isSiteBackingUp(id)}
            onClick={() => void create()}
          >
            Create backup
          </Button>
          <ContextMenu
            aria-label="More options"
            items={[
              {
                label: "Refresh list",
                enabled: Boolean(place) && !isLoading,
                onClick: refresh,
              },
              {
                label: getPasswordTitle(hasCustomPassword),
                enabled: backups !== undefined && backups.length > 0,
                onClick: () => void changePassword(),
              },
            ]}
          />
        </div>
      </div>
      {!provider && (
        <EmptyArea border={false}>
          <Text dimmed>Please select a storage provider</Text>
        </EmptyArea>
      )}
      {provider && !error && <BackupTable backups={backups ?? []} isLoading={isLoading} actions={actions} />}
      {Boolean(error) && (
        <NoBackups title="Your backups can’t be listed">
          <Text dimmed>{(error as IpcAsyncError).messageMain}</Text>
          <Button onClick={refresh}>Try again</Button>
        </NoBackups>
      )}
    </div>
  );
});

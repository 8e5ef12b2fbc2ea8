/*
 * Renders a search field, a refresh button and a provider dropdown as siblings without a wrapper,
 * so their layout is up to the parent. The parent also owns the filter: a change goes up through
 * `onFilter` as a new object that keeps the other field, and comes back as a prop. Refreshing goes
 * to the backup store instead, whose loading flag disables the button.
 */
import { observer } from "mobx-react-lite";
import { StorageProviderDropdown } from "../_accounts/StorageProviderDropdown.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { RefreshIcon } from "../_components/icons/icons.tsx";
import { InputSearch } from "../_components/inputs/InputSearch.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import type { SnapshotFilter } from "./filterSnapshots.ts";

interface SnapshotToolsProps {
  dropdownId: string;
  filter: SnapshotFilter;
  onFilter: (filter: SnapshotFilter) => void;
}

/** What narrows down the list of all snapshots, and loads it again. */
export const SnapshotTools = observer(function SnapshotTools({ dropdownId, filter, onFilter }: SnapshotToolsProps) {
  const { $backup, $dropbox, $googleDrive } = useRootStores().$root;
  const refresh = () => {
    // The reset has to come first. After the call below, it would hit the state of a fetch that
    // has already begun.
    $backup.resetSnapshots();
    void $backup.fetchSnapshots();
  };
  return (
    <>
      <InputSearch
        aria-label="Search backups"
        value={filter.search}
        onChange={(event) => onFilter({ ...filter, search: event.target.value })}
      />
      <TextButton leftIcon={<RefreshIcon />} disabled={$backup.isLoadingSnapshots} onClick={refresh}>
        Refresh
      </TextButton>
      <StorageProviderDropdown
        dropdownId={dropdownId}
        selectedProvider={filter.provider}
        onSelectProvider={(provider) => onFilter({ ...filter, provider })}
        dropboxAccounts={$dropbox.accounts}
        googleAccounts={$googleDrive.accounts}
      />
    </>
  );
});

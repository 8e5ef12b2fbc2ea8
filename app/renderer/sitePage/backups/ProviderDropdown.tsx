/*
 * Turns the connected accounts into the options of a picker and shows the current choice as its
 * content. The options list single accounts, but what is chosen and reported to the parent is the
 * provider.
 */
import { type StorageProvider, storageProviderNames } from "../../../shared/constants/backup.ts";
import type { CloudStorageAccount } from "../../../shared/types/CloudStorageAccount.ts";
import { StorageAccountName, StoragePicker } from "../../_accounts/StoragePicker.tsx";

interface ProviderDropdownProps {
  id: string;
  provider: StorageProvider | undefined;
  accounts: Record<StorageProvider, readonly CloudStorageAccount[]>;
  onChoose: (provider: StorageProvider) => void;
}

/** Chooses the storage provider that gets a site's backups. */
export function ProviderDropdown({ id, provider, accounts, onChoose }: ProviderDropdownProps) {
  // Google Drive accounts come before those of Dropbox. Two of the former and one of the latter
  // give three options, of which the first two both report "googleDrive".
  const options = (["googleDrive", "dropbox"] as const).flatMap((each) =>
    accounts[each].map(({ email }) => ({
      label: <StorageAccountName provider={each} email={email} />,
      onClick: () => onChoose(each),
    })),
  );
  return (
    <StoragePicker id={id} options={options}>
      {provider ? <ChosenProvider provider={provider} accounts={accounts[provider]} /> : "Select storage provider"}
    </StoragePicker>
  );
}

interface ChosenProviderProps {
  provider: StorageProvider;
  accounts: readonly CloudStorageAccount[];
}

function ChosenProvider({ provider, accounts }: ChosenProviderProps) {
  // A single account is shown by its email. For any other number, such as 2 or 0, the text gives
  // the count and the provider's name.
  if (accounts.length === 1) return <StorageAccountName provider={provider} email={accounts[0]!.email} />;
  return `${accounts.length} ${storageProviderNames[provider]} accounts`;
}

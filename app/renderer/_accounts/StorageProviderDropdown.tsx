import { useEffect, useRef } from "react";
import type { StorageProvider } from "../../shared/constants/backup.ts";
import type { CloudStorageAccount } from "../../shared/types/CloudStorageAccount.ts";
import { StorageAccountName, StoragePicker } from "./StoragePicker.tsx";

interface StorageProviderDropdownProps {
  dropdownId: string;
  /** Without one, the backups of all providers are shown. */
  selectedProvider: StorageProvider | undefined;
  onSelectProvider: (provider: StorageProvider | undefined) => void;
  dropboxAccounts?: readonly CloudStorageAccount[];
  googleAccounts?: readonly CloudStorageAccount[];
}

/** Chooses the provider whose backups a list shows. */
export function StorageProviderDropdown(props: StorageProviderDropdownProps) {
  const { dropdownId, selectedProvider, onSelectProvider, dropboxAccounts = [], googleAccounts = [] } = props;
  const hasChosen = useRef(false);
  const accounts = { googleDrive: googleAccounts, dropbox: dropboxAccounts };
  const connected = (["googleDrive", "dropbox"] as const).filter((provider) => accounts[provider].length > 0);

  // Accounts come and go while the picker is shown. A choice of the user's lasts as long as its provider is connected.
  const fitting = () => {
    if (connected.length === 1) return connected[0];
    return hasChosen.current && selectedProvider && connected.includes(selectedProvider) ? selectedProvider : undefined;
  };
  useEffect(() => {
    if (fitting() !== selectedProvider) onSelectProvider(fitting());
  });

  const choose = (provider?: StorageProvider) => () => {
    hasChosen.current = true;
    onSelectProvider(provider);
  };
  const nameOf = (provider: StorageProvider) => (
    <StorageAccountName provider={provider} email={accounts[provider].find(({ email }) => email)?.email} />
  );
  const all = "All storage providers";
  return (
    <StoragePicker
      id={dropdownId}
      options={[
        ...(connected.length > 1 ? [{ label: all, onClick: choose() }] : []),
        ...connected.map((provider) => ({ label: nameOf(provider), onClick: choose(provider) })),
      ]}
    >
      {selectedProvider ? nameOf(selectedProvider) : connected.length > 1 ? all : "Select storage provider"}
    </StoragePicker>
  );
}

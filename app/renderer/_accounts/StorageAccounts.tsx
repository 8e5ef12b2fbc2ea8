import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { DropboxLogo, GoogleDriveLogo } from "../_components/icons/ProviderLogo.tsx";
import { ContextMenu } from "../_components/menus/ContextMenu.tsx";
import { Text } from "../_components/text/Text.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import type { StorageAccountsStore } from "../_stores/StorageAccountsStore.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import { AccountBlock, AccountLine } from "./AccountBlock.tsx";
import { ConnectButton } from "./ConnectButton.tsx";

export function DropboxAccounts() {
  const { $root } = useRootStores();
  return (
    <StorageAccounts
      id="dropbox-accounts"
      logo={<DropboxLogo />}
      store={$root.$dropbox}
      page={{ label: "Open Dropbox", address: ORVELWP_LINKS.DROPBOX_BACKUPS }}
    />
  );
}

export function GoogleDriveAccounts() {
  const { $root } = useRootStores();
  return (
    <StorageAccounts
      id="google-drive-accounts"
      logo={<GoogleDriveLogo />}
      store={$root.$googleDrive}
      page={{ label: "Open Google Drive", address: ORVELWP_LINKS.GOOGLE_DRIVE }}
    />
  );
}

interface StorageAccountsProps {
  id: string;
  logo: ReactNode;
  store: StorageAccountsStore;
  /** Where the user finds their backups in the browser. */
  page: { label: string; address: string };
}

/** A provider's accounts, or a button that connects the first one. */
const StorageAccounts = observer(function StorageAccounts({ id, logo, store, page }: StorageAccountsProps) {
  const openPage = () => void ipcAsync("browserService:launch", page.address).catch(reportError);
  return (
    <AccountBlock id={id} logo={logo} actions={!store.hasAccounts && <ConnectButton onConnect={store.authenticate} />}>
      {store.accounts.map((account) => (
        <AccountLine key={account.id}>
          <Text ellipsis>{account.email || account.displayName}</Text>
          <ContextMenu
            aria-label="More options"
            items={[
              { label: page.label, onClick: openPage },
              { type: "separator" },
              { label: "Disconnect account", color: "red", onClick: () => void store.disconnect(account.id) },
            ]}
          />
        </AccountLine>
      ))}
    </AccountBlock>
  );
});

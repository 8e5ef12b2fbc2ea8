import { ChevronsUpDown, Cloud } from "lucide-react";
import type { ReactNode } from "react";
import { type StorageProvider, storageProviderNames } from "../../shared/constants/backup.ts";
import { Icon } from "../_components/Icon.tsx";
import { ExternalLinkIcon } from "../_components/icons/icons.tsx";
import { useTriggeredMenu } from "../_components/menus/useTriggeredMenu.tsx";
import { openConnectedAccounts } from "./openConnectedAccounts.ts";
import styles from "./StoragePicker.module.css";

interface StoragePickerProps {
  id: string;
  /** What is chosen. */
  children: ReactNode;
  options: readonly { label: ReactNode; onClick: () => void }[];
}

/** Lets the user choose where backups are, or go to the preferences to connect more accounts. */
export function StoragePicker({ id, children, options }: StoragePickerProps) {
  const manage = (
    <span className={styles.manage}>
      Manage storage providers <ExternalLinkIcon />
    </span>
  );
  const { trigger, menu } = useTriggeredMenu({
    id,
    label: "Storage providers",
    items: [...options, { type: "separator" }, { label: manage, onClick: openConnectedAccounts }],
  });
  return (
    <>
      <button type="button" id={id} className={styles.picker} {...trigger}>
        {children}
        <Icon of={ChevronsUpDown} />
      </button>
      {menu}
    </>
  );
}

/** People often have the same address at both providers, so the provider's name stands beside it. */
export function StorageAccountName({ provider, email }: { provider: StorageProvider; email: string | undefined }) {
  const name = storageProviderNames[provider];
  return (
    <span className={styles.account}>
      <Icon of={Cloud} />
      <span className={styles.address}>{email || name}</span>
      {email && <span className={styles.provider}>{name}</span>}
    </span>
  );
}

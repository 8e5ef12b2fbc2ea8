import { openConnectedAccounts } from "../../_accounts/openConnectedAccounts.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { GearIcon } from "../../_components/icons/icons.tsx";
import { ComboBox } from "../../_components/menus/ComboBox.tsx";
import styles from "./ConnectDrawer.module.css";
import type { HostAccount } from "./useHostAccounts.ts";

interface ConnectAccountSelectorProps {
  accounts: readonly HostAccount[];
  isLoading: boolean;
  hasFailed: boolean;
  /** The id of the chosen account. */
  value: string | undefined;
  onChange: (id: string) => void;
  isSupported: (account: HostAccount) => boolean;
}

const unreachable = "Your accounts can’t be reached right now";
const labelId = "connect-drawer-account";

/** Whoever has a single account needs no list. */
export function ConnectAccountSelector(props: ConnectAccountSelectorProps) {
  const { accounts, isLoading, hasFailed, value, onChange, isSupported } = props;
  const [onlyAccount, ...others] = accounts;
  const getIcon = ({ connection }: HostAccount) => {
    const HostIcon = connection.getHostAdapter().icon;
    return <HostIcon />;
  };
  const options = accounts.map((account) => {
    const isDisabled = !isSupported(account);
    const option = {
      label: account.accountName,
      icon: getIcon(account),
      disabled: isDisabled,
      optionGroup: isDisabled ? "unsupported" : undefined,
    };
    return [account.id, option] as const;
  });
  return (
    <section className={styles.part}>
      <div className={styles.head}>
        <h2 id={labelId}>Connected account</h2>
        <TextButton
          aria-label="Manage connected accounts"
          leftIcon={<GearIcon size={14} />}
          onClick={openConnectedAccounts}
        >
          Manage
        </TextButton>
      </div>
      {onlyAccount && others.length === 0 && !isLoading ? (
        <p role="group" aria-labelledby={labelId} aria-disabled={!isSupported(onlyAccount)} className={styles.only}>
          {getIcon(onlyAccount)} {onlyAccount.accountName}
        </p>
      ) : (
        <ComboBox
          aria-labelledby={labelId}
          size="large"
          showChosenIcon
          placeholder={hasFailed && accounts.length === 0 ? unreachable : "Select an account"}
          emptyText={hasFailed ? unreachable : "No connected accounts"}
          isLoading={isLoading && accounts.length === 0}
          options={Object.fromEntries(options)}
          optionGroups={{ unsupported: { label: "Unsupported" } }}
          value={value}
          onChange={onChange}
        />
      )}
    </section>
  );
}

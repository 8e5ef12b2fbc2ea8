import { useState } from "react";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import { findTarget } from "./findTarget.ts";
import type { HostAccount } from "./useHostAccounts.ts";
import { useRemoteSites } from "./useRemoteSites.ts";

/** What the user has chosen for a push or pull. */
export interface TransferChoices {
  /** Missing, like the environment, as long as the usual one will do. */
  remoteSiteId?: string | undefined;
  environment?: ConnectEnvironment | undefined;
  includeFiles: boolean;
  includeDatabase: boolean;
  /** Only the files that are ticked in the list beside the drawer. */
  isDezorOziz: boolean;
  showAlerts: boolean;
}

interface TransferFormOptions {
  $site: SiteStore;
  direction: ConnectDirection;
  /** Those that can be used. */
  accounts: readonly HostAccount[];
  /** Until then, only people themselves choose another one than that of the site. */
  hasAllAccounts: boolean;
  isShowing: boolean;
}

/**
 * The choices, and what they mean for the accounts and remote sites that are there now. So an environment always belongs
 * to the remote site, and this one to the account. Has to be called by an observer.
 */
export function useTransferForm({ $site, direction, accounts, hasAllAccounts, isShowing }: TransferFormOptions) {
  const [accountId, setAccountId] = useState<string>();
  // What nobody has changed here is as in the site's last transfer, which may end only after this page has opened.
  const [changes, setChanges] = useState<Partial<TransferChoices>>({});
  const changeChoices = (more: Partial<TransferChoices>) => setChanges((known) => ({ ...known, ...more }));
  // Who has ticked the database for a pull may not want to push it back over what the live site has got since.
  const [tickedFor, setTickedFor] = useState(direction);
  if (tickedFor !== direction) {
    setTickedFor(direction);
    setChanges(({ remoteSiteId, environment }) => ({ remoteSiteId, environment }));
  }
  // Who has ticked the database for one target may not want to replace that of another one.
  const chooseTarget = (target: Pick<TransferChoices, "remoteSiteId" | "environment">) =>
    changeChoices({ environment: undefined, includeDatabase: undefined, ...target });

  const findAccount = (id: string | undefined) => accounts.find((account) => account.id === id);
  const account =
    findAccount(accountId) ?? findAccount($site.hostUserAccountId) ?? (hasAllAccounts ? accounts[0] : undefined);

  const { remoteSites, isLoading, hasFailed } = useRemoteSites(account, isShowing);
  const { remoteSite, environment, isUsual } = findTarget(remoteSites, changes, $site._siteDataRemote);
  // The same goes for what the site remembers. As long as its history is loading, nobody knows what that was for.
  const [latest] = $site.$connect.connectHistoryEvents;
  const remembersContent = direction === "pull" || latest?.direction === "push";
  const choices: TransferChoices = {
    includeFiles: !remembersContent || !$site.siteDataDatabaseOnly,
    isDezorOziz: false,
    showAlerts: false,
    ...changes,
    includeDatabase: changes.includeDatabase ?? (remembersContent && isUsual && $site.siteDataIncludeDatabase === true),
  };

  return {
    account,
    remoteSites,
    isLoading: isLoading || (!account && !hasAllAccounts),
    hasFailed,
    remoteSite,
    environment,
    choices,
    changeChoices,
    chooseTarget,
    chooseAccount: (id: string) => {
      setAccountId(id);
      chooseTarget({ remoteSiteId: undefined });
    },
    resetChoices: () => setChanges({}),
  };
}

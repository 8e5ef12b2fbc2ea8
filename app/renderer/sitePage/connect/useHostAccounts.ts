import { useEffect, useEffectEvent } from "react";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import type { ConnectUserStore } from "../../_stores/connect/ConnectUsersStore.ts";
import { getHostUserAccountId } from "../../_stores/connect/getHostUserAccountId.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";

/** An account on a hosting platform that somebody who is signed in can use. */
export interface HostAccount {
  /** Also names the platform and the user. */
  id: string;
  accountId: string;
  accountName: string;
  connection: ConnectUserStore;
}

interface HostAccounts {
  accounts: readonly HostAccount[];
  isLoading: boolean;
  /** Whether some are missing because the platform gives no answer. */
  hasFailed: boolean;
}

/** The accounts of all signed-in users. Has to be called by an observer. */
export function useHostAccounts(isShowing: boolean): HostAccounts {
  const { connectionsByUser } = useRootStores().$root.$connect.$users;
  const velUserId = connectionsByUser.find(({ user }) => user.hostId === HostId.VEL)?.user.userId;
  const { value, error, askAgain } = useAnswer(velUserId, () => ipcAsync("capi:getAccounts"));
  const retry = useEffectEvent(() => {
    if (error) askAgain();
  });
  useEffect(() => {
    if (isShowing) retry();
  }, [isShowing]);

  const accounts = connectionsByUser.flatMap((connection) => {
    const { hostId, userId } = connection.user;
    const records = hostId === HostId.VEL ? (value ?? []) : [{ id: userId, name: userId, nickname: null }];
    return records.map(({ id, name, nickname }) => {
      return {
        id: getHostUserAccountId(hostId, userId, id)!,
        accountId: id,
        accountName: nickname || name,
        connection,
      };
    });
  });
  return { accounts, isLoading: velUserId !== undefined && !value && !error, hasFailed: error !== undefined };
}

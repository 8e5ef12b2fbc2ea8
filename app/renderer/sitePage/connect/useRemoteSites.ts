import { useEffect, useEffectEvent } from "react";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import type { HostAccount } from "./useHostAccounts.ts";

/**
 * The remote sites that an account has. They come from the account's own user, so those of another one can't get in
 * however late they arrive. Has to be called by an observer.
 */
export function useRemoteSites(account: HostAccount | undefined, isShowing: boolean) {
  const { $remoteSites } = useRootStores().$root.$connect;
  const connection = account?.connection;
  const load = useEffectEvent(() => {
    if (!connection || connection.isLoading) return;
    // If it fails, the Connect page says so and offers to try again. So does the next opening of the drawer.
    if (isShowing || connection._remoteSites.length === 0) {
      $remoteSites.requestSitesForConnection(connection).catch(() => {});
    }
  });
  useEffect(() => load(), [connection, isShowing]);

  const all: readonly RemoteSite[] = connection?._remoteSites ?? [];
  const remoteSites = all.filter((site) => site.accountId === account?.accountId && site.status === "active");
  const isMissing = connection !== undefined && all.length === 0;
  return {
    remoteSites,
    isLoading: isMissing && connection.isLoading,
    hasFailed: isMissing && connection.hasFailed,
  };
}

import { useEffect, useState } from "react";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import type { PushType } from "./ConnectRemoteSiteTypeTabs.tsx";
import { useNewSite } from "./createOnVel/useNewSite.ts";
import { useDeparture } from "./useDeparture.ts";
import type { HostAccount, useHostAccounts } from "./useHostAccounts.ts";
import { useTransfer } from "./useTransfer.ts";
import { useTransferForm } from "./useTransferForm.ts";

export interface ConnectFormOptions {
  $site: SiteStore;
  direction: ConnectDirection;
  isShowing: boolean;
  onClose: () => void;
  hostAccounts: ReturnType<typeof useHostAccounts>;
}

/** What people choose in the drawer, and what its buttons do. Has to be called by an observer. */
export function useConnectForm({ $site, direction, isShowing, onClose, hostAccounts }: ConnectFormOptions) {
  const { $dezorOzizViewer } = useRootStores().$root;
  const [pushType, setPushType] = useState<PushType>("existing");
  const isNewSite = direction === "push" && pushType === "new";
  const isSupported = ({ connection }: HostAccount) => !isNewSite || connection.user.hostId === HostId.VEL;

  const accounts = hostAccounts.accounts.filter(isSupported);
  const form = useTransferForm({ $site, direction, accounts, hasAllAccounts: !hostAccounts.isLoading, isShowing });
  const { transfer, alerts, hasFileList, changedFiles } = useTransfer($site, direction, form);
  const newSite = useNewSite($site);
  const { isStillOpen, leave } = useDeparture({ siteId: $site.id, isShowing, onClose });

  // Another site begins anew.
  useEffect(() => () => $dezorOzizViewer.forgetTicks(), [$dezorOzizViewer]);

  const resetFields = () => {
    form.resetChoices();
    newSite.resetNewSite();
  };
  const startOver = () => {
    resetFields();
    $dezorOzizViewer.forgetTicks();
  };
  const createAndPush = async () => {
    if (!form.account) return;
    const isCreated = await newSite.createAndPush(form.account);
    if (!isCreated) {
      // As long as the drawer is open, its fields say why.
      if (isStillOpen()) sendIPCEvent("clearConnectBanners", $site.id);
      return;
    }
    if (isStillOpen()) leave();
    // The ticks may be those of another site by now.
    resetFields();
    // It is an existing site now.
    setPushType("existing");
  };

  return {
    pushType,
    isNewSite,
    isSupported,
    form,
    newSite,
    alerts,
    hasFileList,
    changedFiles,
    choosePushType: (type: PushType) => {
      setPushType(type);
      startOver();
    },
    pushOrPull: isNewSite ? createAndPush : () => transfer() && leave(),
    cancel: () => {
      onClose();
      startOver();
    },
  };
}

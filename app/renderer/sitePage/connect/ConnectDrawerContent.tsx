import { observer } from "mobx-react-lite";
import { useEffect, useRef, useState } from "react";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { ConnectPullIcon, ConnectPushIcon } from "../../_components/icons/icons.tsx";
import { capitalize } from "../../_helpers/capitalize.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { ConnectAccountSelector } from "./ConnectAccountSelector.tsx";
import styles from "./ConnectDrawer.module.css";
import { ConnectDrawerHeader } from "./ConnectDrawerHeader.tsx";
import { ConnectDrawerNoAccounts } from "./ConnectDrawerNoAccounts.tsx";
import { ConnectRemoteSiteTypeTabs, type PushType } from "./ConnectRemoteSiteTypeTabs.tsx";
import { useNewSite } from "./createOnVel/useNewSite.ts";
import { ExistingSitePanel } from "./ExistingSitePanel.tsx";
import { LossNote } from "./LossNote.tsx";
import { NewSitePanel } from "./NewSitePanel.tsx";
import { useDeparture } from "./useDeparture.ts";
import type { HostAccount, useHostAccounts } from "./useHostAccounts.ts";
import { useTransfer } from "./useTransfer.ts";
import { useTransferForm } from "./useTransferForm.ts";
import { DezorOzizViewer } from "./viewer/DezorOzizViewer.tsx";

interface ConnectDrawerContentProps {
  $site: SiteStore;
  direction: ConnectDirection;
  isShowing: boolean;
  onClose: () => void;
  hostAccounts: ReturnType<typeof useHostAccounts>;
}

/** Lets people choose what is pushed where, or pulled from where. */
export const ConnectDrawerContent = observer(function ConnectDrawerContent(props: ConnectDrawerContentProps) {
  const { $site, direction, isShowing, onClose, hostAccounts } = props;
  const { $connect, $dezorOzizViewer, $vel } = useRootStores().$root;
  const [pushType, setPushType] = useState<PushType>("existing");
  const isNewSite = direction === "push" && pushType === "new";
  const isSupported = ({ connection }: HostAccount) => !isNewSite || connection.user.hostId === HostId.VEL;

  const accounts = hostAccounts.accounts.filter(isSupported);
  const form = useTransferForm({ $site, accounts, hasAllAccounts: !hostAccounts.isLoading, isShowing });
  const { account, remoteSite, environment, choices } = form;
  const newSite = useNewSite($site);
  const { isStillOpen, leave } = useDeparture({ siteId: $site.id, isShowing, onClose });
  const { transfer, alerts, hasFileList, changedFiles } = useTransfer($site, direction, form);

  const hostAdapter = account?.connection.getHostAdapter() ?? $connect.$hostAdapters.getHostAdapter(HostId.VEL)!;
  const hasConnection = $connect.$users.connectionsByUser.length > 0;
  const DirectionIcon = direction === "push" ? ConnectPushIcon : ConnectPullIcon;
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    body.current!.scrollTop = 0;
  }, [isShowing]);

  // Another site begins anew.
  useEffect(() => () => $dezorOzizViewer.forgetTicks(), [$dezorOzizViewer]);

  const reset = () => {
    form.resetChoices();
    newSite.resetNewSite();
  };
  const startOver = () => {
    reset();
    $dezorOzizViewer.forgetTicks();
  };
  const createAndPush = async () => {
    if (!account) return;
    const isCreated = await newSite.createAndPush(account);
    if (!isCreated) {
      // As long as the drawer is open, its fields say why.
      if (isStillOpen()) sendIPCEvent("clearConnectBanners", $site.id);
      return;
    }
    if (isStillOpen()) leave();
    reset();
    // It is an existing site now.
    setPushType("existing");
  };

  return (
    <>
      <div className={styles.drawer}>
        <ConnectDrawerHeader
          direction={direction}
          siteName={$site.name}
          hostName={hasConnection ? hostAdapter.name : undefined}
          onClose={() => {
            onClose();
            startOver();
          }}
        />
        <div className={styles.body} ref={body}>
          {hasConnection ? (
            <>
              {direction === "push" && (
                <ConnectRemoteSiteTypeTabs
                  selectedTab={pushType}
                  setSelectedTab={(type) => {
                    setPushType(type);
                    startOver();
                  }}
                />
              )}
              <ConnectAccountSelector
                accounts={hostAccounts.accounts}
                isLoading={hostAccounts.isLoading}
                hasFailed={hostAccounts.hasFailed}
                isSupported={isSupported}
                value={account?.id}
                onChange={form.chooseAccount}
              />
              {isNewSite ? (
                <NewSitePanel form={newSite} isSignedIn={$vel.authed} disabled={!account || newSite.isCreating} />
              ) : (
                <ExistingSitePanel
                  form={form}
                  direction={direction}
                  hostAdapter={hostAdapter}
                  hasFailed={form.hasFailed || (!account && hostAccounts.hasFailed)}
                  alerts={alerts}
                />
              )}
            </>
          ) : (
            <ConnectDrawerNoAccounts direction={direction} />
          )}
        </div>
        {hasConnection && (
          <footer className={styles.footer}>
            {!isNewSite && remoteSite && environment && (
              <LossNote
                $site={$site}
                direction={direction}
                remoteSiteName={remoteSite.remoteSiteName}
                environment={environment}
                files={changedFiles}
                includeDatabase={choices.includeDatabase}
              />
            )}
            <PrimaryButton
              size="large"
              leftIcon={<DirectionIcon />}
              busy={isNewSite && newSite.isCreating}
              disabled={isNewSite && (!$vel.authed || !account)}
              onClick={isNewSite ? createAndPush : () => transfer() && leave()}
            >
              {isNewSite ? "Create and push" : capitalize(direction)}
            </PrimaryButton>
          </footer>
        )}
      </div>
      <DezorOzizViewer
        isShowing={isShowing && hasConnection && !isNewSite && hasFileList}
        $site={$site}
        connectDirection={direction}
        hostId={hostAdapter.id}
        hostName={hostAdapter.name}
        remoteSite={remoteSite}
        environment={environment}
      />
    </>
  );
});

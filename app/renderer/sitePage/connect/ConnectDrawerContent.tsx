import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { ConnectPullIcon, ConnectPushIcon } from "../../_components/icons/icons.tsx";
import { capitalize } from "../../_helpers/capitalize.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { ConnectAccountSelector } from "./ConnectAccountSelector.tsx";
import styles from "./ConnectDrawer.module.css";
import { ConnectDrawerHeader } from "./ConnectDrawerHeader.tsx";
import { ConnectDrawerNoAccounts } from "./ConnectDrawerNoAccounts.tsx";
import { ConnectRemoteSiteTypeTabs } from "./ConnectRemoteSiteTypeTabs.tsx";
import { ExistingSitePanel } from "./ExistingSitePanel.tsx";
import { LossNote } from "./LossNote.tsx";
import { NewSitePanel } from "./NewSitePanel.tsx";
import { type ConnectFormOptions, useConnectForm } from "./useConnectForm.ts";
import { DezorOzizViewer } from "./viewer/DezorOzizViewer.tsx";

/** Lets people choose what is pushed where, or pulled from where. */
export const ConnectDrawerContent = observer(function ConnectDrawerContent(props: ConnectFormOptions) {
  const { $site, direction, isShowing, hostAccounts } = props;
  const { $connect, $vel } = useRootStores().$root;
  const { form, newSite, isNewSite, ...drawer } = useConnectForm(props);
  const { account, remoteSite, environment } = form;

  const hasConnection = $connect.$users.connectionsByUser.length > 0;
  const hostAdapter = account?.connection.getHostAdapter() ?? $connect.$hostAdapters.getHostAdapter(HostId.VEL)!;
  const DirectionIcon = direction === "push" ? ConnectPushIcon : ConnectPullIcon;
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    body.current!.scrollTop = 0;
  }, [isShowing]);

  return (
    <>
      <div className={styles.drawer}>
        <ConnectDrawerHeader
          direction={direction}
          siteName={$site.name}
          hostName={hasConnection ? hostAdapter.name : undefined}
          onClose={drawer.cancel}
        />
        <div className={styles.body} ref={body}>
          {hasConnection ? (
            <>
              {direction === "push" && (
                <ConnectRemoteSiteTypeTabs selectedTab={drawer.pushType} setSelectedTab={drawer.choosePushType} />
              )}
              <ConnectAccountSelector
                accounts={hostAccounts.accounts}
                isLoading={hostAccounts.isLoading}
                hasFailed={hostAccounts.hasFailed}
                isSupported={drawer.isSupported}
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
                  alerts={drawer.alerts}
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
                files={drawer.changedFiles}
                includeDatabase={form.choices.includeDatabase}
              />
            )}
            <PrimaryButton
              size="large"
              leftIcon={<DirectionIcon />}
              busy={isNewSite && newSite.isCreating}
              disabled={isNewSite && (!$vel.authed || !account)}
              onClick={drawer.pushOrPull}
            >
              {isNewSite ? "Create and push" : capitalize(direction)}
            </PrimaryButton>
          </footer>
        )}
      </div>
      <DezorOzizViewer
        isShowing={isShowing && hasConnection && !isNewSite && drawer.hasFileList}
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

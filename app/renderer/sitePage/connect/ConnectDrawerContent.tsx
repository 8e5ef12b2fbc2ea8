import { observer } from "mobx-react-lite";
import { useEffect, useRef, useState } from "react";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { ConnectPullIcon, ConnectPushIcon } from "../../_components/icons/icons.tsx";
import { Divider } from "../../_components/text/Divider.tsx";
import { capitalize } from "../../_helpers/capitalize.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { ConnectAccountSelector } from "./ConnectAccountSelector.tsx";
import styles from "./ConnectDrawer.module.css";
import { ConnectDrawerEnvironmentSelect } from "./ConnectDrawerEnvironmentSelect.tsx";
import { ConnectDrawerHeader } from "./ConnectDrawerHeader.tsx";
import { ConnectDrawerNoAccounts } from "./ConnectDrawerNoAccounts.tsx";
import { ConnectDrawerRemoteSiteSelect } from "./ConnectDrawerRemoteSiteSelect.tsx";
import { ConnectRemoteSiteTypeTabs, getTabPanelAttributes, type PushType } from "./ConnectRemoteSiteTypeTabs.tsx";
import { useCreateOnVel } from "./createOnVel/useCreateOnVel.ts";
import { useNewSite } from "./createOnVel/useNewSite.ts";
import { IncludedContent } from "./IncludedContent.tsx";
import { LossNote } from "./LossNote.tsx";
import { NewSitePanel } from "./NewSitePanel.tsx";
import { startTransfer } from "./startTransfer.ts";
import type { HostAccount, useHostAccounts } from "./useHostAccounts.ts";
import { useTransferForm } from "./useTransferForm.ts";
import { DezorOzizViewer } from "./viewer/DezorOzizViewer.tsx";

interface ConnectDrawerContentProps {
  $site: SiteStore;
  direction: ConnectDirection;
  isShowing: boolean;
  onClose: () => void;
  hostAccounts: ReturnType<typeof useHostAccounts>;
}

/** How long the drawer needs to leave. */
const DEPARTURE_MS = 500;

/** Lets people choose what is pushed where, or pulled from where. */
export const ConnectDrawerContent = observer(function ConnectDrawerContent(props: ConnectDrawerContentProps) {
  const { $site, direction, isShowing, onClose, hostAccounts } = props;
  const { $connect, $dezorOzizViewer, $vel } = useRootStores().$root;
  const [pushType, setPushType] = useState<PushType>("existing");
  const isNewSite = direction === "push" && pushType === "new";
  const isSupported = ({ connection }: HostAccount) => !isNewSite || connection.user.hostId === HostId.VEL;

  const accounts = hostAccounts.isLoading ? [] : hostAccounts.accounts.filter(isSupported);
  const form = useTransferForm({ $site, accounts, isShowing });
  const { account, remoteSite, environment, choices, changeChoices } = form;
  const { includeFiles, includeDatabase } = choices;
  const newSiteForm = useNewSite();
  const { createSiteAndInstall } = useCreateOnVel(newSiteForm);
  const [isCreating, setIsCreating] = useState(false);

  const hostAdapter = account?.connection.getHostAdapter() ?? $connect.$hostAdapters.getHostAdapter(HostId.VEL)!;
  const hasConnection = $connect.$users.connectionsByUser.length > 0;
  const hasFileList = includeFiles && choices.isDezorOziz;
  const DirectionIcon = direction === "push" ? ConnectPushIcon : ConnectPullIcon;

  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    body.current!.scrollTop = 0;
  }, [isShowing]);

  const reset = () => {
    form.resetChoices();
    newSiteForm.resetNewSite();
  };
  const leave = () => {
    onClose();
    setTimeout(() => {
      document.querySelector<HTMLElement>(`[data-site-id="${CSS.escape($site.id)}"]`)?.focus();
    }, DEPARTURE_MS);
  };

  const chosenFileCount =
    $dezorOzizViewer.dataSelectedAddedAndModifiedCount + $dezorOzizViewer.dataSelectedRemovedCount;
  const findAlerts = () => {
    const hasFiles = hasFileList
      ? $dezorOzizViewer.isLoading || Object.values($dezorOzizViewer.getSyncInstructions()).some(({ length }) => length)
      : includeFiles;
    return [
      !hasFiles && !includeDatabase && `Please select something to include in the ${direction}`,
      !remoteSite && `Please select a site to ${direction}`,
      remoteSite && !environment && `Please select an environment to ${direction}`,
    ].filter((alert) => typeof alert === "string");
  };

  const transfer = () => {
    const isListReady = !$dezorOzizViewer.isLoading && !(direction === "push" && $dezorOzizViewer.isPushRefused);
    if (!account || !remoteSite || !environment || (hasFileList && !isListReady) || findAlerts().length > 0) {
      return changeChoices({ showAlerts: true });
    }
    void startTransfer({
      $site,
      hostAdapter,
      direction,
      remoteSite,
      connectEnvironment: environment,
      includeFiles,
      includeDatabase,
      chosenFiles: hasFileList
        ? {
            syncInstructions: $dezorOzizViewer.getSyncInstructions(),
            forceSyncAllFiles: $dezorOzizViewer.forceSyncAllFiles,
            manifestRequestToken: $dezorOzizViewer.manifestRequestToken ?? 0,
          }
        : undefined,
      connection: {
        ...account.connection.user,
        accountId: account.accountId,
        remoteSiteId: remoteSite.id,
        remoteSiteEnv: environment,
        database: includeDatabase,
        databaseOnly: !includeFiles,
        dezorOziz: choices.isDezorOziz,
      },
    });
    leave();
  };

  const createAndPush = async () => {
    if (!account) return;
    setIsCreating(true);
    const { accountId, connection } = account;
    const created = await createSiteAndInstall({ ...newSiteForm.newSite, accountId, localSiteId: $site.id });
    setIsCreating(false);
    if (!created) return;
    const { newSite, newInstall } = created;
    const remote = { remoteSiteId: newSite.id, remoteSiteEnv: newInstall.environment };
    $site.saveToDisk($site.updateHostConnection({ ...connection.user, accountId, ...remote })).catch(reportError);
    // The push begins as soon as the environment is ready.
    $vel.pollCapiInstall(newInstall);
    leave();
    reset();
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
            reset();
          }}
        />
        {!hasConnection && (
          <div className={styles.body} ref={body}>
            <ConnectDrawerNoAccounts direction={direction} />
          </div>
        )}
        {hasConnection && (
          <>
            <div className={styles.body} ref={body}>
              {direction === "push" && (
                <ConnectRemoteSiteTypeTabs
                  selectedTab={pushType}
                  setSelectedTab={(type) => {
                    setPushType(type);
                    reset();
                  }}
                />
              )}
              <ConnectAccountSelector
                accounts={hostAccounts.accounts}
                isLoading={hostAccounts.isLoading}
                isSupported={isSupported}
                value={account?.id}
                onChange={form.chooseAccount}
              />
              {isNewSite ? (
                <NewSitePanel form={newSiteForm} isSignedIn={$vel.authed} disabled={!account || isCreating} />
              ) : (
                <div {...(direction === "push" && getTabPanelAttributes("existing"))} className={styles.panel}>
                  <ConnectDrawerRemoteSiteSelect
                    hostAdapter={hostAdapter}
                    remoteSites={form.remoteSites}
                    isLoading={form.isLoading}
                    value={remoteSite?.id}
                    onChange={(remoteSiteId) => changeChoices({ remoteSiteId, environment: undefined })}
                  />
                  <ConnectDrawerEnvironmentSelect
                    remoteSite={remoteSite}
                    value={environment}
                    onChange={(value) => changeChoices({ environment: value })}
                  />
                  <Divider />
                  <IncludedContent
                    direction={direction}
                    choices={choices}
                    changeChoices={changeChoices}
                    alerts={choices.showAlerts ? findAlerts() : []}
                  />
                </div>
              )}
            </div>
            <footer className={styles.footer}>
              {!isNewSite && remoteSite && environment && (
                <LossNote
                  $site={$site}
                  direction={direction}
                  remoteSiteName={remoteSite.remoteSiteName}
                  environment={environment}
                  files={hasFileList ? chosenFileCount : includeFiles ? "all" : 0}
                  includeDatabase={includeDatabase}
                />
              )}
              <PrimaryButton
                size="large"
                leftIcon={<DirectionIcon />}
                busy={isNewSite && isCreating}
                disabled={isNewSite && (!$vel.authed || !account)}
                onClick={isNewSite ? createAndPush : transfer}
              >
                {isNewSite ? "Create and push" : capitalize(direction)}
              </PrimaryButton>
            </footer>
          </>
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

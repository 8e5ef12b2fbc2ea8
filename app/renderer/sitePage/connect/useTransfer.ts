import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import type { ChangedFiles } from "./LossNote.tsx";
import type { useTransferForm } from "./useTransferForm.ts";

/** Pushes or pulls what the form says. Has to be called by an observer. */
export function useTransfer($site: SiteStore, direction: ConnectDirection, form: ReturnType<typeof useTransferForm>) {
  const { $dezorOzizViewer: list } = useRootStores().$root;
  const { account, remoteSite, environment, choices, changeChoices } = form;
  const { includeFiles, includeDatabase } = choices;
  const hasFileList = includeFiles && choices.isDezorOziz;

  const findAlerts = () => {
    const hasFiles = hasFileList
      ? list.isLoading || Object.values(list.getSyncInstructions()).some(({ length }) => length > 0)
      : includeFiles;
    return [
      !hasFiles && !includeDatabase && `Please select something to include in the ${direction}`,
      !remoteSite && `Please select a site to ${direction}`,
      remoteSite && !environment && `Please select an environment to ${direction}`,
    ].filter((alert) => typeof alert === "string");
  };

  /** Answers whether it has asked for it. If not, the alerts say why, or the list of files does. */
  const transfer = (): boolean => {
    const hostId = account?.connection.user.hostId;
    const isListReady =
      !hasFileList ||
      (hostId && list.isReadyFor({ $site, hostId, connectDirection: direction, remoteSite, environment }));
    if (!account || !remoteSite || !environment || !isListReady || findAlerts().length > 0) {
      changeChoices({ showAlerts: true });
      return false;
    }
    const hostAdapter = account.connection.getHostAdapter();
    const options = { $site, remoteSite, connectEnvironment: environment, includeDatabase };
    const isPull = direction === "pull";
    if (hasFileList) {
      hostAdapter.syncFromDezorOziz(
        $site,
        remoteSite,
        direction,
        includeDatabase,
        environment,
        list.forceSyncAllFiles,
        list.getSyncInstructions(),
        list.manifestRequestToken ?? 0,
      );
    } else if (includeFiles) hostAdapter[isPull ? "pullSite" : "pushSite"](options);
    else hostAdapter[isPull ? "pullDb" : "pushDb"](options);
    return true;
  };

  const describeChanges = (): ChangedFiles => {
    if (!includeFiles) return undefined;
    if (!choices.isDezorOziz) return "all";
    if (list.isLoading) return "unknown";
    return {
      changed: list.dataSelectedAddedAndModifiedCount,
      // Folders go with what is in them.
      deleted: list.dataSelected.filter(({ syncOperation, type }) => syncOperation === "rm" && type !== "d").length,
    };
  };
  return {
    transfer,
    alerts: choices.showAlerts ? findAlerts() : [],
    hasFileList,
    /** What happens to the files on the other side. */
    changedFiles: describeChanges(),
  };
}

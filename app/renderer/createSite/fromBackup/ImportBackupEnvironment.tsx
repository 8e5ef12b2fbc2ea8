import { observer } from "mobx-react-lite";
import { useHistory } from "react-router-dom";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { NewSiteEnvironment } from "../NewSiteEnvironment.tsx";

/** Asks for the services of a site that is made from a backup, and has it made. Its page then takes the place of the sheet. */
export const ImportBackupEnvironment = observer(function ImportBackupEnvironment({
  goBackRoute,
}: {
  /** Without it, the way back leads to the step before. */
  goBackRoute?: string;
}) {
  const { $createSite, $importBackup } = useRootStores().$root;
  const history = useHistory();
  const importSite = () => {
    const settings = $importBackup.fullImportSettings;
    if (!settings || $createSite.isSubmitting) return;
    $createSite.updateRequestedSite(settings.siteName);
    sendIPCEvent("importSite", settings);
  };
  return (
    <NewSiteEnvironment
      siteSettings={$importBackup.siteSettings}
      updateSiteSettings={$importBackup.updateSiteSettings}
      continueButtonText="Import site"
      isSubmitting={$createSite.isSubmitting}
      onContinue={importSite}
      onGoBack={() => (goBackRoute ? history.push(goBackRoute) : history.goBack())}
    />
  );
});

import { observer } from "mobx-react-lite";
import { useHistory } from "react-router-dom";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { useSiteInfoCheck } from "../../_validation/useSiteInfoCheck.ts";
import { NewSiteSite } from "../NewSiteSite.tsx";
import { BackupSourceInfo } from "./BackupSourceInfo.tsx";

interface ImportBackupSiteProps {
  continueRoute: string;
  /** Without it, the way back leads to where the user has chosen the backup. */
  goBackRoute?: string;
}

/** Asks for the name, the domain and the folder of a site that is made from a backup. */
export const ImportBackupSite = observer(function ImportBackupSite(props: ImportBackupSiteProps) {
  const { continueRoute, goBackRoute } = props;
  const { $importBackup } = useRootStores().$root;
  const { backupMetadata, siteSettings, updateSiteSettings } = $importBackup;
  const { siteName, siteDomain, sitePath } = siteSettings;
  const history = useHistory();
  const check = useSiteInfoCheck();
  return (
    <NewSiteSite
      heading="Create site from backup"
      sourceName={backupMetadata && <BackupSourceInfo backupMetadata={backupMetadata} />}
      siteSettings={siteSettings}
      updateSiteSettings={updateSiteSettings}
      onContinue={() =>
        check({ name: siteName, domain: siteDomain, path: sitePath }, () => history.push(continueRoute))
      }
      onGoBack={() => (goBackRoute ? history.push(goBackRoute) : history.goBack())}
    />
  );
});

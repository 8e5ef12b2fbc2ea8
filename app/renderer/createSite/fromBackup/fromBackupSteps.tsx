import { ImportBackupEnvironment } from "./ImportBackupEnvironment.tsx";
import { ImportBackupSite } from "./ImportBackupSite.tsx";

const routes = {
  backup: "/main/create-site/from-backup",
  site: "/main/create-site/from-backup/site-info",
  environment: "/main/create-site/from-backup/environment",
};

export function FromBackupSiteInfoStep() {
  return <ImportBackupSite continueRoute={routes.environment} goBackRoute={routes.backup} />;
}

export function FromBackupEnvironment() {
  return <ImportBackupEnvironment goBackRoute={routes.site} />;
}

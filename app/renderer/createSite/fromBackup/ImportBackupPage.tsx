import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { Redirect, Route, type RouteComponentProps, Switch } from "react-router-dom";
import { Step, Stepper } from "../../_components/navigation/Stepper.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { CreateSheet } from "../CreateSheet.tsx";
import { ImportBackupEnvironment } from "./ImportBackupEnvironment.tsx";
import { ImportBackupSite } from "./ImportBackupSite.tsx";

const routes = { site: "/main/import-backup/", environment: "/main/import-backup/environment" };

/** Makes a site from a backup that the user has chosen in a list. */
export const ImportBackupPage = observer(function ImportBackupPage({ history, location }: RouteComponentProps) {
  const { $createSite, $importBackup } = useRootStores().$root;
  useEffect(
    () => () => {
      $importBackup.reset();
      $createSite.updateRequestedSite(undefined);
    },
    [$createSite, $importBackup],
  );

  if (!$importBackup.backupMetadata) return <Redirect to="/main" />;
  const isAtEnvironment = location.pathname === routes.environment;
  return (
    <CreateSheet
      name="Import Backup"
      closeButton={{ "aria-label": "Close Import Backup" }}
      bar={
        <Stepper>
          <Step number={1} active={!isAtEnvironment} done={isAtEnvironment}>
            Set up site
          </Step>
          <Step number={2} active={isAtEnvironment}>
            Set up environment
          </Step>
        </Stepper>
      }
      onClose={() => history.push("/main")}
    >
      <Switch>
        <Route path={routes.environment}>
          <ImportBackupEnvironment />
        </Route>
        <Route>
          <ImportBackupSite continueRoute={routes.environment} />
        </Route>
      </Switch>
    </CreateSheet>
  );
});

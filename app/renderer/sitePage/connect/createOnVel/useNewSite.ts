import { useState } from "react";
import { HostId } from "../../../../shared/constants/siteRecords.ts";
import { parseVelSitesAndInstalls } from "../../../../shared/helpers/parseVelSitesAndInstalls.ts";
import type { ConnectEnvironment } from "../../../_stores/connect/ConnectHostAdapterConfig.ts";
import { ConnectHostAdapterVelRemoteSite } from "../../../_stores/connect/ConnectHostAdapterVelRemoteSite.tsx";
import { useRootStores } from "../../../_stores/useRootStores.ts";
import { findInstallNameProblems } from "./findNameProblems.ts";
import { getDefaultVelEnvName } from "./getDefaultVelEnvName.ts";
import { useInputError } from "./useInputError.ts";

interface NewSite {
  siteName: string;
  environment: ConnectEnvironment;
  installName: string;
}

const emptyForm: NewSite = { siteName: "", environment: "production", installName: "" };

/** The fields for a new site on the main hosting platform. Has to be called by an observer. */
export function useNewSite() {
  const [newSite, setNewSite] = useState(emptyForm);
  const { inputError, setInputError, handleInputError } = useInputError();

  const remoteSites = useRootStores().$root.$connect.$users.getConnectionByHostId(HostId.VEL)?._remoteSites ?? [];
  const takenNames = parseVelSitesAndInstalls(
    remoteSites.flatMap((site) => (site instanceof ConnectHostAdapterVelRemoteSite ? site.remoteSite : [])),
  );

  const changeNewSite = (changes: Partial<NewSite>) => {
    const changed = { ...newSite, ...changes };
    // The environment's name follows the others until the user has chosen one.
    const isSuggested = newSite.installName === getDefaultVelEnvName(newSite.siteName, newSite.environment);
    if (isSuggested && changes.installName === undefined) {
      changed.installName = getDefaultVelEnvName(changed.siteName, changed.environment);
      handleInputError({ installNameInput: findInstallNameProblems(changed.installName, takenNames.remoteInstalls) });
    }
    setNewSite(changed);
  };
  const resetNewSite = () => {
    setNewSite(emptyForm);
    setInputError({});
  };
  return { takenNames, newSite, changeNewSite, resetNewSite, inputError, handleInputError };
}

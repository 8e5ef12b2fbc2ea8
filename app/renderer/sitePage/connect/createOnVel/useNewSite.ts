import { useState } from "react";
import { HostId } from "../../../../shared/constants/siteRecords.ts";
import { parseVelSitesAndInstalls } from "../../../../shared/helpers/parseVelSitesAndInstalls.ts";
import type { ConnectEnvironment } from "../../../_stores/connect/ConnectHostAdapterConfig.ts";
import { ConnectHostAdapterVelRemoteSite } from "../../../_stores/connect/ConnectHostAdapterVelRemoteSite.tsx";
import type { SiteStore } from "../../../_stores/SiteStore.ts";
import { useRootStores } from "../../../_stores/useRootStores.ts";
import type { HostAccount } from "../useHostAccounts.ts";
import { findInstallNameProblems } from "./findNameProblems.ts";
import { getDefaultVelEnvName } from "./getDefaultVelEnvName.ts";
import { useCreateOnVel } from "./useCreateOnVel.ts";
import { useInputError } from "./useInputError.ts";

interface NewSite {
  siteName: string;
  environment: ConnectEnvironment;
  installName: string;
}

const emptyForm: NewSite = { siteName: "", environment: "production", installName: "" };

/** The fields for a new site on Veltrane, and its creation. Has to be called by an observer. */
export function useNewSite($site: SiteStore) {
  const { $connect } = useRootStores().$root;
  const [newSite, setNewSite] = useState(emptyForm);
  const { inputError, setInputError, handleInputError } = useInputError();

  const remoteSites = $connect.$users.getConnectionByHostId(HostId.VEL)?._remoteSites ?? [];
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

  const { createSiteAndInstall } = useCreateOnVel({ handleInputError });
  const [isCreating, setIsCreating] = useState(false);
  /** Answers whether the site is there now. The main process pushes to it as soon as its environment is ready. */
  const createAndPush = async ({ accountId, connection }: HostAccount): Promise<boolean> => {
    setIsCreating(true);
    const user = { ...connection.user, accountId };
    const request = { ...newSite, accountId, localSiteId: $site.id, connection: user };
    const created = await createSiteAndInstall(request).finally(() => setIsCreating(false));
    if (!created) return false;
    connection.getHostAdapter().forgetRemoteSites(connection);
    return true;
  };
  return { isCreating, createAndPush, takenNames, newSite, changeNewSite, resetNewSite, inputError, handleInputError };
}

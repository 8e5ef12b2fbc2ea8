import { HostId } from "../../shared/constants/siteRecords.ts";
import type { InstallReady } from "../../shared/types/InstallReady.ts";
import { toast } from "../_components/feedback/toast.ts";
import { capitalize } from "../_helpers/capitalize.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { tellFailedTransfer } from "../_stores/connect/tellFailedTransfer.ts";
import { firstStores } from "../_stores/firstStores.ts";

/** Starts a push to the new environment that was created for it. */
export async function pushToVel(install: InstallReady): Promise<void> {
  const { localSiteId, veltraneInstallName, environment = "new" } = install;
  const site = firstStores.$sites.getSiteStoreBySiteId(localSiteId);
  const created = site ? `environment for ${site.name}` : `environment ${veltraneInstallName}`;
  toast({
    type: "success",
    toastId: "capi-install-ready_starting-push",
    content: `${capitalize(environment)} ${created} created on Veltrane. Starting push...`,
  });
  try {
    await ipcAsync("velPushService:push", { ...install, remoteSiteName: veltraneInstallName });
  } catch (error) {
    tellFailedTransfer(localSiteId, HostId.VEL, "push", error);
  }
}

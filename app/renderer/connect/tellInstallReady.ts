import type { InstallReady } from "../../shared/types/InstallReady.ts";
import { toast } from "../_components/feedback/toast.ts";
import { capitalize } from "../_helpers/capitalize.ts";
import { firstStores } from "../_stores/firstStores.ts";

/** Says that the push to a new environment begins. */
export function tellInstallReady({ localSiteId, veltraneInstallName, environment = "new" }: InstallReady): void {
  const site = firstStores.$sites.getSiteStoreBySiteId(localSiteId);
  const created = site ? `environment for ${site.name}` : `environment ${veltraneInstallName}`;
  toast({
    type: "success",
    toastId: "capi-install-ready_starting-push",
    content: `${capitalize(environment)} ${created} created on Veltrane. Starting push...`,
  });
}

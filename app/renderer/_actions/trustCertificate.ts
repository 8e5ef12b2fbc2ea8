import { toast } from "../_components/feedback/toast.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";

/** Makes browsers on this computer trust the site's certificate. */
export async function trustCertificate(siteId: string): Promise<void> {
  await ipcAsync("trustSiteCert", { id: siteId });
  // Whoever refused to give their password has changed nothing.
  const isTrusted = await ipcAsync("siteCertTrustStatus", { id: siteId });
  const content = "If an open browser still warns, restart it.";
  if (isTrusted) toast({ type: "success", content, pauseOnHover: true });
}

import { useEffect } from "react";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { getSiteStatusClass } from "../_helpers/getSiteStatusClass.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import type { SiteStore } from "../_stores/SiteStore.ts";
import { useAnswer } from "../_hooks/useAnswer.ts";

const bannerId = "missing-folder";

/** Says so if the site's folder is gone, for example because its drive isn't connected. */
export function useMissingFolderBanner({ id, siteStatus, siteData: { path, longPath } }: SiteStore): void {
  // A site that is being created or deleted may have no folder yet, or no longer.
  const isSettled = getSiteStatusClass(siteStatus) !== "Processing";
  const { value: folder } = useAnswer(isSettled ? JSON.stringify([id, siteStatus, path]) : undefined, () =>
    ipcAsync("windowFiles:inspectSiteFolder", path),
  );
  const isMissing = folder?.hasSiteData === false;
  useEffect(() => {
    if (!isMissing) return;
    sendIPCEvent("showSiteBanner", {
      siteID: id,
      id: bannerId,
      title: "This site’s folder is missing.",
      message: `It should be at ${longPath}. If it is on another drive, connect that drive.`,
      variant: "error",
      dismissible: false,
    });
    return () => sendIPCEvent("clearSiteBanner", { siteID: id, id: bannerId });
  }, [isMissing, id, longPath]);
}

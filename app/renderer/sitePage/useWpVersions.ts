import { useEffect } from "react";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import type { SiteStore } from "../_stores/SiteStore.ts";
import { useAnswer } from "../_hooks/useAnswer.ts";
import type { SiteRouteChildrenProps } from "./routeChildrenProps.ts";
import { useIdle } from "./useIdle.ts";

/** The site's installed version of WordPress, and the latest one that it can be updated to. */
export function useWpVersions(site: SiteStore): Pick<SiteRouteChildrenProps, "wpVersion" | "latestWpVersion"> {
  const { id, siteStatus } = site;
  // While a site is being made it has no version yet, and each question would hold that up.
  const isNew = siteStatus === "adding" || siteStatus === "provisioning";
  const installed = useAnswer(useIdle(id, isNew), () => ipcAsync("wpCli:getWpVersion", { id }));
  const isAnswered = installed.value !== undefined || installed.error !== undefined;
  const wpVersion = isAnswered ? installed.value || "unknown" : undefined;
  const latest = useAnswer(wpVersion && `${id} ${wpVersion}`, () => findUpdate(site));

  const { askAgain: askForInstalled } = installed;
  const { askAgain: askForLatest } = latest;
  useEffect(() => {
    const reload = () => {
      askForInstalled();
      askForLatest();
    };
    const reloadForThis = (changed: unknown) => {
      if ((changed as { id?: string } | null)?.id === id) reload();
    };
    const endings = [onIPCEvent("refreshSiteVersions", reload), onIPCEvent("siteStarted", reloadForThis)];
    return () => {
      for (const end of endings) end();
    };
  }, [id, askForInstalled, askForLatest]);

  return { wpVersion, latestWpVersion: latest.value };
}

async function findUpdate({ id, siteStatus }: SiteStore): Promise<string | undefined> {
  try {
    // WordPress keeps track of its updates in the database.
    const answer = siteStatus === "halted" ? null : await ipcAsync("wpCli:getWpLatestVersion", { id });
    // If there is no update, the answer is a sentence.
    return answer && /^\d+(\.\d+)+(-\w+)*$/.test(answer) ? answer : undefined;
  } finally {
    HooksRenderer.doActions("siteInfoGetVersions").catch(reportError);
  }
}

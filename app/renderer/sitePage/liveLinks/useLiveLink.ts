import { useEffect, useState } from "react";
import { ANALYTICS_LOCATION } from "../../../shared/analytics/analyticsLocation.ts";
import { handleStartSite } from "../../_actions/handleStartSite.ts";
import { analyticsV2 } from "../../_helpers/analyticsV2.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { useMissingAccount } from "./useMissingAccount.ts";

/** What a site's Live Link is doing. */
export type LiveLinkStatus = "disabling" | "disabled" | "enabling" | "reconnecting" | "enabled" | "offline";

export interface LiveLinkProps {
  /** Missing until it is known. */
  tunnelStatus: LiveLinkStatus | undefined;
  /** The public address without the protocol. Missing until the site has one. */
  tunnelHostname: string | undefined;
  /** What visitors need. */
  tunnelUsername: string | undefined;
  tunnelPassword: string | undefined;
  /** Starts the site first if it is halted. */
  enableTunnel: () => Promise<void>;
  disableTunnel: () => Promise<void>;
}

/** Where links lead as a rule. While a link is open, the application knows for certain. */
const publicDomain = "orvel.example";

/** The Live Link of a site. Has to be called by an observer. */
export function useLiveLink(site: SiteStore): LiveLinkProps {
  const { id, siteData } = site;
  const { offline } = useRootStores().$root.$offline;
  const isAccountMissing = useMissingAccount();
  const { value: links, askAgain } = useAnswer(id, () => ipcAsync("liveLinks:getProcesses"));
  useEffect(() => onIPCEvent("liveLinks:refreshUIState", askAgain), [askAgain]);
  /** The ids of the sites whose links this window is opening. */
  const [opening, setOpening] = useState<readonly string[]>([]);

  const { subdomain, basicAuthUsername, basicAuthPassword } = siteData.liveLinkSettings ?? {};
  const canGetAddress = !subdomain && !offline && !isAccountMissing;
  useEffect(() => {
    if (canGetAddress) ipcAsync("liveLinks:regenerateURL", id).catch(reportError);
  }, [id, canGetAddress]);

  const open = async () => {
    if (site.siteStatus === "halted") await handleStartSite(site, ANALYTICS_LOCATION.LIVE_LINKS);
    // People have been told why the site did not start. The same goes for links.
    if (site.siteStatus === "halted") return;
    const record = analyticsV2.trackEventWithStatus("v2_live_link_enable");
    record("start");
    const link = await ipcAsync("liveLinks:start", { id }).catch(() => null);
    record(link ? "success" : "failure");
    // Answers come in order, so this window knows the open link by then.
    await ipcAsync("liveLinks:getProcesses");
  };
  const enableTunnel = async () => {
    setOpening((ids) => [...ids, id]);
    await open().finally(() => setOpening((ids) => ids.filter((other) => other !== id)));
  };
  const disableTunnel = async () => {
    await ipcAsync("liveLinks:stop", { id });
    analyticsV2.trackEvent("v2_live_link_disable");
  };

  const link = links?.[id];
  const isOpening = opening.includes(id);
  return {
    tunnelStatus: link
      ? link.disabling
        ? "disabling"
        : link.reconnecting
          ? "reconnecting"
          : "enabled"
      : isOpening
        ? "enabling"
        : links && "disabled",
    tunnelHostname: link?.hostname ?? (subdomain && `${subdomain}.${publicDomain}`),
    tunnelUsername: link?.username ?? basicAuthUsername,
    tunnelPassword: link?.password ?? basicAuthPassword,
    enableTunnel,
    disableTunnel,
  };
}

import { useEffect, useEffectEvent, useMemo } from "react";
import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { getHostConnectionRemoteSiteId } from "../../../shared/helpers/hostConnections.ts";
import { joinPaths } from "../../../shared/helpers/joinPaths.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import { getLogger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import { trustCertificate } from "../../_actions/trustCertificate.ts";
import { getSiteStatusClass } from "../../_helpers/getSiteStatusClass.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";
import { orvelHistory } from "../../_helpers/orvelHistory.ts";
import { askForNewDomain } from "../../_modals/askForNewDomain.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import { getDrawerPath } from "../connect/useConnectDrawer.ts";
import { useIdle } from "../useIdle.ts";
import { getMissingServicesBannerText } from "./getMissingServicesBannerText.ts";
import { SiteBannerBoard, type WindowBanner } from "./SiteBannerBoard.tsx";

interface ShownSite {
  siteID: string;
  /** Missing if there is no such site any more. */
  site: Site | undefined;
  siteStatus: SiteStatus | undefined;
  isOneOfSeveral: boolean;
}

interface CheckedSite extends Pick<ShownSite, "siteID" | "site"> {
  board: SiteBannerBoard;
  siteStatus: SiteStatus;
  domain: string;
  isLocalhost: boolean;
  /** Where WordPress should be. Only the database of a running site can tell whether it is there. */
  runningAt: string | undefined;
}

const logger = getLogger({ class: "useSiteInfoTroubleshootingBanners" });

/** Looks for common problems of the site on the page, and shows a banner for each, with a way to solve it. */
export function useSiteInfoTroubleshootingBanners(shown: ShownSite): void {
  const { siteID, site, siteStatus = "halted", isOneOfSeveral } = shown;
  const { $banner, $router } = useRootStores().$root;
  const board = useMemo(() => new SiteBannerBoard($banner, siteID), [$banner, siteID]);
  useEffect(() => board.listen(), [board]);
  const nameToShow = isOneOfSeveral ? site?.name : undefined;
  useEffect(() => board.setSiteName(nameToShow), [board, nameToShow]);
  useEarlierTrouble(board, siteID);

  const isRunning = site !== undefined && siteStatus === "running";
  const checked: CheckedSite = {
    board,
    siteID,
    site,
    siteStatus,
    domain: site?.domain ?? "",
    isLocalhost: $router.isLocalhost,
    runningAt: isRunning ? `${siteID} ${site.host}` : undefined,
  };
  useMissingHostsEntry(checked);
  useOtherHost(checked);
  useUntrustedCertificate(checked);
  useMissingContent(checked);
  useDevDomain(checked);
  useMissingServices(checked);
  useBanner(checked, checked.isLocalhost && site?.multiSite === "ms-subdomain", {
    id: "multisite-warning",
    title: "Warning!",
    message: "Multisite Subdomains are not supported when using the Localhost Router Mode.",
    variant: "warning",
    linkText: "Learn more",
    linkHref: ORVELWP_LINKS.ROUTER_MODE,
    dismissible: false,
  });
  useBanner(checked, siteStatus === "wordpress_install_error" || siteStatus === "provisioning_error", {
    id: "wp-install-error",
    title: "Error!",
    message: "WordPress installation failed.",
    variant: "error",
  });
}

/** The domain must lead to this computer. */
function useMissingHostsEntry(checked: CheckedSite): void {
  const { siteID, site, siteStatus, domain, isLocalhost } = checked;
  // A site that is being cloned looks as if it ran, and so does its copy.
  const isBusy = siteStatus === "cloning" || getSiteStatusClass(siteStatus) === "Processing";
  const [isMissing, checkAgain] = useCheck(
    useIdle(site && !isLocalhost ? `${siteID} ${domain}` : undefined, isBusy),
    () => ipcAsync("routerService:doesSiteNeedHostsUpdate", { domain }),
    "checkHostsEntry",
  );
  useBanner(checked, isMissing, {
    id: "missing-hosts",
    title: "Warning!",
    message: "Missing hosts entry. This site may be inaccessible.",
    variant: "warning",
    buttonText: "Fix it",
    buttonOnClick: () => void ipcAsync("hostsFile:update").then(checkAgain, reportError),
  });
}

/** WordPress sends visitors to the address in its settings. */
function useOtherHost(checked: CheckedSite): void {
  const { siteID, runningAt } = checked;
  const [isAtHost] = useCheck(
    runningAt,
    () => ipcAsync("siteDomain:isAtHost", { id: siteID }),
    "refreshTroubleshootingBar",
  );
  useBanner(checked, isAtHost === false, {
    id: "localhost-routing-mismatch",
    title: "Warning!",
    message: "This site's WordPress URL settings do not match the host set in Orvel.",
    variant: "warning",
    buttonText: "Fix it",
    buttonOnClick: () => sendIPCEvent("changeSiteDomainToHost", { id: siteID }),
  });
}

/** Browsers warn of the site if it uses HTTPS. */
function useUntrustedCertificate(checked: CheckedSite): void {
  const { siteID, domain, isLocalhost, runningAt } = checked;
  const [usesHttps] = useCheck(isLocalhost ? undefined : runningAt, () => findHttps(siteID), "sitePulled");
  const [isTrusted] = useCheck(
    usesHttps ? `${siteID} ${domain}` : undefined,
    () => ipcAsync("siteCertTrustStatus", { id: siteID }),
    "siteCertTrusted",
  );
  useBanner(checked, isTrusted === false, {
    id: "ssl-untrusted",
    title: "Heads-up!",
    message: "Your site is using HTTPS but the Orvel SSL certificate isn't trusted.",
    variant: "neutral",
    buttonText: "Trust",
    buttonOnClick: () => void trustCertificate(siteID).catch(reportError),
  });
}

/** The site was made for a pull that has never begun, or has failed. */
function useMissingContent(checked: CheckedSite): void {
  const { board, siteID, site, siteStatus } = checked;
  const isIdle = siteStatus === "running" || siteStatus === "halted";
  const [isEmpty = false] = useCheck(
    site && isIdle && getHostConnectionRemoteSiteId(site) ? `${siteID} ${siteStatus} ${site.longPath}` : undefined,
    () => isStillEmpty(site!),
    "sitePulled",
  );
  const $site = useRootStores().$root.$sites.getSiteStoreBySiteId(siteID);
  const pull = useEffectEvent(() => {
    if ($site?.$connect.$user) void ipcAsync("firstPull:pull", siteID).catch(reportError);
    // In the drawer, people can sign in.
    else orvelHistory.push(getDrawerPath(`/main/site-info/${siteID}`, "pull"));
  });
  useEffect(() => board.setPullAgain(isEmpty ? () => pull() : undefined), [board, isEmpty]);
  useBanner(checked, isEmpty, {
    id: "nothing-pulled",
    title: "This site is still empty.",
    message: "Nothing has been pulled into it yet.",
    // After a failure, its reason comes first.
    variant: "warning",
    buttonText: "Pull",
    buttonOnClick: () => board.pullAgain?.(),
  });
}

/** Browsers open such domains by HTTPS only. */
function useDevDomain(checked: CheckedSite): void {
  const { site, domain, runningAt } = checked;
  useBanner(checked, domain.endsWith(".dev"), {
    id: "has-dev-tld",
    title: "Heads-up!",
    message: 'This site has ".dev" as its TLD which can cause problems.',
    variant: "neutral",
    persistDismiss: true,
    // Only a running site can change its domain.
    ...(site &&
      runningAt && { buttonText: "Fix it", buttonOnClick: () => void leaveDevDomain(site).catch(reportError) }),
  });
}

/** Without them, the site can't start. */
function useMissingServices(checked: CheckedSite): void {
  const { siteID, site, siteStatus } = checked;
  const [missingServices = []] = useCheck(
    site && siteStatus !== "adding" ? `${siteID} ${siteStatus} ${JSON.stringify(site.services)}` : undefined,
    () => ipcAsync("vuzererorServices:getMissingServices", { id: siteID }),
    "vuzererorServices:deregisteredService",
  );
  useBanner(checked, missingServices.length > 0, {
    id: "missing-service",
    ...getMissingServicesBannerText(missingServices),
    variant: "error",
  });
}

/** The router may have run into trouble, and a push or pull have failed, before this page was open. */
function useEarlierTrouble(board: SiteBannerBoard, siteId: string): void {
  useEffect(() => {
    let isOpen = true;
    const show = (banner: SiteBanner | null) => {
      if (banner && isOpen) board.show(banner);
    };
    ipcAsync("routerService:getTrouble").then(show).catch(reportError);
    ipcAsync("connect:getFailure", siteId).then(show).catch(reportError);
    return () => {
      isOpen = false;
    };
  }, [board, siteId]);
}

/** Like `useAnswer`, but also asks again after an event. Returns the answer, and a function that asks again. */
function useCheck<Answer>(key: string | undefined, ask: () => Promise<Answer>, event: keyof IpcEvents) {
  const { value, error, askAgain } = useAnswer(key, ask);
  useEffect(() => onIPCEvent(event, askAgain), [event, askAgain]);
  useEffect(() => {
    if (error) logger.warn("A site could not be checked for problems.", { error });
  }, [error]);
  return [value, askAgain] as const;
}

/** Once closed, a banner stays away until its problem has gone and come back, or the page is opened again. */
function useBanner(
  { board, siteID }: CheckedSite,
  isNeeded: boolean | undefined,
  banner: Omit<WindowBanner, "siteID">,
): void {
  const { id } = banner;
  const show = useEffectEvent(() => board.show({ ...banner, siteID }));
  const content = JSON.stringify(banner);
  useEffect(() => {
    if (!isNeeded) return;
    show();
    return () => board.clear({ siteID, id });
  }, [board, isNeeded, siteID, id, content]);
}

async function isStillEmpty({ longPath }: Site): Promise<boolean> {
  // A pull that has just been asked for begins in a moment.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  const inspect = (path: string) => ipcAsync("windowFiles:inspectSiteFolder", path);
  // A folder that is missing has a banner of its own.
  return (await inspect(longPath)).hasSiteData && (await inspect(joinPaths(longPath, "app", "public"))).isEmpty;
}

async function findHttps(id: string): Promise<boolean> {
  const code = "echo get_option('home'), ' ', get_option('siteurl');";
  return ((await ipcAsync("wpCli:run", { id }, ["eval", code])) ?? "").includes("https:");
}

async function leaveDevDomain(site: Site): Promise<void> {
  const placeholder = site.domain.replace(/\.dev$/, ".local");
  await askForNewDomain(site, { placeholder, buttonTextTrackKey: "SiteChangeDomainTroubleshooting" });
}

import { useEffect, useEffectEvent, useMemo } from "react";
import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { getHostConnectionRemoteSiteId } from "../../../shared/helpers/hostConnections.ts";
import { joinPaths } from "../../../shared/helpers/joinPaths.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import { getLogger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { getSiteStatusClass } from "../../_helpers/getSiteStatusClass.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";
import { askForNewDomain } from "../../_modals/askForNewDomain.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import { useIdle } from "../useIdle.ts";
import { getMissingServicesBannerText } from "./getMissingServicesBannerText.ts";
import { pullFirstTime } from "./pullFirstTime.ts";
import { SiteBannerBoard, type WindowBanner } from "./SiteBannerBoard.tsx";

interface ShownSite {
  siteID: string;
  /** Missing if there is no such site any more. */
  site: Site | undefined;
  siteStatus: SiteStatus | undefined;
  isOneOfSeveral: boolean;
}

const logger = getLogger({ class: "useSiteInfoTroubleshootingBanners" });

/** Looks for common problems of the site on the page, and shows a banner for each, with a way to solve it. */
export function useSiteInfoTroubleshootingBanners(shown: ShownSite): void {
  const { siteID, site, siteStatus = "halted", isOneOfSeveral } = shown;
  const { $banner, $connect, $router, $sites } = useRootStores().$root;
  const board = useMemo(() => new SiteBannerBoard($banner, siteID), [$banner, siteID]);
  useEffect(() => board.listen(), [board]);
  const nameToShow = isOneOfSeveral ? site?.name : undefined;
  useEffect(() => board.setSiteName(nameToShow), [board, nameToShow]);
  useRouterTrouble(board);

  const { isLocalhost } = $router;
  const { domain = "", host, services, multiSite } = site ?? {};
  const isRunning = site !== undefined && siteStatus === "running";
  /** Where WordPress should be. Only the database of a running site can tell whether it is there. */
  const runningAt = isRunning ? `${siteID} ${host}` : undefined;

  // A site that is being cloned looks as if it ran, and so does its copy.
  const isBusy = siteStatus === "cloning" || getSiteStatusClass(siteStatus) === "Processing";
  const [lacksHostsLine, checkHostsEntry] = useCheck(
    useIdle(site && !isLocalhost ? `${siteID} ${domain}` : undefined, isBusy),
    () => ipcAsync("routerService:doesSiteNeedHostsUpdate", { domain }),
    "checkHostsEntry",
  );
  useBanner(board, lacksHostsLine, {
    siteID,
    id: "missing-hosts",
    title: "Warning!",
    message: "Missing hosts entry. This site may be inaccessible.",
    variant: "warning",
    buttonText: "Fix it",
    buttonOnClick: () => void ipcAsync("hostsFile:update").then(checkHostsEntry, reportError),
  });

  const [isAtHost] = useCheck(
    runningAt,
    () => ipcAsync("siteDomain:isAtHost", { id: siteID }),
    "refreshTroubleshootingBar",
  );
  useBanner(board, isAtHost === false, {
    siteID,
    id: "localhost-routing-mismatch",
    title: "Warning!",
    message: "This site's WordPress URL settings do not match the host set in Orvel.",
    variant: "warning",
    buttonText: "Fix it",
    buttonOnClick: () => sendIPCEvent("changeSiteDomainToHost", { id: siteID }),
  });

  const [usesHttps] = useCheck(isLocalhost ? undefined : runningAt, () => findHttps(siteID), "sitePulled");
  const [isTrusted] = useCheck(
    usesHttps ? `${siteID} ${domain}` : undefined,
    () => ipcAsync("siteCertTrustStatus", { id: siteID }),
    "siteCertTrusted",
  );
  useBanner(board, isTrusted === false, {
    siteID,
    id: "ssl-untrusted",
    title: "Heads-up!",
    message: "Your site is using HTTPS but the Orvel SSL certificate isn't trusted.",
    variant: "neutral",
    buttonText: "Trust",
    buttonOnClick: () => void ipcAsync("trustSiteCert", { id: siteID }).catch(reportError),
  });

  const isIdle = siteStatus === "running" || siteStatus === "halted";
  const [isEmpty = false] = useCheck(
    site && isIdle && getHostConnectionRemoteSiteId(site) ? `${siteID} ${siteStatus} ${site.longPath}` : undefined,
    () => isStillEmpty(site!),
    "sitePulled",
  );
  const $site = $sites.getSiteStoreBySiteId(siteID);
  const { isWaiting = false, hostAdapter } = $site?.$connect ?? {};
  const pull = useEffectEvent(() => $site && void pullFirstTime($site, $connect));
  useEffect(() => board.setPullAgain(isEmpty ? () => pull() : undefined), [board, isEmpty]);
  useBanner(board, isEmpty && isWaiting, {
    siteID,
    id: "waiting-for-host",
    title: `Waiting for ${hostAdapter?.name}.`,
    message: "The pull begins as soon as it answers.",
    variant: "neutral",
  });
  useBanner(board, isEmpty && !isWaiting, {
    siteID,
    id: "nothing-pulled",
    title: "This site is still empty.",
    message: "Nothing has been pulled into it yet.",
    // After a failure, its reason comes first.
    variant: "warning",
    buttonText: "Pull",
    buttonOnClick: () => board.pullAgain?.(),
  });

  useBanner(board, domain.endsWith(".dev"), {
    siteID,
    id: "has-dev-tld",
    title: "Heads-up!",
    message: 'This site has ".dev" as its TLD which can cause problems.',
    variant: "neutral",
    persistDismiss: true,
    // Only a running site can change its domain.
    ...(isRunning && { buttonText: "Fix it", buttonOnClick: () => void leaveDevDomain(site).catch(reportError) }),
  });

  const [missingServices = []] = useCheck(
    site && siteStatus !== "adding" ? `${siteID} ${siteStatus} ${JSON.stringify(services)}` : undefined,
    () => ipcAsync("vuzererorServices:getMissingServices", { id: siteID }),
    "vuzererorServices:deregisteredService",
  );
  useBanner(board, missingServices.length > 0, {
    siteID,
    id: "missing-service",
    ...getMissingServicesBannerText(missingServices),
    variant: "error",
  });

  useBanner(board, isLocalhost && multiSite === "ms-subdomain", {
    siteID,
    id: "multisite-warning",
    title: "Warning!",
    message: "Multisite Subdomains are not supported when using the Localhost Router Mode.",
    variant: "warning",
    linkText: "Learn more",
    linkHref: ORVELWP_LINKS.ROUTER_MODE,
    dismissible: false,
  });

  useBanner(board, siteStatus === "wordpress_install_error" || siteStatus === "provisioning_error", {
    siteID,
    id: "wp-install-error",
    title: "Error!",
    message: "WordPress installation failed.",
    variant: "error",
  });
}

/** The router may have run into trouble before this page was open. */
function useRouterTrouble(board: SiteBannerBoard): void {
  useEffect(() => {
    let isOpen = true;
    ipcAsync("routerService:getTrouble")
      .then((banner) => {
        if (banner && isOpen) board.show(banner);
      })
      .catch(reportError);
    return () => {
      isOpen = false;
    };
  }, [board]);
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
function useBanner(board: SiteBannerBoard, isNeeded: boolean | undefined, banner: WindowBanner): void {
  const show = useEffectEvent(() => board.show(banner));
  const content = JSON.stringify(banner);
  useEffect(() => {
    if (!isNeeded) return;
    show();
    const { siteID, id } = JSON.parse(content) as WindowBanner;
    return () => board.clear({ siteID, id });
  }, [board, isNeeded, content]);
}

/** Whether its first pull has never begun, or has failed. */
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

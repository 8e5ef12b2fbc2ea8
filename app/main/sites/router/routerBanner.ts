import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";

/** Shown on the pages of all sites. */
export const routerBannerKey = { siteID: "router", id: "conflict" };

/** The system's words when the router may not have the web's ports. */
export const missingRights = "Permission denied";

/** On Windows nginx passes on the system's own words, in the user's language, so there the numbers tell. */
export function isPortConflict(standardError: string): boolean {
  return /Address already in use|\((?:10013|10048):/.test(standardError);
}

/** What people can do when the router's nginx does not run. */
export function createRouterBanner(standardError: string): SiteBanner {
  return {
    ...routerBannerKey,
    variant: "error",
    ...findAdvice(standardError),
    dismissible: false,
    linkText: "Learn more",
    linkHref: ORVELWP_LINKS.ROUTER_MODE,
  };
}

function findAdvice(standardError: string): Partial<SiteBanner> {
  if (standardError.includes(missingRights)) {
    return {
      // Sites still open at their own ports. An error would hide for months how pushes and pulls have ended.
      variant: "warning",
      title: "",
      message:
        "Orvel needs an administrator's permission to open this site under its domain. " +
        'Without one, choose the router mode "localhost" in the preferences.',
      // A restart that somebody has asked for here also asks for the permission again.
      buttonText: "Fix it",
      buttonOnClickIPCEvent: "routerService:restart",
    };
  }
  if (isPortConflict(standardError)) {
    return {
      title: "",
      message: "There is a port conflict with this site's domain.",
      buttonText: "Use localhost",
      buttonOnClickIPCEvent: "useLocalhostRouting",
    };
  }
  return {
    title: "Heads-up!",
    message: "Orvel's router is having trouble starting.",
    buttonText: "Retry",
    buttonOnClickIPCEvent: "routerService:restart",
  };
}

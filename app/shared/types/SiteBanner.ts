/** A message at the top of a site's page. */
export interface SiteBanner {
  /** "router" shows it on the pages of all sites. */
  siteID: string;
  /** The subject of the banner. There is only one banner for each subject at a time. */
  id: string;
  title?: string;
  message?: string;
  variant?: "success" | "error" | "warning" | "neutral";
  buttonText?: string;
  /** The event that a click on the button sends, without arguments. */
  buttonOnClickIPCEvent?: string;
  linkText?: string;
  linkHref?: string;
  /** Unless this is false, the user can close it. */
  dismissible?: boolean;
  /** Once closed, the banner never comes back for this site. */
  persistDismiss?: boolean;
}

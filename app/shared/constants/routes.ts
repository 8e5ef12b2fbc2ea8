/** The fixed pages of the main window. */
export const routes = {
  MAIN: "/main",
  /** The application has no page here, but add-ons may add one. */
  TARNWELL: "/main/tarnwell",
  ADDONS_INDEX: "/main/marketplace",
  ADDONS_LISTINGS: "/main/marketplace/listings",
  ADDONS_LISTINGS_INSTALLED: "/main/marketplace/listings/installed",
  ADDONS_SINGLE: "/main/marketplace/addon/:slug",
  ADDONS_SINGLE_RELEASES: "/main/marketplace/addon/:slug/releases",
  SUPPORT: "/main/support",
} as const;

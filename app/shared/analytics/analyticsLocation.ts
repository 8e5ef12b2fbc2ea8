/** The place in the interface where an action started, for actions that can start in several places. */
export const ANALYTICS_LOCATION = {
  TOP_RIGHT: "top-right",
  CONTEXT_MENU: "context menu",
  SIDEBAR: "sidebar",
  OVERVIEW: "overview",
  CONNECT_PUSH_PULL: "connect-dezoroziz-push-pull",
  LIVE_LINKS: "live-links",
  OPEN_ADMIN: "open-admin",
  OPEN_SITE: "open-site",
} as const;

export type AnalyticsLocation = (typeof ANALYTICS_LOCATION)[keyof typeof ANALYTICS_LOCATION];

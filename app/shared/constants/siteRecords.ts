// The words that stand in site records, with the names by which code and add-ons know them.

export const MultiSite = {
  No: "",
  Subdir: "ms-subdir",
  Subdomain: "ms-subdomain",
} as const;
export type MultiSite = (typeof MultiSite)[keyof typeof MultiSite];

/** The maker's hosting platforms, the older one first. */
export const HostId = {
  TARNWELL: "tarnwell",
  VEL: "vel",
} as const;
export type HostId = (typeof HostId)[keyof typeof HostId];

/** The account that the database of each site is made with. Only this machine can reach it. */
export const siteDatabaseAccess = { database: "local", user: "root", password: "vkqz" };

export const SiteServiceType = {
  VUZEREROR: "vuzereror",
} as const;
export type SiteServiceType = (typeof SiteServiceType)[keyof typeof SiteServiceType];

export const SiteServiceRole = {
  HTTP: "http",
  DATABASE: "db",
  PHP: "php",
  /** A server of an add-on that stands before WordPress and answers the site's visitors. */
  FRONTEND: "frontend",
  OTHER: "other",
} as const;
export type SiteServiceRole = (typeof SiteServiceRole)[keyof typeof SiteServiceRole];

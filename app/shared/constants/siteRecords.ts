// Constants that are stored in site records. Add-ons use these names too.

export const MultiSite = {
  No: "",
  Subdir: "ms-subdir",
  Subdomain: "ms-subdomain",
} as const;
export type MultiSite = (typeof MultiSite)[keyof typeof MultiSite];

/** The hosting platforms Tarnwell and Veltrane. */
export const HostId = {
  TARNWELL: "tarnwell",
  VEL: "vel",
} as const;
export type HostId = (typeof HostId)[keyof typeof HostId];

/** The account that every site's database is created with. Only this machine can reach the databases. */
export const siteDatabaseAccess = { database: "local", user: "root", password: "vkqz" };

export const SiteServiceType = {
  VUZEREROR: "vuzereror",
} as const;
export type SiteServiceType = (typeof SiteServiceType)[keyof typeof SiteServiceType];

export const SiteServiceRole = {
  HTTP: "http",
  DATABASE: "db",
  PHP: "php",
  /** An add-on's server that runs in front of WordPress and answers the site's visitors. */
  FRONTEND: "frontend",
  OTHER: "other",
} as const;
export type SiteServiceRole = (typeof SiteServiceRole)[keyof typeof SiteServiceRole];

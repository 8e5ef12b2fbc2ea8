import type { MultiSiteType } from "./multiSiteTypes.ts";

// The messages between the application and its command-line client.

/** The first line of a connection. */
export interface CliRequest {
  token: string;
  cmd: string;
  args: string[];
  flags?: Record<string, unknown>;
}

export type CliReply = { ok: true; data: unknown } | { ok: false; error: string; details?: object };

/** An invalid choice, and the valid ones. */
export interface CliErrorDetails {
  field: string;
  provided: string;
  available: string[];
}

export const newSiteFlagNames = [
  "php",
  "webServer",
  "database",
  "wpUsername",
  "wpPassword",
  "wpEmail",
  "language",
  "multisite",
] as const;

/** The choices for a new site. */
export type NewSiteFlags = Record<(typeof newSiteFlagNames)[number], string>;

export interface CliSite {
  id: string;
  name: string;
  /** May begin with "~" for the user's home folder. */
  path: string;
  domain: string;
  /** Missing when the application is closed. */
  url?: string;
  status: string;
}

export interface CliSiteDetail {
  id: string;
  name: string;
  path: string;
  domain: string;
  url: string;
  adminUrl: string;
  status: string;
  multiSite: MultiSiteType;
  protocol: string;
  services: Record<string, { name: string; version: string }>;
  paths: Record<(typeof sitePathNames)[number], string>;
}

export const sitePathNames = ["app", "webRoot", "logs", "runData", "conf", "confTemplates", "sql"] as const;

export interface CliNewSite {
  id: string;
  name: string;
  domain: string;
  url: string;
  status: "running";
}

export interface CliBulkResult extends CliStartedSite {
  id: string;
  name: string;
  action: "started" | "stopped" | "skipped";
  /** Why the site was skipped. */
  status?: string;
}

export interface CliStartedSite {
  /** Where the site answers as long as its domain does not lead to it. */
  detour?: string;
}

import { MultiSite } from "../constants/siteRecords.ts";

/** The words of the command line for what a site's record holds. */
export const multiSiteTypes = {
  no: MultiSite.No,
  subdirectory: MultiSite.Subdir,
  subdomain: MultiSite.Subdomain,
} as const;

export type MultiSiteType = keyof typeof multiSiteTypes;

export const multiSiteTypeNames = Object.keys(multiSiteTypes) as MultiSiteType[];

export function toMultiSiteType(stored: unknown): MultiSiteType {
  return multiSiteTypeNames.find((name) => multiSiteTypes[name] === stored) ?? "no";
}

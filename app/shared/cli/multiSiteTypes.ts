import { MultiSite } from "../constants/siteRecords.ts";

/** The command line's names for the values in site records. */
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

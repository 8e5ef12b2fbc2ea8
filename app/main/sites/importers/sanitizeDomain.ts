import { readSettings } from "../../../shared/constants/settings.ts";
import { UserData } from "../../platform/app/UserData.ts";

/** Proposes a domain for a site that comes from elsewhere: its own one, under the top-level domain of the user's sites. */
export function sanitizeDomain(domain: string): string {
  const labels = domain
    .replace(/-+/g, "-")
    .toLowerCase()
    .split(".")
    .map((label) => label.replace(/^-|-$/g, ""));
  if (labels.length < 2) return labels[0]!;
  const { tld } = readSettings(UserData, "new-site-defaults");
  return [...labels.slice(0, -1), tld.replace(/^\.+/, "")].join(".");
}

export const withoutScheme = (address: string): string => address.replace(/https?:\/\//, "");

import { regexPatterns } from "../../shared/constants/regexPatterns.ts";
import type { MultiSite } from "../../shared/constants/siteRecords.ts";

interface WpCredentials {
  adminUsername: string;
  adminPassword: string;
  adminEmail: string;
  multiSite?: MultiSite | null;
}

/** Gives nothing when WordPress would refuse the administrator; the user then knows why. */
export function validateWpCredentials(credentials: WpCredentials): "valid" | undefined {
  const { adminUsername, adminPassword, adminEmail, multiSite } = credentials;
  const problem =
    (!adminUsername && "Whoops! WordPress admin username is missing.") ||
    (!adminPassword && "Whoops! WordPress admin password is missing.") ||
    (!adminEmail && "Whoops! WordPress admin email is missing.") ||
    (!regexPatterns.email.test(adminEmail) && "Whoops! Invalid WordPress admin email.");
  if (problem) {
    window.desktopShell.showErrorBox("Error", problem);
    return undefined;
  }
  return multiSite ? validateMultisiteSelection(multiSite) : "valid";
}

/** Gives nothing when the router can't serve such a network of sites. */
export function validateMultisiteSelection(multiSite: MultiSite): "valid" | undefined {
  if (!globalThis.localhostRouting || multiSite !== "ms-subdomain") return "valid";
  window.desktopShell.showErrorBox(
    "Warning",
    "Multisite Subdomains are not supported when using the Localhost Router Mode.",
  );
  return undefined;
}

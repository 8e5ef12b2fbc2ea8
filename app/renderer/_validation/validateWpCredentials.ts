import { regexPatterns } from "../../shared/constants/regexPatterns.ts";
import type { MultiSite } from "../../shared/constants/siteRecords.ts";

interface WpCredentials {
  adminUsername: string;
  adminPassword: string;
  adminEmail: string;
  multiSite?: MultiSite | null;
}

/** Returns undefined if WordPress would reject the administrator. The user has then been told why. */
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

/** Returns undefined if the router can't serve this kind of multisite. The user has then been told why. */
export function validateMultisiteSelection(multiSite: MultiSite): "valid" | undefined {
  if (!globalThis.localhostRouting || multiSite !== "ms-subdomain") return "valid";
  window.desktopShell.showErrorBox(
    "Warning",
    "Multisite Subdomains are not supported when using the Localhost Router Mode.",
  );
  return undefined;
}

import { join } from "node:path";
import { readSettings } from "../../../../shared/constants/settings.ts";
import { osPath } from "../../../../node/osPath.ts";
import { UserData } from "../../../platform/app/UserData.ts";

/** A name without any letter of the alphabet would give the folder of all sites, or one of hyphens. */
export function proposeFolder(name: string, domain: string): string {
  const { sitesPath } = readSettings(UserData, "new-site-defaults");
  const folder = osPath.addOSTrailingSlash(osPath.toNative(sitesPath));
  return join(folder, /[a-z\d]/.test(name) ? name : domain.split(".")[0] || "site");
}

import type { Site } from "../../../shared/models/Site.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { createPattern, formatAddresses, type Move } from "./addressForms.ts";
import type { FoundAddresses } from "./findAddresses.ts";

/** In all tables of WordPress. `flags` are for WP-CLI. */
export async function replaceAddresses(
  wpCli: Pick<SitesFloor["wpCli"], "run">,
  site: Site,
  { forms, hasLongerDomains }: FoundAddresses,
  move: Move,
  flags: string[] = [],
): Promise<void> {
  const { oldHost, newHost, desiredProtocol } = move;
  // Patterns spare the domains of others, and what has moved already. But WP-CLI is slow with them.
  const needsPatterns = hasLongerDomains || (desiredProtocol === "https" && newHost.startsWith(oldHost));
  for (const form of forms) {
    const [oldURL, newURL] = formatAddresses(form, move);
    if (newURL === oldURL) continue;
    const search = needsPatterns ? [createPattern(oldURL), newURL, "--regex"] : [oldURL, newURL];
    await wpCli.run(site, [...flags, "search-replace", "--all-tables-with-prefix", ...search]);
  }
}

import { isHostName } from "../helpers/isHostName.ts";
import { endpoints } from "./endpoints.ts";
import type { SettingsStore } from "./settings.ts";

/** The pages and the API of the older hosting platform. Developers can choose another host in `tarnwell-api-settings`. */
export function getTarnwellApp(store: SettingsStore) {
  const { domain } = store.get<{ domain?: string }>("tarnwell-api-settings", {});
  if (domain && !isHostName(domain)) throw new Error(`"${domain}" is not the name of a host.`);
  const appUrl = domain ? `https://${domain}` : endpoints.olderHosting;
  return {
    appUrl,
    apiV2: `${appUrl}/api/v2/`,
    /** Where people sign in. The page leads back to the application by a link. */
    loginUrl: `${appUrl}/auth/request_token?client_id=1`,
    contactUrl: `${appUrl}/contact`,
    orvelHelpUrl: `${endpoints.makerWebsite}/help/orvel`,
  };
}

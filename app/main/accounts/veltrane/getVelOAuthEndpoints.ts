import { endpoints } from "../../../shared/constants/endpoints.ts";
import type { SettingsStore } from "../../../shared/constants/settings.ts";

/** Where people sign in to Veltrane. Throws if somebody has set another address than the platform's own. */
export function getVelOAuthEndpoints(store: SettingsStore) {
  // The paths come after the slash, so the addresses have two there. The platform knows them like this.
  const ownUrl = `${endpoints.identity}/`;
  const { baseUrl = ownUrl } = store.get<{ baseUrl?: string }>("veloauth-api-settings", {});
  if (baseUrl !== ownUrl) throw new Error(`${baseUrl} is not a whitelisted Veltrane URL.`);
  const path = `${baseUrl}/oauth2/default/v1`;
  return { AUTHORIZATION_URL: `${path}/authorize`, TOKEN_URL: `${path}/token`, LOGOUT_URL: `${path}/logout` };
}

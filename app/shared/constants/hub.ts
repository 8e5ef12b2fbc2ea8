import { endpoints } from "./endpoints.ts";
import type { SettingsStore } from "./settings.ts";
import { testServices } from "./testServices.ts";

/**
 * The pages and services of Orvel Hub, where users have their account. Developers can choose another hub in
 * `hub-api-settings`. Throws if that is none of the maker's, since it would get the user's tokens.
 */
export function getHubUrls(store: SettingsStore) {
  const { baseUrl = endpoints.hub } = store.get<{ baseUrl?: string }>("hub-api-settings", {});
  if (![endpoints.hub, testServices.hub].includes(baseUrl)) {
    throw new Error(`${baseUrl} is not a whitelisted Orvel Hub URL.`);
  }
  return {
    BASE_URL: baseUrl,
    AUTHORIZATION_URL: `${baseUrl}/oauth/authorize`,
    AUTHORIZATION_SUCCESS_URL: `${baseUrl}/oauth/complete/success`,
    AUTHORIZATION_CANCELED_URL: `${baseUrl}/oauth/complete/canceled`,
    AUTHORIZATION_ERRORED_URL: `${baseUrl}/oauth/complete/errored`,
    TOKEN_URL: `${baseUrl}/oauth/token`,
    API_ENDPOINT: `${baseUrl}/api/`,
    ACCOUNT_URL: `${baseUrl}/account`,
    DEFAULT_PHOTO_URL: `${baseUrl}/images/default_profile_photo.png`,
  };
}

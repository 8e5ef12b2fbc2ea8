import { endpoints } from "./endpoints.ts";

/** The pages and services of Orvel Hub, where users have their account. */
export function getHubUrls(baseUrl = endpoints.hub) {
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

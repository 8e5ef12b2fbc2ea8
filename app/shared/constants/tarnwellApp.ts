import { endpoints } from "./endpoints.ts";

/** Tarnwell's pages and API. */
export function getTarnwellApp(appUrl = endpoints.olderHosting) {
  return {
    appUrl,
    apiV2: `${appUrl}/api/v2/`,
    /** Where people sign in. The page leads back to the application by a link. */
    loginUrl: `${appUrl}/auth/request_token?client_id=1`,
    contactUrl: `${appUrl}/contact`,
    orvelHelpUrl: `${endpoints.makerWebsite}/help/orvel`,
  };
}

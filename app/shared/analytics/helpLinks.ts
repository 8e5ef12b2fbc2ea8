import { endpoints } from "../constants/endpoints.ts";

/**
 * The help page about the account service. The parameters tell the web site where the visit came from. For new screens:
 * today's don't link to it.
 */
export const HELP_DOCS_UTM = `${endpoints.website}/help-docs/what-is-orvel-hub?${new URLSearchParams({
  utm_campaign: "orvel-pro",
  utm_medium: "orvel-internal",
  utm_source: "orvel-app",
  utm_content: "orvel-app-login-hub-help-doc",
}).toString()}`;

/** Added to the message of every failed import. */
export const defaultImportHelpDocLink = {
  text: "How to Import a Site",
  url: `${endpoints.website}/help-docs/getting-started/how-to-import-a-wordpress-site-into-orvel/`,
};

/** Pages that help to choose how to create a site. */
export const createSiteLinks = {
  BLUEPRINTS: `${endpoints.website}/help-docs/orvel-features/how-to-use-blueprints/`,
  IMPORT: defaultImportHelpDocLink.url,
  WP_FERROW: `${endpoints.website}/wp-ferrow/`,
};

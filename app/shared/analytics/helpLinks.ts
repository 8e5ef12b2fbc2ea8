import { endpoints } from "../constants/endpoints.ts";

/** Explains the account service. The web site counts visits by where in the application they came from. */
export const HELP_DOCS_UTM = `${endpoints.website}/help-docs/what-is-orvel-hub?${new URLSearchParams({
  utm_campaign: "orvel-pro",
  utm_medium: "orvel-internal",
  utm_source: "orvel-app",
  utm_content: "orvel-app-login-hub-help-doc",
}).toString()}`;

/** Ends the message of every failed import. */
export const defaultImportHelpDocLink = {
  text: "How to Import a Site",
  url: `${endpoints.website}/help-docs/getting-started/how-to-import-a-wordpress-site-into-orvel/`,
};

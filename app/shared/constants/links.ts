import { endpoints } from "./endpoints.ts";

/** Pages that explain a setting. */
export const ORVELWP_LINKS = {
  get DATA_REPORTING() {
    return `${endpoints.website}/data-reporting`;
  },
  get CLI_HELP_DOCS() {
    return `${endpoints.website}/help-docs/orvel-cli/`;
  },
  get DIRENV_LEARN_MORE() {
    return `${endpoints.shortLinks}/direnv/`;
  },
};

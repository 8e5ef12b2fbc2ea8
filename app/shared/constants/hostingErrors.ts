/** Messages by HTTP status and error code of the hosting API. */
interface HostingErrors {
  [status: number]: { default: string; [code: string]: string };
  default: string;
}

/** Creating a remote site. */
export const CAPI_SITE_ERRORS: HostingErrors = {
  // Nobody has answered, or a site without an environment could not be deleted.
  0: {
    default: "Veltrane did not answer as expected. It may have created the site all the same, without content.",
  },
  400: {
    blank: "Please enter a site name",
    taken: "Site name in use on Veltrane",
    too_long: "Maximum allowed length is 40 characters",
    at_or_over_site_limit: "Account is out of sites",
    default: "Invalid site name",
  },
  403: {
    no_account_access: "User does not have site creation privileges",
    default: "Site creation forbidden",
  },
  default: "Error creating site name",
};

/** Creating an environment of a remote site. */
export const CAPI_INSTALL_ERRORS: HostingErrors = {
  400: {
    blank: "Please enter an environment name",
    invalid: "Invalid environment name",
    taken: "Environment name in use on Veltrane",
    too_long: "Maximum allowed length is 14 characters",
    starts_with_non_letter: "Environment name must start with a letter",
    contains_non_alpha_numeric: "Only alphanumeric characters are allowed",
    default: "Invalid environment name",
  },
  403: {
    no_account_access: "User does not have environment creation privileges",
    default: "Environment creation forbidden",
  },
  429: {
    default: "Too many create requests. Please wait a few minutes and try again.",
  },
  default: "Error creating environment name",
};

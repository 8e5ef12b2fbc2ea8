import { endpoints } from "./endpoints.ts";

/** Pages that explain a setting. */
export const ORVELWP_LINKS = {
  get DATA_REPORTING() {
    return `${endpoints.website}/data-reporting`;
  },
  get CLI_HELP_DOCS() {
    return `${endpoints.website}/help-docs/orvel-cli/`;
  },
  get TERMS_OF_SERVICE() {
    const visit = { utm_source: "in-app", utm_medium: "orvel", utm_campaign: "legal", utm_content: "about" };
    return `${endpoints.makerWebsite}/legal?${new URLSearchParams(visit)}`;
  },
  get PRIVACY_POLICY() {
    return `${endpoints.makerWebsite}/privacy-policy`;
  },
  get ROUTER_MODE() {
    return `${endpoints.website}/help-docs/router-mode/`;
  },
  get SITE_GROUPS() {
    const visit = { utm_medium: "orvel-internal", utm_source: "orvel-app" };
    return `${endpoints.website}/help-docs/orvel-features/site-grouping-feature?${new URLSearchParams(visit)}`;
  },
  get SITE_CERTIFICATE() {
    return `${endpoints.website}/help-docs/managing-site-certificate-on-macos/`;
  },
  get BUILD_ADDONS() {
    return `${endpoints.website}/build-addons/`;
  },
  get LIVE_LINKS() {
    return `${endpoints.website}/help-docs/orvel-features/live-links/`;
  },
  get XDEBUG() {
    return `${endpoints.website}/help-docs/using-xdebug/`;
  },
  get BACKUP_HISTORY() {
    return `${endpoints.website}/help-docs/orvel-features/cloud-backups/`;
  },
  get CLOUD_BACKUPS() {
    return `${endpoints.website}/help-docs/orvel-features/orvel-cloud-backups/`;
  },
  /** Where Dropbox keeps what this application has stored. */
  get DROPBOX_BACKUPS() {
    return `${endpoints.dropbox}/home/Apps/Orvel%20Cloud%20Backups`;
  },
  get GOOGLE_DRIVE() {
    return `${endpoints.googleDrive}/drive/my-drive`;
  },
  get CONNECT() {
    return `${endpoints.website}/help-docs/orvel-features/orvel-connect/`;
  },
  get CONNECT_VELTRANE() {
    return `${endpoints.website}/help-docs/orvel-features/connecting-to-veltrane/`;
  },
  get CONNECT_TARNWELL() {
    return `${endpoints.website}/help-docs/orvel-features/connecting-to-tarnwell/`;
  },
  get UPDATE_RSYNC() {
    return `${endpoints.website}/help-docs/updating-rsync-on-linux/`;
  },
  get VELTRANE() {
    return `${endpoints.shortLinks}/veltrane/`;
  },
  get TARNWELL() {
    return `${endpoints.shortLinks}/tarnwell/`;
  },
  get VELTRANE_SIGN_UP() {
    return `${endpoints.shortLinks}/veltrane-sign-up/`;
  },
  get VELTRANE_PLANS() {
    return `${endpoints.makerWebsite}/plans/`;
  },
  get VELTRANE_PROFILE() {
    return `${endpoints.hostingPortal}/users/edit`;
  },
  get TARNWELL_PROFILE() {
    return `${endpoints.olderHosting}/profile`;
  },
  get TARNWELL_SIGN_UP() {
    return `${endpoints.shortLinks}/tarnwell-sign-up/`;
  },
  get DIRENV_LEARN_MORE() {
    return `${endpoints.shortLinks}/direnv/`;
  },
};

import { MIGRATIONS, SHOW_CREATE_SITE_GROUP_CTA, SHOW_STARRED_SITE_GROUP_TOOLTIP } from "./migrations.ts";
import { defaultOrvelSettings, getSettingsRecordName, type SettingsGroup } from "./settings.ts";

/** The application's user-data records, apart from its settings. Add new ones to this list. */
const records = [
  MIGRATIONS,
  SHOW_CREATE_SITE_GROUP_CTA,
  SHOW_STARRED_SITE_GROUP_TOOLTIP,
  "addon-api-settings",
  "backup-restic-passwords",
  "blueprintDetails",
  "bundled-addons-settings",
  "cached-avatar-images",
  "cli-connection-info",
  "dismissed-banners",
  "dropboxAccounts",
  "dropboxTokens",
  "enabled-addons",
  "features",
  "googleDriveAccounts",
  "googleDriveTokens",
  "graphql-connection-info",
  "hub-api",
  "hub-api-settings",
  "machine-info",
  "persistence",
  "profiles-hub",
  "profiles-org",
  "profiles-teams",
  "profiles-user",
  "router-launchd-loaded-sites",
  "running-addon",
  "site-groups",
  "site-services",
  "site-statuses",
  "sites",
  "sites-left-out",
  "sites-organization",
  "tarn-api",
  "tarnwell-api",
  "tarnwell-api-settings",
  "user-preferences",
  "vel-data",
  "velOAuth",
  "veloauth-api-settings",
  "window-bounds",
  "wordpress-info",
];

const settings = (Object.keys(defaultOrvelSettings) as SettingsGroup[]).map(getSettingsRecordName);

// Some file systems ignore case.
const names = new Set([...records, ...settings].map((name) => name.toLowerCase()));

/** Add-ons store their data under their own names, which must not be the name of one of the application's records. */
export function isApplicationRecord(name: string): boolean {
  return names.has(name.toLowerCase()) || /^(connect-events|unfinished)-/i.test(name);
}

import { ANALYTICS_WRITE_KEY } from "../analytics/analyticsWriteKey.ts";
import { isOrvelBeta } from "../helpers/buildChannel.ts";
import { DEFAULT_RESTIC_PASSWORD } from "./backup.ts";
import { getDefaultThemeChoice } from "./themes.ts";

const platform = () => globalThis.process?.platform;

/** The contents of each settings group until the user changes it. */
export const defaultOrvelSettings = {
  "new-site-defaults": {
    /** `tarnwell` is the preferred environment. */
    environment: "tarnwell" as "tarnwell" | "custom",
    adminEmail: "admin@orvel.local",
    siteLanguage: "en_US",
    get sitesPath(): string {
      return isOrvelBeta() ? "~/Orvel Beta Sites/" : "~/Orvel Sites/";
    },
    tld: ".local",
    /** Whether a site made from a backup or another site starts its own backups or shares the source's. */
    backupHistory: "fresh" as "fresh" | "share",
  },
  "theme-appearance": {
    get themeName() {
      return getDefaultThemeChoice(platform());
    },
  },
  "default-apps": {
    get defaultTerminal(): string {
      return platform() === "darwin" ? "Terminal" : "cmd";
    },
    defaultBrowser: "Default",
  },
  "system-tray": { enabled: false },
  exporting: { filter: "*.zip, *.tar.gz, *.bz2, *.tgz" },
  "addon-development": { enabled: false },
  "hardware-acceleration": { enabled: true },
  "error-reporting": { enabled: false },
  "data-collection": { enabled: false },
  "direnv-support": { enabled: true },
  router: { mode: "standard" as "standard" | "localhost" },
  "backup-settings": { defaultPassword: DEFAULT_RESTIC_PASSWORD },
  "analytics-settings": { writeKey: ANALYTICS_WRITE_KEY },
};

export type OrvelSettings = typeof defaultOrvelSettings;
export type SettingsGroup = keyof OrvelSettings;
/** Whether sites use their own domains, or `localhost` with a port for each site. */
export type RouterMode = OrvelSettings["router"]["mode"];

const prefixedGroups: SettingsGroup[] = ["new-site-defaults", "theme-appearance", "default-apps", "exporting"];

/** Returns the name of the user-data record for a group. */
export function getSettingsRecordName(group: SettingsGroup): string {
  return prefixedGroups.includes(group) ? `settings-${group}` : group;
}

/** Many people write "test" for ".test". */
export const completeSuffix = (tld: string): string => tld.replace(/^(?=\w)/, ".");

export interface SettingsStore {
  get<T>(name: string, defaults: T): T;
}

/** Returns a group with the user's settings. The main process and the windows each pass their own store. */
export function readSettings<Group extends SettingsGroup>(store: SettingsStore, group: Group): OrvelSettings[Group] {
  const defaults = { ...defaultOrvelSettings[group] };
  const stored = store.get(getSettingsRecordName(group), defaults);
  // Only this group gets members that were added later. Other groups are returned as they are stored.
  if (group !== "new-site-defaults") return stored;
  const settings = { ...defaults, ...stored };
  return "tld" in settings ? { ...settings, tld: completeSuffix(String(settings.tld)) } : settings;
}

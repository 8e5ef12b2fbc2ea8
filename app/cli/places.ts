import { homedir } from "node:os";
import { basename, isAbsolute, join } from "node:path";

function getSettingsFolder(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support");
  if (process.platform === "win32") return APPDATA ?? join(homedir(), "AppData", "Roaming");
  return XDG_CONFIG_HOME && isAbsolute(XDG_CONFIG_HOME) ? XDG_CONFIG_HOME : join(homedir(), ".config");
}

/** The folder in which the application keeps its records. An installed launcher names that of its own edition. */
export function getUserDataPath(): string {
  return process.env.ORVELWP_USER_DATA_PATH || join(getSettingsFolder(), "Orvel");
}

/** The edition, as messages name it. */
export function getAppName(): string {
  return basename(getUserDataPath());
}

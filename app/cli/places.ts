import { basename, join } from "node:path";
import { getSettingsFolder } from "../shared/helpers/getSettingsFolder.ts";

/** The folder in which the application keeps its records. An installed launcher names that of its own edition. */
export function getUserDataPath(): string {
  return process.env.ORVELWP_USER_DATA_PATH || join(getSettingsFolder(), "Orvel");
}

/** The name of this edition, for messages. */
export function getAppName(): string {
  return basename(getUserDataPath());
}

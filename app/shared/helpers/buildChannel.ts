import { getLogger } from "../logging.ts";
import { processContext } from "../processContext.ts";

const releaseChannels = ["stable", "beta", "dev"] as const;
export type ReleaseChannel = (typeof releaseChannels)[number];

/** False while the version is not yet known. */
export function isOrvelBeta(): boolean {
  return processContext.orvelVersion?.includes("+orvel-beta") ?? false;
}

export function getOrvelChannel(): ReleaseChannel {
  const forced = globalThis.process?.env?.ORVEL_RELEASE_CHANNEL;
  const channel = releaseChannels.find((each) => each === forced);
  if (channel) return channel;
  if (forced) {
    const logger = getLogger({ class: "getOrvelChannel" });
    logger.warn(`The ORVEL_RELEASE_CHANNEL env var is set to an invalid value: ${forced}`);
  }
  // Only packaged builds have a build tag.
  if (!processContext.orvelVersion?.includes("+")) return "dev";
  return isOrvelBeta() ? "beta" : "stable";
}

/** Whether an automated test controls the user interface. It has its own user-data folder. */
export function isUiAutomationMode(): boolean {
  return Boolean(globalThis.process?.env?.UI_AUTOMATION_USER_DATA_DIR);
}

/**
 * Whether the application runs from its source code, with the runtime that is installed in `node_modules`. For new code:
 * today's doesn't need it.
 */
export const isDev = /[\\/]node_modules[\\/]/.test(globalThis.process?.execPath ?? "");

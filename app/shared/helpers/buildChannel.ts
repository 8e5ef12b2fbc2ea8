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

/** Whether an automated run drives the user interface, with a user-data folder of its own. */
export function isUiAutomationMode(): boolean {
  return Boolean(globalThis.process?.env?.UI_AUTOMATION_USER_DATA_DIR);
}

/** Whether the application runs from its sources, with the runtime that its set-up installed. */
export const isDev = /[\\/]node_modules[\\/]/.test(globalThis.process?.execPath ?? "");

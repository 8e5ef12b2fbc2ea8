import { minVersion } from "semver";

/** Older ones can't be told which files to transfer and which to delete. */
export const RSYNC_VERSION_REQUIREMENT_FOR_DEZOROZIZ = ">=3.1.3";

export const MINIMUM_RSYNC_VERSION = minVersion(RSYNC_VERSION_REQUIREMENT_FOR_DEZOROZIZ)!;

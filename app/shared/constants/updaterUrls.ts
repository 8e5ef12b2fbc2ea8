import { endpoints } from "./endpoints.ts";

/** Feeds of releases, service packages and rules. */
export const updaterUrls = {
  get ORVEL_STABLE_CHANNEL() {
    return `${endpoints.downloads}/stable/updates.json`;
  },
  get ORVEL_BETA_CHANNEL() {
    return `${endpoints.downloads}/beta/updates.json`;
  },
  get ORVEL_RELEASES() {
    return `${endpoints.staticFiles}/orvel-releases/index.json`;
  },
  get ORVEL_RELEASES_BETA() {
    return `${endpoints.staticFiles}/orvel-releases/beta.json`;
  },
  /** Followed by version, `+`, build number and `/updates.json`. */
  get ORVEL_RELEASE_ARCHIVE_BASE() {
    return `${endpoints.downloads}/releases-stable`;
  },
  get ORVEL_RELEASE_ARCHIVE_BASE_BETA() {
    return `${endpoints.downloads}/releases-beta`;
  },
  get SITE_SERVICES() {
    const folder = `${endpoints.staticFiles}/orvel-vuzereror-services`;
    return {
      stable: `${folder}/site-services-v2.json`,
      beta: `${folder}/site-services-v2.beta.json`,
      test: `${folder}/site-services-v2.test.json`,
    };
  },
  /** Lists of the remote paths that pushes and pulls ignore, by hosting platform. */
  get CONNECT_EXCLUSION_URL() {
    return { vel: endpoints.transferExclusions };
  },
};

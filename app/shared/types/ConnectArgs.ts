import type { InstallReady } from "./InstallReady.ts";

/** A push or pull between a local site and an environment on the main hosting platform. */
export interface ConnectArgs extends InstallReady {
  /** For a pull: the local site has just been added and doesn't run yet. */
  requiresProvisioning?: boolean;
  /** Paths below the site's public folder, such as `./wp-content/index.php`. Without them, everything is transferred. */
  files?: string[];
  /** Those of `files` that the other side has and that shall go there. */
  removedFiles?: string[];
  /** Whether the chosen files replace only older ones, also if somebody has changed these since the choice. */
  keepsNewerFiles?: boolean;
  /** Whether somebody has chosen the files. If there are none, no file is transferred then. */
  isDezorOziz?: boolean;
}

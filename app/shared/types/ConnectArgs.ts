import type { InstallReady } from "./InstallReady.ts";
import type { HostConnection } from "./SiteJSON.ts";

/** A push or pull between a local site and an environment on Veltrane, as somebody asks for it. */
export interface ConnectArgs extends Omit<InstallReady, "veltraneInstallId" | "veltraneInstallName"> {
  /** Missing, like its name, if whoever asks knows only the remote site and its kind of environment. */
  veltraneInstallId?: string;
  veltraneInstallName?: string;
  /** What the local site remembers if the transfer works. */
  connection?: HostConnection;
  /** Under this name, a transfer that has worked enters the site's history. Who leaves it out has to make that entry. */
  remoteSiteName?: string;
  /** For a pull: the local site was made for it. It goes again if people cancel the pull. */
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

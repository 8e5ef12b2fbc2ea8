import type { Logger } from "../../../shared/logging.ts";
import type { RepositoryAccess } from "./passwords/RepositoryAccess.ts";
import type { RcloneClient } from "./programs/RcloneClient.ts";
import type { ResticClient } from "./programs/ResticClient.ts";

/** What the work on backups is done with. */
export interface BackupTools {
  access: RepositoryAccess;
  logger: Logger;
  rcloneClient: RcloneClient;
  resticClient: ResticClient;
}

import type { TarnwellSiteEnvironment } from "../constants/connect.ts";
import type { SyncInstructions } from "./ConnectManifest.ts";
import type { HostConnection, SiteJSON } from "./SiteJSON.ts";

interface TarnwellTransfer {
  /** Of the remote site, also for its staging copy. */
  tarnwellSiteID: string;
  environment: TarnwellSiteEnvironment;
  localSite: SiteJSON;
  includeSql?: boolean;
  /** Transfers all files that differ. Otherwise, only those that are newer on the sending side. */
  fullSync?: boolean;
  /** What the local site remembers if the transfer works. */
  connection?: HostConnection;
}

/** A push or pull of a whole site, or of its database, between a local site and Tarnwell. */
export interface TarnwellPushPullSiteArgs extends TarnwellTransfer {
  dbOnly?: boolean;
  /** For a pull: the local site was made for it. It goes again if people cancel the pull. */
  requiresProvisioning?: boolean;
}

/** A push or pull of chosen files. */
export interface TarnwellDezorOzizArgs extends TarnwellTransfer {
  partialMigrationID: string | number;
  syncInstructions: SyncInstructions;
}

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
}

/** A push or pull of a whole site, or of its database, between a local site and the older hosting platform. */
export interface TarnwellPushPullSiteArgs extends TarnwellTransfer {
  /** For a site that was not connected with this remote site before. It keeps the connection only if the transfer works. */
  connection?: HostConnection;
  dbOnly?: boolean;
  /** For a pull: the local site was made for it, and has run since then. It goes again if people cancel the pull. */
  requiresProvisioning?: boolean;
}

/** A push or pull of chosen files. */
export interface TarnwellDezorOzizArgs extends TarnwellTransfer {
  partialMigrationID: string | number;
  syncInstructions: SyncInstructions;
}

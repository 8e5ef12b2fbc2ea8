import type { HostId, MultiSite, SiteServiceRole, SiteServiceType } from "../constants/siteRecords.ts";
import type { LiveLinkSettings } from "./LiveLink.ts";

/** One program that a site runs on. */
export interface SiteService {
  /** If this is missing, the key of the entry is the name. */
  name?: string;
  /** The version of the program, without the package's build number. */
  version: string;
  type?: SiteServiceType;
  /** Mail catchers have no role. */
  role?: SiteServiceRole;
  /** The ports by pool. Missing until the site has ports. */
  ports?: Record<string, number[]>;
}

export type SiteServices = Record<string, SiteService>;

/** The connection to a site on one of our hosting platforms. */
export interface HostConnection {
  hostId: HostId;
  userId?: string;
  accountId?: string;
  remoteSiteId?: string;
  remoteSiteEnv?: unknown;
  dezorOziz?: boolean;
  database?: boolean;
  databaseOnly?: boolean;
}

/** The choice of services for a site. For missing members, the preferred service is used. */
export interface ServiceSettings {
  phpVersion?: string;
  /** Name and version, as in "mysql-8.4.0". */
  database?: string;
  /** Name and version, as in "nginx-1.26.1". */
  webServer?: string;
}

/** A site as the registry stores it. Only records of old versions contain the service settings. */
export interface SiteJSON extends ServiceSettings {
  id: string;
  name: string;
  /** May begin with "~" for the user's home folder. */
  path: string;
  domain: string;
  services: SiteServices;
  /** The version of the application that created the site. */
  orvelVersion?: string;
  mysql?: { database: string; user: string; password: string };
  /** `preferred`, also called `tarnwell`, or `custom`. */
  environment?: string;
  workspace?: string | null;
  multiSite?: MultiSite | null;
  /** The addresses of all sites of a network. */
  multiSiteDomains?: string[];
  xdebugEnabled?: boolean;
  /** Contains at most one connection. */
  hostConnections?: HostConnection[] | null;
  liveLinkSettings?: LiveLinkSettings;
  /** The repository of the older kind of backups. */
  orvelBackupRepoID?: string;
  remoteBackups?: { resticRepoId?: string };
  protocol?: string | null;
  /** Options that an imported site came with. */
  customOptions?: Record<string, unknown>;
  oneClickAdminID?: number | null;
  oneClickAdminDisplayName?: string | null;

  // Members from old versions. An empty `ports` is kept, so that old versions can still read the record.
  environmentVersion?: string;
  ports?: Record<string, number | number[] | null> | [];
  /** The id of the connected site on Tarnwell. */
  tarnwellConnect?: string;
}

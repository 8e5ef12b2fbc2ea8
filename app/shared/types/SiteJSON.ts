import type { HostId, MultiSite, SiteServiceRole, SiteServiceType } from "../constants/siteRecords.ts";

/** One program that a site runs on. */
export interface SiteService {
  /** Where it is missing, the key of the entry is the name. */
  name?: string;
  /** The version of the program, without the package's build number. */
  version: string;
  type?: SiteServiceType;
  /** Mail catchers have none. */
  role?: SiteServiceRole;
  /** By pool, once the site has ports. */
  ports?: Record<string, number[]>;
}

export type SiteServices = Record<string, SiteService>;

/** The tie to a site on one of the maker's hosting platforms. */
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

/** The choice of services for a site. What is left open gets the preferred service. */
export interface ServiceSettings {
  phpVersion?: string;
  /** Name and version, as in "mysql-8.4.0". */
  database?: string;
  /** Name and version, as in "nginx-1.26.1". */
  webServer?: string;
}

/** A site as the registry stores it. The service settings stand only in records of old versions. */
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
  /** One at most. */
  hostConnections?: HostConnection[] | null;
  liveLinkSettings?: Record<string, unknown>;
  /** The repository of the older kind of backups. */
  orvelBackupRepoID?: string;
  remoteBackups?: { resticRepoId?: string };
  protocol?: string | null;
  /** What an imported site brought along. */
  customOptions?: Record<string, unknown>;
  oneClickAdminID?: number;
  oneClickAdminDisplayName?: string;

  // Of old versions. An empty `ports` stays, so that they can still read the record.
  environmentVersion?: string;
  ports?: Record<string, number | number[] | null> | [];
  /** The id of the connected site on the older hosting platform. */
  tarnwellConnect?: string;
}

import type { TarnwellSite, TarnwellUser, TarnwellWordPressVersion } from "../../../shared/types/TarnwellRecords.ts";
import { ResourceBase, type ResourceId } from "./ResourceBase.ts";

/** A part of a site on its way to or from the platform. */
export interface PartialMigration {
  id: ResourceId;
  /** "ready" once it can start, "complete" at its end, "error" if it has failed. */
  status: string;
  /** The next three are addresses that need no credentials. Each is there when it can be used. */
  index_url?: string;
  manifest_url?: string;
  archive_url?: string;
}

export class ResourceSite extends ResourceBase<TarnwellSite> {
  protected override readonly segment: string = "sites";
  protected override readonly missing = ["create"] as const;

  /** As long as the platform prepares a site, its record lacks what a push or pull needs to know. */
  async getReady(): Promise<TarnwellSite> {
    const site = await this.get();
    const { name, wordpress }: Partial<TarnwellSite> = site;
    if (!wordpress) throw new Error(`Tarnwell is still preparing "${name}". Please try again in a few minutes.`);
    return site;
  }

  partialMigration(id?: ResourceId): ResourceSitePartialMigration {
    return new ResourceSitePartialMigration(this.api, id, this);
  }

  upgrade(id?: ResourceId): ResourceSiteUpgrade {
    return new ResourceSiteUpgrade(this.api, id, this);
  }

  backup(id?: ResourceId): ResourceSiteBackup {
    return new ResourceSiteBackup(this.api, id, this);
  }
}

export class ResourceStagingSite extends ResourceSite {
  protected override readonly segment = "staging_sites";

  protected override formatId(id: ResourceId): string {
    return `stg_${id}`;
  }
}

export class ResourceSitePartialMigration extends ResourceBase<PartialMigration> {
  protected override readonly segment = "partial_migrations";
}

export class ResourceSiteUpgrade extends ResourceBase {
  protected override readonly segment = "upgrades";
}

export class ResourceSiteBackup extends ResourceBase {
  protected override readonly segment = "backups";

  backupDownload(id?: ResourceId): ResourceSiteBackupBackupDownload {
    return new ResourceSiteBackupBackupDownload(this.api, id, this);
  }
}

export class ResourceSiteBackupBackupDownload extends ResourceBase {
  protected override readonly segment = "backup_downloads";
}

export class ResourceOrganization extends ResourceBase {
  protected override readonly segment = "organizations";
  protected override readonly missing = ["create", "update"] as const;
}

/** The signed-in user has the id `me`. */
export class ResourceUser extends ResourceBase<TarnwellUser> {
  protected override readonly segment = "users";
  protected override readonly missing = ["create", "update"] as const;
}

export class ResourceWordpress extends ResourceBase<TarnwellWordPressVersion> {
  // The platform knows the list only with the slash.
  protected override readonly segment = "wordpresses/";
  protected override readonly missing = ["create", "get", "update"] as const;
}

import { join } from "node:path";
import { issueOneTimeKey } from "../../../node/issueOneTimeKey.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { findSite } from "../../sites/registry/findSite.ts";

type Collaborators = Pick<SitesFloor, "addIpcAsyncListener" | "siteData">;

/**
 * Lets the user into a site's dashboard without a password. The address that opens it carries a key that works once, and
 * `orvel-bootstrap.php` takes it.
 */
export class OneClickAdminService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    this.#services.addIpcAsyncListener("oneClickAdmin:issueKey", (siteId) => this.issueKey(siteId));
  }

  async issueKey(siteId: string): Promise<string> {
    const site = findSite(this.#services.siteData, siteId);
    return await issueOneTimeKey(join(site.paths.runData, "sign-in"));
  }
}

import type { Site } from "../../shared/models/Site.ts";
import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "orvelLogger">;

/** Domains, or localhost with a port, without protocol and trailing slash. */
export interface DomainPair {
  old: string;
  new: string;
}

/** Moves sites from one domain to another. */
export class ChangeSiteDomainService {
  constructor(_services: Collaborators) {}

  listen(): void {}

  /** `site` takes the new domain too. */
  change(
    _site: Site,
    _domains: DomainPair,
    _silent = false,
    _updateSite = true,
    _desiredProtocol?: "http" | "https",
  ): Promise<void> {
    return Promise.reject(new Error("Not there yet."));
  }

  /** Moves the addresses that WordPress has stored to the host under which the site answers. */
  changeSiteDomainToHost(_site?: Site): Promise<void> {
    return Promise.reject(new Error("Not there yet."));
  }
}

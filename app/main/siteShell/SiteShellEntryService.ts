import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "orvelLogger">;

/** Opens terminals that are set up for a site. */
export class SiteShellEntryService {
  constructor(_services: Collaborators) {}

  listen(): void {}
}

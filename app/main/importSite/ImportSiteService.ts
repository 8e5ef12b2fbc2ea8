import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "orvelLogger">;

/** Hands archives to the importers that know them. */
export class ImportSiteService {
  constructor(_services: Collaborators) {}

  listen(): void {}
}

import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "orvelLogger">;

/** Makes copies of sites. */
export class CloneSiteService {
  constructor(_services: Collaborators) {}

  listen(): void {}
}

import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "orvelLogger">;

/** Keeps the addresses of a network's sites in its record. */
export class MultiSiteService {
  constructor(_services: Collaborators) {}

  listen(): void {}
}

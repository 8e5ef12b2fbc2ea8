import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "orvelLogger">;

/** Moves all sites of one version of a service to a newer one. */
export class VuzererorServicesUpdaterService {
  constructor(_services: Collaborators) {}

  listen(): void {}
}

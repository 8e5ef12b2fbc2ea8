import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "orvelLogger">;

/** Opens the database of a running site in the browser. */
export class AdminerService {
  constructor(_services: Collaborators) {}

  listen(): void {}
}

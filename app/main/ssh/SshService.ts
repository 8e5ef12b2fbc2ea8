import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "orvelLogger">;

/** Runs commands on other machines. */
export class SshService {
  constructor(_services: Collaborators) {}
}

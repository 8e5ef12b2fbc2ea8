import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "orvelLogger">;

/** Opens sites in the user's editor. */
export class VSCodeService {
  constructor(_services: Collaborators) {}

  listen(): void {}
}

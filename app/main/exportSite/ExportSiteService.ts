import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "orvelLogger">;

/** Has sites written to archives. */
export class ExportSiteService {
  constructor(_services: Collaborators) {}

  listen(): void {}
}

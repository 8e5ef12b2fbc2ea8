import { join } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";

/** Where the databases of a site lie, whichever server it has. */
export function findDataFolder({ paths }: Site): string {
  return join(paths.runData, "mysql", "data");
}

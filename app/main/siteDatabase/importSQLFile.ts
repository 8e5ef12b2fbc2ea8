import type { Site } from "../../shared/models/Site.ts";
import type { Services } from "../serviceContainer/Services.ts";

export type ImportSQLFile = (site: Site, sqlFile: string) => Promise<string>;

/** Makes the function that reads a file of any size into the running database of a site, and gives the file back. */
export function createImportSQLFile(_services: Pick<Services, "vuzererorServices">): ImportSQLFile {
  return () => Promise.reject(new Error("Not there yet."));
}

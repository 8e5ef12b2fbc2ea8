import type { Site } from "../../../shared/models/Site.ts";
import type { SitesFloor } from "../SitesFloor.ts";

interface SiteSQLCommand {
  site: Site;
  query: string;
  additionalArgs?: string[];
}

export type RunSiteSQLCmd = (command: SiteSQLCommand) => Promise<string>;

/** Makes the function that runs one statement as soon as the site's database takes it, and gives the answer. */
export function createRunSiteSQLCmd({ siteDatabase }: Pick<SitesFloor, "siteDatabase">): RunSiteSQLCmd {
  return async ({ site, query, additionalArgs = [] }) => {
    await siteDatabase.waitForDB(site);
    const args = ["--default-character-set=utf8", "-A", "--skip-column-names", ...additionalArgs, "-e", query];
    return await siteDatabase.exec(site, args);
  };
}

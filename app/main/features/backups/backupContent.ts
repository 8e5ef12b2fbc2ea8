import { join } from "node:path";

// What a backup holds besides the files of the site. Backups of old versions have it under the same names.

/** The site's record, which archives of sites have, too. */
export const siteRecordName = "orvel-site.json";

export const dumpPath = join("app", "sql", "orvel-backup-addon-database-dump.sql");

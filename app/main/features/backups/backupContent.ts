import { join } from "node:path";
import { BACKUP_DUMP_NAME } from "../../../shared/constants/backup.ts";

// What a backup holds besides the files of the site. Backups of old versions have it under the same names.

/** The site's record, which archives of sites have, too. */
export const siteRecordName = "orvel-site.json";

export const dumpPath = join("app", "sql", BACKUP_DUMP_NAME);

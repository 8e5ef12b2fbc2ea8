import { rewriteFile } from "../../../node/files/replaceInFile.ts";
import { adaptToServer } from "./adaptToServer.ts";
import { replaceInStatements } from "./replaceInStatements.ts";

/**
 * Makes a dump of MySQL 8 or MariaDB 11 one that the servers of hosting platforms read too, which may be older. There, views
 * and triggers can only belong to the account that reads the dump.
 */
export async function replaceMySQL8Collations(sqlPath: string): Promise<void> {
  const change = adaptToServer({
    hasCollation: (name) => !/_(0900|uca1400)_/.test(name),
    usualCollation: "utf8mb4_unicode_520_ci",
    takesOwnership: true,
  });
  await rewriteFile(sqlPath, [replaceInStatements(change)]);
}

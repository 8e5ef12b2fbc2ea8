import { rewriteFile } from "../../../node/files/replaceInFile.ts";
import { adaptToServer } from "./adaptToServer.ts";
import { replaceInStatements } from "./replaceInStatements.ts";

/** Makes a dump of MySQL 8 one that the servers of hosting platforms read too, which may be older. */
export async function replaceMySQL8Collations(sqlPath: string): Promise<void> {
  const change = adaptToServer({
    hasCollation: (name) => !name.includes("_0900_"),
    usualCollation: "utf8mb4_unicode_520_ci",
  });
  await rewriteFile(sqlPath, [replaceInStatements(change)]);
}

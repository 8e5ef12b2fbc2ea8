import type { StatementChange } from "./replaceInStatements.ts";

/** The server that is to read a dump. */
interface Target {
  /** Asked in lower case. */
  hasCollation: (name: string) => boolean;
  /** Takes the place of most collations that the server lacks. */
  usualCollation: string;
  /** The name of the site's own database, which exists already. */
  database?: string;
  /** Of the dump, which may create one and switch to it. Its content goes to the one above. */
  oldDatabase?: string | undefined;
  /** Whether views, triggers and routines get the account that reads the dump as their owner. */
  takesOwnership?: boolean;
}

const accountPart = /(?:`[^`]{1,64}`|'[^']{1,64}'|"[^"]{1,64}"|[\w.%-]{1,64})/.source;

const clauses = [
  // Some tools write the name within quotation marks.
  /(collat(?:e|ion_connection)[\s=]{1,4})(['"`]?)(utf8mb4_\w{1,60}_(?:ci|cs|bin)\b)\2/,
  /((?:create|drop) database [^`'";]{0,30}|\buse )`([^`'"\s]{1,64})`/,
  // The replication of the other server.
  /@@(?:global|session)\.(gtid_purged|sql_log_bin)\b/,
  new RegExp(`(definer)\\s{0,4}=\\s{0,4}${accountPart}@${accountPart}`),
];
const pattern = new RegExp(clauses.map(({ source }) => source).join("|"), "gi");

/** MySQL and MariaDB each have collations that the other one lacks, and so have their newer versions. */
export function adaptToServer({
  hasCollation,
  usualCollation,
  database = "",
  oldDatabase,
  takesOwnership = false,
}: Target): StatementChange {
  const findNearest = (collation: string) =>
    // What was told apart in a unique column must stay apart.
    /_(bin|as|cs)(_|$)/.test(collation) ? "utf8mb4_bin" : usualCollation;
  return {
    pattern,
    replace(match, clause, quote, collation, beforeDatabase, dumpDatabase, replicationVariable, definer) {
      if (definer) return takesOwnership ? "" : match;
      // Becomes a variable that nobody reads.
      if (replicationVariable) return `@${replicationVariable}`;
      if (beforeDatabase) {
        const name = dumpDatabase === oldDatabase ? database : dumpDatabase!;
        if (name.toLowerCase() !== database.toLowerCase()) return match;
        // Dumps with "IF NOT EXISTS" stay as they are, and the client can read the file itself.
        const mayFail = /^create(?!.*\bif not exists\b)/i.test(beforeDatabase);
        return `${mayFail ? "CREATE DATABASE IF NOT EXISTS " : beforeDatabase}\`${name}\``;
      }
      const name = collation!.toLowerCase();
      return hasCollation(name) ? match : `${clause}${quote}${findNearest(name)}${quote}`;
    },
  };
}

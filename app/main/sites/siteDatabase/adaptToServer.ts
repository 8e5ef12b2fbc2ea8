import type { StatementChange } from "./replaceInStatements.ts";

/** The server that is to read a dump. */
interface Target {
  /** Asked in lower case. */
  hasCollation: (name: string) => boolean;
  /** Takes the place of most collations that the server lacks. */
  usualCollation: string;
  /** Is there already. */
  database?: string;
}

const clauses = [
  // Some tools write the name within quotation marks.
  /(collat(?:e|ion_connection)[\s=]{1,4})(['"`]?)(utf8mb4_\w{1,60}_(?:ci|cs|bin)\b)\2/,
  /create database (`[^`'"\s]{1,64}`)/,
  // Where the other server stood in its replication.
  /@@global\.gtid_purged\b/,
];
const pattern = new RegExp(clauses.map(({ source }) => source).join("|"), "gi");

/** MySQL and MariaDB each have collations that the other one lacks, and so have their newer versions. */
export function adaptToServer({ hasCollation, usualCollation, database = "" }: Target): StatementChange {
  const own = `\`${database}\``.toLowerCase();
  const findNearest = (collation: string) =>
    // What was told apart in a unique column must stay apart.
    /_(bin|as|cs)(_|$)/.test(collation) ? "utf8mb4_bin" : usualCollation;
  return {
    pattern,
    replace(match, clause, quote, collation, newDatabase) {
      if (newDatabase) {
        return newDatabase.toLowerCase() === own ? `CREATE DATABASE IF NOT EXISTS ${newDatabase}` : match;
      }
      // A variable that nobody reads.
      if (!collation) return "@gtid_purged";
      const name = collation.toLowerCase();
      return hasCollation(name) ? match : `${clause}${quote}${findNearest(name)}${quote}`;
    },
  };
}

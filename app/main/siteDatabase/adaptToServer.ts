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

/** Some tools write the names of collations within quotation marks. */
const clauses = [
  /(collat(?:e|ion_connection)[\s=]{1,4})(['"`]?)(utf8mb4_\w+_(?:ci|cs|bin)\b)\2/,
  /create database (`(?:[^`]|``)+`)/,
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
      if (newDatabase)
        return newDatabase.toLowerCase() === own ? `CREATE DATABASE IF NOT EXISTS ${newDatabase}` : match;
      const name = collation!.toLowerCase();
      return hasCollation(name) ? match : `${clause}${quote}${findNearest(name)}${quote}`;
    },
  };
}

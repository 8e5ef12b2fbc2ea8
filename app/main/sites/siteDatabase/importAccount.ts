import { randomBytes } from "node:crypto";
import type { Site } from "../../../shared/models/Site.ts";
import { quoteName } from "./quoteSql.ts";
import { systemDatabases } from "./systemDatabases.ts";

const name = "orvel_import";
const account = `'${name}'@'localhost'`;

interface ImportAccount {
  /** Both are for the user `root`. The first one fails when there is no such account yet. */
  removal: string;
  creation: string;
  /** The option file by which a client program signs in. */
  options: string;
}

/**
 * Describes the account that reads dumps from elsewhere. It has no rights outside the site's database, so that no
 * statement of a dump can change the server or write files. The account stays, because it owns the triggers and views
 * of the dump, but every import gives it a new password.
 */
export function describeImportAccount({ mysql }: Pick<Site, "mysql">): ImportAccount {
  const password = randomBytes(32).toString("hex");
  const databases = new Set(["local", mysql?.database || "local"]);
  // The name may come from the record of an imported site.
  const rights = [...databases]
    .filter((database) => !systemDatabases.includes(database.toLowerCase()))
    // Both characters would stand for others too.
    .map((database) => quoteName(database).replace(/[_%]/g, "\\$&"))
    .map((database) => `GRANT ALL PRIVILEGES ON ${database}.* TO ${account};`);
  return {
    removal: `DROP USER ${account};`,
    creation: [
      `CREATE USER ${account} IDENTIFIED BY '${password}';`,
      ...rights,
      // Otherwise, servers that keep a binary log take triggers from `root` only.
      "SET GLOBAL log_bin_trust_function_creators = 1;",
    ].join("\n"),
    options: `[client]\nuser=${name}\npassword=${password}\n`,
  };
}

/** Lists what a dump has brought that runs with the rights of whoever calls it: type, database and name. */
export const invokersQuery = `SELECT ROUTINE_TYPE, HEX(ROUTINE_SCHEMA), HEX(ROUTINE_NAME) FROM information_schema.ROUTINES
  WHERE SECURITY_TYPE = 'INVOKER' AND DEFINER = '${name}@localhost'`;

/**
 * Takes a row of that list. WordPress signs in as `root`, whose rights the routine would get. MariaDB's packages, which no
 * WordPress has, can't be changed. The name may hold anything, so the client has to get each statement by itself.
 */
export function restrictInvoker(row: string): string {
  const [type, ...names] = row.split("\t");
  const routine = names.map((hex) => `\`${Buffer.from(hex, "hex").toString().replaceAll("`", "``")}\``).join(".");
  return type === "FUNCTION" || type === "PROCEDURE"
    ? `ALTER ${type} ${routine} SQL SECURITY DEFINER`
    : `SET sql_mode = ORACLE; DROP PACKAGE IF EXISTS ${routine}`;
}

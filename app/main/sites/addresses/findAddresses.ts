import type { Site } from "../../../shared/models/Site.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { quoteText } from "../siteDatabase/quoteSql.ts";
import { type AddressForm, addressForms, withoutStart } from "./addressForms.ts";

export interface FoundAddresses {
  forms: AddressForm[];
  /** With "one.test", whether there also is a "one.test.au". */
  hasLongerDomains: boolean;
}

/**
 * Looks for the addresses of a domain and of all below it. It reads each table of WordPress once, in a fraction of the
 * time that one replacement takes. What it finds too much does no harm.
 */
export async function findAddresses(
  siteDatabase: Pick<SitesFloor["siteDatabase"], "getTablePrefix" | "runQuery">,
  site: Site,
  domain: string,
): Promise<FoundAddresses> {
  // Without any character that has a meaning in SQL.
  const name = withoutStart(domain, "www.").replace(/[^a-z0-9]+/gi, "[^a-zA-Z0-9]+");
  const host = `([a-zA-Z0-9-]+[.])*${name}`;
  const address = `:[^/]?/[^/]?/${host}`;
  const matches = (pattern: string) => `\`', COLUMN_NAME, '\` REGEXP ''${pattern}''`;
  // A look for the mere letters takes a fraction of the time that a pattern does.
  const contains = (letters: string) =>
    `LOCATE(CAST(0x${Buffer.from(letters).toString("hex")} AS BINARY), \`', COLUMN_NAME, '\`)`;
  const searches = addressForms.map(
    ({ start, prefix }) =>
      `${contains(start + prefix)} AND ${matches(start.replaceAll("\\", "[^/]") + prefix.replace(".", "[.]") + host)}`,
  );
  searches.push(matches(`${address}[.]?[a-zA-Z0-9-]`));

  // Few texts have the number of a port. Names may be written with other letters, such as capital ones.
  const port = /:(\d+)$/.exec(domain)?.[1];
  const hasAddress = port ? `${contains(port)} AND ${matches(address)}` : matches(address);
  const isInRow = (search: string) => `', GROUP_CONCAT('${search}' SEPARATOR ' OR '), '`;
  const tablePrefix = quoteText(await siteDatabase.getTablePrefix(site));
  // Put together by the server, since a command line has no room for the names of all columns.
  const output = await siteDatabase.runQuery(
    site,
    `SET SESSION group_concat_max_len = 16000000;
    SELECT GROUP_CONCAT(statement SEPARATOR ' UNION ALL ') INTO @search FROM (
      SELECT CONCAT('SELECT ${searches.map((search) => `MAX(${isInRow(search)})`).join(", ")}
        FROM \`', TABLE_NAME, '\` WHERE ${isInRow(hasAddress)}') AS statement
      FROM information_schema.COLUMNS JOIN information_schema.TABLES USING (TABLE_SCHEMA, TABLE_NAME)
      WHERE TABLE_SCHEMA = DATABASE() AND TABLE_TYPE = 'BASE TABLE' AND CHARACTER_SET_NAME IS NOT NULL
        AND LEFT(TABLE_NAME, CHAR_LENGTH(${tablePrefix})) = ${tablePrefix} AND CONCAT(TABLE_NAME, COLUMN_NAME) NOT LIKE '%\`%'
      GROUP BY TABLE_NAME
    ) AS statements;
    PREPARE search FROM @search;
    EXECUTE search`,
  );
  const rows = output.split("\n").map((row) => row.split("\t"));
  if (rows[0]!.length !== searches.length) throw new Error("The database has not been searched.");
  const isFound = searches.map((_, index) => rows.some((row) => row[index] === "1"));
  return { forms: addressForms.filter((_, index) => isFound[index]), hasLongerDomains: isFound.at(-1)! };
}

import { rewriteFile } from "../../../../node/files/replaceInFile.ts";
import { replaceStream } from "../../../../node/files/replaceStream.ts";
import { replaceInStatements } from "../../../sites/siteDatabase/replaceInStatements.ts";

interface Renaming {
  oldPrefix: string;
  newPrefix: string;
  /** Of all WordPress sites in the database. If one of them has the new prefix, it gets the old one in exchange. */
  prefixes: string[];
}

/** The end of a table's definition, or a name with what tells its kind. */
const names = /\n\)|(\.|\bAS |\bREFERENCES |\bCREATE TABLE (?:IF NOT EXISTS )?)?`([^`\n]+)`/gi;
/** From the beginning of a row to the end of the name in it. */
const longestMatch = 500;

/**
 * Gives the tables of a dump another prefix, and the roles and rights that WordPress names after them. Each row has to have
 * a statement of its own.
 */
export async function renameTablePrefix(dump: string, { oldPrefix, newPrefix, prefixes }: Renaming): Promise<void> {
  if (oldPrefix === newPrefix) return;
  const longerPrefixes = prefixes.filter((prefix) => prefix !== oldPrefix && prefix.startsWith(oldPrefix));
  const rests = longerPrefixes.map((prefix) => escape(prefix.slice(oldPrefix.length)));
  const old = escape(oldPrefix) + (rests.length > 0 ? `(?!${rests.join("|")})` : "");

  const knownPrefixes = [...prefixes, oldPrefix].toSorted((one, other) => other.length - one.length);
  const newPrefixes = new Map([
    [oldPrefix, newPrefix],
    [newPrefix, oldPrefix],
  ]);
  const renameTable = (name: string) => {
    const prefix = knownPrefixes.find((each) => name.startsWith(each) && name !== each);
    return prefix === undefined ? name : (newPrefixes.get(prefix) ?? prefix) + name.slice(prefix.length);
  };
  let isInDefinition = false;
  const renameTables = replaceInStatements({
    pattern: names,
    replace: (match, before = "", name = "") => {
      if (!name) isInDefinition = false;
      const beginsDefinition = /TABLE/i.test(before);
      // All other names in a definition are those of columns and keys.
      const isTable = beginsDefinition || /REFERENCES/i.test(before) || (!before && !isInDefinition);
      if (beginsDefinition) isInDefinition = true;
      return name && isTable ? `${before}\`${renameTable(name)}\`` : match;
    },
  });
  // Other options may begin like this too: "wp_mail_smtp" is the name that a plugin looks for, whatever the prefix. The roles
  // of an earlier prefix may still be there, and no server takes two options with the same name.
  const row = `INSERT INTO \`${escape(newPrefix)}`;
  // Servers name the columns of a table that has hidden ones.
  const values = String.raw`(?: \([^)]+\))? VALUES\s*\(`;
  const roles = `(?<=${row}options\`${values}\\d+,')(?:${old}|${escape(newPrefix)})(?=user_roles')`;
  const keys = `(?<=${row}usermeta\`${values}\\d+,\\d+,')${old}`;
  const renameRoles = replaceStream(
    new RegExp(`${roles}|${keys}`, "g"),
    (prefix) => newPrefixes.get(prefix)!,
    // Whatever the encoding, all else stays byte for byte.
    { encodingSrc: "latin1", encodingDest: "latin1", maxMatchLen: longestMatch },
  );
  await rewriteFile(dump, [renameTables, renameRoles]);
}

const escape = (prefix: string) => prefix.replaceAll("$", String.raw`\$`);

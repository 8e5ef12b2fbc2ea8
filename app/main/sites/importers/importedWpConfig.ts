import { MultiSite, siteDatabaseAccess } from "../../../shared/constants/siteRecords.ts";
import { addDatabaseDefinitions } from "../wordpress/wpConfigEdits.ts";

/** A whole text of PHP, with the escapes of its own quotation marks. */
const text = /(?:'(?:[^'\\]|\\[^])*'|"(?:[^"\\]|\\[^])*")/.source;

/**
 * Some servers have their values in the environment, so this goes on to the end of the definition. White space counts
 * only as a whole, because a search that tries each part of it could take forever.
 */
const value = `(?!\\s)(?:(?:${text}|[^\\s;'"]|\\s+(?!\\s))*?(?=\\s*\\)\\s*;)|${text})`;

const { database, user, password } = siteDatabaseAccess;
const definitions = { DB_NAME: database, DB_USER: user, DB_PASSWORD: password, DB_HOST: "localhost" };

/** Makes the configuration of another server lead to the site's own database, and to no other one. */
export function useOwnDatabase(code: string): string {
  const changed = Object.entries(definitions).reduce(
    (current, [name, own]) =>
      current
        .replace(new RegExp(`(['"])${name}\\1\\s*,\\s*${value}`, "g"), () => `'${name}', '${own}'`)
        .replace(new RegExp(`\\bconst\\s+${name}\\s*=\\s*${text}`, "g"), () => `define('${name}', '${own}')`),
    // Some editors begin UTF-8 with a mark, which PHP would send before all headers. Then nobody could sign in.
    code.replace(/^\uFEFF/, ""),
  );
  return /^\s*<\?php/i.test(changed) ? addDatabaseDefinitions(changed) : changed;
}

export function setTablePrefix(code: string, prefix: string): string {
  requireTablePrefix(prefix);
  return code.replace(new RegExp(`\\$table_prefix\\s*=\\s*${text}`, "g"), () => `$table_prefix = '${prefix}'`);
}

/** It becomes part of code and of queries, and comes from the archive. */
export function requireTablePrefix(prefix: string): string {
  if (!/^[\w$-]*$/.test(prefix)) throw new Error(`"${prefix}" can't be the prefix of a site's tables.`);
  return prefix;
}

/**
 * The site takes its addresses from the database, where they move to its new domain. Browsers refuse cookies for the old
 * domain, and a content folder with its whole path is one of the old server.
 */
export function leaveOutAddresses(code: string): string {
  const names = /['"]WP_(?:SITEURL|HOME)['"]|\s*['"]COOKIE_DOMAIN['"]|\s*['"]WP_CONTENT_DIR['"]\s*,\s*['"](?:\/|\w:)/;
  const definitions = new RegExp(`^(.*?)(define\\s*\\((?:${names.source}).*\\);)(.*)`, "gm");
  return code.replace(definitions, (line, before: string, definition: string, after: string) => {
    if (/^\s*(\/\/|#|\*)/.test(before)) return line;
    // Before it there may be a condition, which must not come to count for the next line, and behind it a brace.
    return `${before}${/\S/.test(before) ? "true; " : ""}//${definition}${/\S/.test(after) ? "\n" : ""}${after}`;
  });
}

/** Web servers need other rules for a network of sites. */
export function readMultiSite(code: string): MultiSite {
  const isOn = (name: string) =>
    new RegExp(`^[^/#*\\n]*define\\s*\\(\\s*['"]${name}['"]\\s*,\\s*(true|1)\\b`, "im").test(code);
  if (!isOn("MULTISITE")) return MultiSite.No;
  return isOn("SUBDOMAIN_INSTALL") ? MultiSite.Subdomain : MultiSite.Subdir;
}

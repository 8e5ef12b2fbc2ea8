import { MultiSite, siteDatabaseAccess } from "../../../shared/constants/siteRecords.ts";
import { addDatabaseDefinitions } from "../wordpress/wpConfigEdits.ts";

/** A whole text of PHP, with the escapes of its own quotation marks. */
const text = /(?:'(?:[^'\\]|\\[^])*'|"(?:[^"\\]|\\[^])*")/.source;
/** The first kind goes on over many lines, or to the end of the code. */
const comment = /(?:\/\*[^]*?(?:\*\/|(?![^]))|(?:\/\/|#).*)/.source;
/** White space counts only as a whole, because a search that tries each part of it could take forever. */
const expression = `(?!\\s)(?:${text}|[^\\s;'"]|\\s+(?!\\s))*?`;

const { database, user, password } = siteDatabaseAccess;
const databaseDefinitions = { DB_NAME: database, DB_USER: user, DB_PASSWORD: password, DB_HOST: "localhost" };

/** Makes the configuration of another server lead to the site's own database, and to no other one. */
export function useOwnDatabase(code: string): string {
  // Some servers have their values in the environment, so this goes on to the end of the definition.
  const value = `(?:${expression}(?=\\s*\\)\\s*;)|${text})`;
  const changed = Object.entries(databaseDefinitions).reduce(
    (current, [name, own]) =>
      current.replace(new RegExp(`(['"])${name}\\1\\s*,\\s*${value}`, "g"), () => `'${name}', '${own}'`),
    // Some editors begin UTF-8 with a mark, which PHP would send before all headers. Then nobody could sign in.
    writeConstantsAsCalls(code.replace(/^\uFEFF/, ""), Object.keys(databaseDefinitions).join("|")),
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

const [folder, fullPath, contentAddress] = [/^['"]\/[^'"]/, /^['"](\/|\w:)/, /^['"]https?:[^'"]*\/wp-content\b/];
/** Constants that name a place of the old server if their value begins like this. */
const oldPlaces: Record<string, RegExp> = {
  // Browsers refuse cookies for another domain, or keep them for a folder that isn't there.
  COOKIE_DOMAIN: /^/,
  COOKIEPATH: folder,
  SITECOOKIEPATH: folder,
  ADMIN_COOKIE_PATH: folder,
  PLUGINS_COOKIE_PATH: folder,
  WP_CONTENT_DIR: fullPath,
  WP_PLUGIN_DIR: fullPath,
  WPMU_PLUGIN_DIR: fullPath,
  WP_LANG_DIR: fullPath,
  WP_TEMP_DIR: fullPath,
  WP_DEBUG_LOG: fullPath,
  WPCACHEHOME: fullPath,
  WP_CONTENT_URL: contentAddress,
  WP_PLUGIN_URL: contentAddress,
  WPMU_PLUGIN_URL: contentAddress,
};

/** Comments and other texts are matched too, so that nothing inside them counts as a definition. */
const pieces = new RegExp(
  `${comment}|(?<indent>^[ \\t]*)?(?<definition>\\bdefine\\s*\\(\\s*(?<quote>['"])(?<name>\\w+)\\k<quote>\\s*,\\s*` +
    `(?<value>${expression})\\s*\\)\\s*;)(?=[ \\t]*(?<next>\\S?))|${text}`,
  "gm",
);

/**
 * The site takes its addresses from the database, where they move to its new domain. What else names a place of the old
 * server has a usual value. `hasFolder` tells whether the site has a folder, given by its path in addresses.
 */
export function leaveOutOldPlaces(code: string, hasFolder: (path: string) => boolean): string {
  const names = ["WP_HOME", "WP_SITEURL", ...Object.keys(oldPlaces)].join("|");
  return writeConstantsAsCalls(code, names).replace(pieces, (match: string, ...rest: unknown[]) => {
    const { indent, definition, name, value, next } = rest.at(-1) as Record<string, string | undefined>;
    if (!definition) return match;
    const isOld = /^WP_(HOME|SITEURL)$/.test(name!)
      ? isOldAddress(definition, value!, hasFolder)
      : Object.hasOwn(oldPlaces, name!) && oldPlaces[name!]!.test(value!);
    if (!isOld) return match;
    // Before it there may be a condition, which must not come to count for the next line.
    return `${indent ?? "true; "}//${definition.replaceAll("\n", "\n//")}${next ? "\n" : ""}`;
  });
}

/** With a space in front of the name, people keep the address of their site there, which moves to the new domain. */
function isOldAddress(definition: string, value: string, hasFolder: (path: string) => boolean): boolean {
  const { pathname = "/" } = URL.parse(value.slice(1, -1)) ?? {};
  return !/^define\s*\(\s/.test(definition) || (pathname !== "/" && !hasFolder(pathname));
}

/** The same on any server, whatever else a configuration holds. */
const fixedValue = new RegExp(
  `^(?:'(?:[^'\\\\]|\\\\[^])*'|"[^"\\\\$]*"|[\\s\\d.+*()-]|\\b(?:true|false|null|__DIR__|__FILE__|dirname)\\b)+$`,
  "i",
);

/** A new configuration has its own database and folder. What these tell of a network is in the database too. */
const newNames =
  /^(DB_NAME|DB_USER|DB_PASSWORD|DB_HOST|ABSPATH|WP_ALLOW_MULTISITE|MULTISITE|SUBDOMAIN_INSTALL|\w+_CURRENT_SITE)$/;

/** The constants of a configuration that can't be used as it is: by their names, as code for a new one. */
export function readDefinitions(code: string): Map<string, string> {
  const definitions = new Map<string, string>();
  for (const { groups } of writeConstantsAsCalls(code, "\\w+").matchAll(pieces)) {
    const { definition, name, value } = groups!;
    if (!definition || !fixedValue.test(value!) || newNames.test(name!)) continue;
    // In PHP too, the first one counts.
    if (!definitions.has(name!)) definitions.set(name!, definition);
  }
  return definitions;
}

function writeConstantsAsCalls(code: string, names: string): string {
  const definition = new RegExp(`\\bconst\\s+(${names})\\s*=\\s*(${expression})\\s*;`, "g");
  return code.replace(definition, (_, name: string, value: string) => `define('${name}', ${value});`);
}

/** Web servers need other rules for a network of sites. */
export function readMultiSite(code: string): MultiSite {
  const isOn = (name: string) => {
    const definitions = [...writeConstantsAsCalls(code, name).matchAll(pieces)];
    return /^(true|1)\b/i.test(definitions.find(({ groups }) => groups!.name === name)?.groups!.value ?? "");
  };
  if (!isOn("MULTISITE")) return MultiSite.No;
  return isOn("SUBDOMAIN_INSTALL") ? MultiSite.Subdomain : MultiSite.Subdir;
}

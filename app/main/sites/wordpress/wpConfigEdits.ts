import { siteDatabaseAccess } from "../../../shared/constants/siteRecords.ts";
import type { Protocol } from "../addresses/addressForms.ts";
import { replaceHost } from "../addresses/moveDomain.ts";

/** What an imported archive tells of its network of sites. */
export interface MultiSiteInfo {
  multisite: boolean;
  subdomains?: boolean;
  path?: string;
  domain?: string;
  siteID?: number;
  blogID?: number;
}

const { database, user, password } = siteDatabaseAccess;
const databaseDefinitions = { DB_NAME: database, DB_USER: user, DB_PASSWORD: password, DB_HOST: "localhost" };

/** Adds what the configuration lacks to reach the site's database. */
export function addDatabaseDefinitions(code: string): string {
  const missing = Object.entries(databaseDefinitions).filter(
    ([name]) => !new RegExp(`(['"])${name}\\1,\\s*(['"]).*?\\2`).test(code),
  );
  const lines = missing.map(([name, value]) => writeDefinition(name, value));
  if (!/\$table_prefix\s*=\s*(['"]).*?\1/.test(code)) lines.push("$table_prefix = 'wp_';");
  return lines.length > 0 ? insertAtStart(code, "Database Config", lines) : code;
}

/** Says that this is a local site, in a new configuration, which has no environment yet. */
export function addEnvironmentType(code: string): string {
  return insertAtStart(code, "Environment", [writeDefinition("WP_ENVIRONMENT_TYPE", "local")]);
}

/** Gives a new configuration these constants, by their names, also in place of those that it has itself. */
export function addDefinitions(code: string, definitions: ReadonlyMap<string, string>): string {
  const lines: string[] = [];
  let changed = code;
  for (const [name, definition] of definitions) {
    const own = new RegExp(`^define\\( '${name}', .* \\);$`, "m");
    if (own.test(changed)) changed = changed.replace(own, () => definition);
    else lines.push(definition);
  }
  return lines.length > 0 ? insertAtStart(changed, "From the earlier configuration", lines) : changed;
}

export function addMultiSiteDefinitions(code: string, info: MultiSiteInfo): string {
  const { subdomains, path, domain, siteID, blogID } = info;
  const base = path || "/";
  return insertAtStart(code, "Multisite configuration.", [
    "define( 'WP_ALLOW_MULTISITE', true );",
    "define( 'MULTISITE', true );",
    `define( 'SUBDOMAIN_INSTALL', ${Boolean(subdomains)} );`,
    `$base = ${writeText(base)};`,
    writeDefinition("DOMAIN_CURRENT_SITE", domain ?? ""),
    writeDefinition("PATH_CURRENT_SITE", base),
    // They come from other people's archives and stand in code.
    `define( 'SITE_ID_CURRENT_SITE', ${Math.trunc(Number(siteID)) || 1} );`,
    `define( 'BLOG_ID_CURRENT_SITE', ${Math.trunc(Number(blogID)) || 1} );`,
  ]);
}

/** Moves the addresses that the configuration names to another domain, and to a protocol if one is given. */
export function changeDomain(code: string, domain: string, protocol?: Protocol): string {
  const move = (address: string) => replaceHost(address, () => domain).replace(/^https?(?=:)/, protocol ?? "$&");
  const moved = ["WP_HOME", "WP_SITEURL"].reduce((current, name) => replaceText(current, name, move), code);
  return replaceText(moved, "DOMAIN_CURRENT_SITE", () => domain);
}

/** For a network that was in a folder of its domain. */
export function moveNetworkToRoot(code: string): string {
  return replaceText(code, "PATH_CURRENT_SITE", () => "/").replace(/(\$base\s*=\s*)(['"])[^'"]*\2/g, "$1'/'");
}

/** A value that is worked out, such as from the request, stays: it follows the domain by itself. */
function replaceText(code: string, name: string, replace: (text: string) => string): string {
  const definition = new RegExp(`define\\s*\\(\\s*['"]${name}['"]\\s*,\\s*('[^'\\\\]*'|"[^"\\\\$]*")\\s*\\)\\s*;`, "g");
  return code.replace(definition, (_, text: string) => writeDefinition(name, replace(text.slice(1, -1))));
}

function insertAtStart(code: string, title: string, lines: string[]): string {
  const start = /^\s*<\?php/i;
  if (!start.test(code)) throw new Error("wp-config.php does not begin with PHP.");
  const comment = ["", `/* ${title}`, " *", " * Inserted by Orvel", " */"];
  return code.replace(start, (tag) => [tag, ...comment, ...lines, ""].join("\n"));
}

function writeDefinition(name: string, value: string): string {
  return `define( '${name}', ${writeText(value)} );`;
}

function writeText(text: string): string {
  return `'${text.replace(/['\\]/g, "\\$&")}'`;
}

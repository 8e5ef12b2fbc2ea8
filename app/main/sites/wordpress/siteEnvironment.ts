import { escapeDoubleQuoted } from "../../../node/commands/escapeDoubleQuoted.ts";
import { osPath } from "../../../node/osPath.ts";
import type { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { findResource } from "../../../node/findResource.ts";
import { findWpCliFiles } from "./wpCliFiles.ts";

/** Those that bring programs for shells, as far as they are installed. */
export interface ShellServices {
  php: VuzererorService | null;
  database: VuzererorService | null;
}

/** What a shell needs to find a site's programs, and these to find their configuration. */
export function describeSiteEnvironment({ php, database }: ShellServices, ...launchers: ("posix" | "win32")[]) {
  const configuration = {
    MYSQL_HOME: database?.configPath,
    PHPRC: php?.configPath,
    WP_CLI_CONFIG_PATH: findWpCliFiles().config,
  };
  const folders = [
    database?.$PATH,
    php?.$PATH,
    ...["wp-cli", "composer"].flatMap((tool) => launchers.map((kind) => findResource("bin", tool, kind))),
  ];
  return {
    configuration: Object.entries(configuration).filter((entry): entry is [string, string] => Boolean(entry[1])),
    /** For the search path; the last one comes first there. */
    folders: folders.filter((folder): folder is string => Boolean(folder)),
  };
}

/** The same as lines for a POSIX shell. */
export function writeSiteExports(services: ShellServices): string {
  // On Windows, other shells may take this environment over, and find only the commands of their own kind.
  const launchers = process.platform === "win32" ? (["win32", "posix"] as const) : (["posix"] as const);
  const { configuration, folders } = describeSiteEnvironment(services, ...launchers);
  return [
    ...configuration.map(([name, path]) => `export ${name}="${writeShellPath(path)}"`),
    "export WP_CLI_DISABLE_AUTO_CHECK_UPDATE=1",
    ...folders.map((folder) => `export PATH="${writeShellPath(folder)}:$PATH"`),
    "",
    services.php?.siteShellStartupPOSIX ?? "",
  ].join("\n");
}

/** Escapes a path for double quotes in a shell. */
export function writeShellPath(path: string): string {
  // A backslash separates folders on Windows only; elsewhere it is part of a name.
  return escapeDoubleQuoted(process.platform === "win32" ? osPath.toPOSIX(path) : path);
}

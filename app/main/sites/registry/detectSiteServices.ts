import { existsSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";

// What a site's own files tell about the services that it was installed with. A run folder is the site's folder for
// running services. Nothing here throws: a file that is missing or not as expected tells nothing.

export function detectMySQLVersionFromRunDir(runFolder: string): string | undefined {
  const history = attempt(() => JSON.parse(readFileSync(getHistoryPath(runFolder), "utf8")) as unknown);
  const version = attempt(
    () => (history as { upgrade_history: { version: unknown }[] }).upgrade_history.at(-1)?.version,
  );
  return typeof version === "string" && version ? version : undefined;
}

export function detectDatabaseFromRunDir(runFolder: string): "mysql" | "mariadb" | undefined {
  if (existsSync(getHistoryPath(runFolder))) return "mysql";
  // The second name is that of newer versions.
  const names = ["mysql_upgrade_info", "mariadb_upgrade_info"];
  return names.some((name) => existsSync(join(runFolder, "mysql", "data", name))) ? "mariadb" : undefined;
}

export function detectPHPVersionFromRunDir(runFolder: string): string | undefined {
  const folder = join(runFolder, "conf", "php");
  return detectPHPVersionFromFile(join(folder, "php-fpm.conf")) ?? detectPHPVersionFromFile(join(folder, "php.ini"));
}

/** Looks for the path of a PHP package, whose folder has a name such as `php-8.2.29+0`. */
export function detectPHPVersionFromFile(path: string): string | undefined {
  const text = attempt(() => readFileSync(path, "utf8")) ?? "";
  return /vuzereror-services\/php-([^/\n]+)\/bin/.exec(text)?.[1]?.split("+")[0] || undefined;
}

export function detectWebServerFromSitePath(sitePath: string): "nginx" | "apache" | undefined {
  return (["nginx", "apache"] as const).find((name) =>
    attempt(() => statSync(join(sitePath, "conf", name)).isDirectory()),
  );
}

/** Only MySQL writes this file, at its first start and at each upgrade. */
function getHistoryPath(runFolder: string): string {
  return join(runFolder, "mysql", "data", "mysql_upgrade_history");
}

function attempt<Result>(look: () => Result): Result | undefined {
  try {
    return look();
  } catch {
    return undefined;
  }
}

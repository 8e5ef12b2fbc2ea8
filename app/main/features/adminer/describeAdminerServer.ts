import { join } from "node:path";
import { siteDatabaseAccess } from "../../../shared/constants/siteRecords.ts";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import { getVuzererorServicePlatformFromBins } from "../../../shared/helpers/getVuzererorServicePlatform.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { ProcessOptions } from "../../platform/processes/Process.ts";
import type { VuzererorService } from "../../sites/servicePackages/VuzererorService.ts";

/** What PHP packages have on top of other services. */
export interface PhpService extends VuzererorService {
  extensionsDir: Record<string, string>;
  vuzererorServicePlatform?: string;
}

interface Surroundings {
  site: Pick<Site, "name">;
  php: Pick<PhpService, "bin" | "env" | "extensionsDir" | "vuzererorServicePlatform">;
  database: Pick<VuzererorService, "port" | "socket">;
  port: number;
  folder: string;
  token: number;
}

/**
 * PHP's own web server, which serves the tool's `index.php`. The tool reads its database login from the environment.
 */
export function describeAdminerServer({ site, php, database, port, folder, token }: Surroundings): ProcessOptions {
  const settings = [
    "memory_limit=1G",
    "upload_max_filesize=1G",
    "post_max_size=1G",
    `sys_temp_dir=${quote(folder)}`,
    "pcre.jit=0",
    `session.save_path=${quote(folder)}`,
    ...listExtensions(php),
  ];
  return {
    name: "php-adminer",
    binPath: php.bin!.php!,
    args: ["-S", `127.0.0.1:${port}`, ...settings.flatMap((setting) => ["-d", setting])],
    env: {
      ...php.env,
      // By default the server answers one request at a time, and an export can take minutes.
      PHP_CLI_SERVER_WORKERS: "4",
      DB_HOST: process.platform === "win32" ? `127.0.0.1:${database.port}` : `:${database.socket}`,
      DB_USER: siteDatabaseAccess.user,
      DB_PASS: siteDatabaseAccess.password,
      DB_DATABASE: siteDatabaseAccess.database,
      ORVEL_SITE_NAME: site.name,
      ADMINER_SESSION_TOKEN: String(token),
    },
    cwd: join(processContext.shellPaths!.resourcesPath, "adminer"),
    stdioLogging: { stdout: null, stderr: null },
  };
}

function listExtensions({ extensionsDir, vuzererorServicePlatform = "win32" }: Surroundings["php"]): string[] {
  if (process.platform !== "win32") {
    const folder = extensionsDir[getVuzererorServicePlatformFromBins(extensionsDir)];
    return [`zend_extension=${quote(`${folder}/opcache.so`)}`];
  }
  const folder = extensionsDir[vuzererorServicePlatform];
  return ["php_mysqli.dll", "php_pdo_mysql.dll"].map((name) => `extension=${quote(`${folder}/${name}`)}`);
}

/** Quotes a path as the value of a PHP setting. */
function quote(path: string): string {
  const safePath = getSafePath(path);
  const withSlashes = process.platform === "win32" ? safePath.replaceAll("\\", "/") : safePath;
  return `"${withSlashes.replace(/[\\"$]/g, "\\$&")}"`;
}

import type { Site } from "../../../shared/models/Site.ts";
import { osPath } from "../../../node/osPath.ts";
import { describeSiteEnvironment, type ShellServices } from "../../sites/wordpress/siteEnvironment.ts";
import { toTitle } from "./toTitle.ts";

/** Like `writePosixEntry`, for the command interpreter of Windows, which stays open after the script. */
export function writeBatchEntry(site: Site, services: ShellServices, customShellEntry: string): string {
  const { configuration, folders } = describeSiteEnvironment(services, "win32");
  const systemFolder = `${process.env.SystemRoot ?? "C:\\Windows"}\\Sysnative`;
  const name = writeText(site.name);
  return [
    "",
    "@echo off",
    // The file is UTF-8. From here on the interpreter reads it as such.
    "chcp 65001 >nul",
    `Title Orvel Site Shell: ${name}`,
    ...configuration.map(([variable, path]) => `SET "${variable}=${writePath(path)}"`),
    "SET WP_CLI_DISABLE_AUTO_CHECK_UPDATE=1",
    "",
    "rem The site's programs come before all others.",
    "echo Setting Orvel environment variables...",
    // A 32-bit application finds the system's 64-bit programs, such as ssh, only there.
    ...[systemFolder, `${systemFolder}\\OpenSSH`, ...folders].map((folder) => `SET "PATH=${writePath(folder)};%PATH%"`),
    services.php?.siteShellStartupBat ?? "",
    "echo ----",
    writeVersion("WP-CLI", "wp --version"),
    writeVersion("Composer", "composer --version"),
    writeVersion("PHP", 'php -r "echo PHP_VERSION;"'),
    writeVersion("MySQL", "mysql --version"),
    "echo ----",
    `echo Loaded Shell for Orvel Site: ${name}`,
    "echo ----",
    "",
    `cd /d "${writePath(site.paths.webRoot)}"`,
    customShellEntry,
    "",
    "rem What runs in this shell is no part of the application.",
    "set NODE_ENV=",
    "set NODE_COMPILE_CACHE=",
    "",
  ].join("\r\n");
}

function writeVersion(label: string, command: string): string {
  return `for /f "delims=" %%i in ('${command}') do echo ${label}: %%i`;
}

/** Escapes text outside quotes. */
function writeText(text: string): string {
  return toTitle(text)
    .replace(/[&|<>()^"]/g, "^$&")
    .replaceAll("%", "%%");
}

/** Escapes a path inside double quotes. Windows paths can't contain double quotes themselves. */
function writePath(path: string): string {
  return osPath
    .toWin32(path)
    .replace(/["\p{Cc}]/gu, "")
    .replaceAll("%", "%%");
}

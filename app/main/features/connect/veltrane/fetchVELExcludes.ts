import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { updaterUrls } from "../../../../shared/constants/updaterUrls.ts";
import { fetchWithTimeout } from "../../../platform/http/fetchWithRetry.ts";

/** Without these, a transfer would overwrite the configuration of the other side, or delete it. */
export const neverTransferred = ["wp-config.php", "_velprivate/", ".vel-pull-ignore", ".vel-push-ignore"];

/** What pushes and pulls leave alone on both sides, as patterns of rsync, in case nobody can be asked for a newer list. */
export const velExcludes = [
  "wp-config.php",
  "_velprivate/",
  ".vel-devkit/",
  ".veltrane-conf/",
  ".vel-connect/",
  "wp-content/mu-plugins/vel-devkit.php",
  "wp-content/mysql.sql",
  ".git/",
  "autoupdater_backup_*/",
  "wp-content/object-cache.php",
  ".bin/*",
  "vendor/bin/*",
  "node_modules/puppeteer",
  "wp-content/mu-plugins/mu-plugin.php",
  "wp-content/mu-plugins/veltrane-common/",
  "wp-content/mu-plugins/slt-force-strong-passwords.php",
  "wp-content/mu-plugins/force-strong-passwords/",
  "wp-content/mu-plugins/wp-cache-memcached/",
  "wp-content/mu-plugins/vel-wp-sign-on-plugin.php",
  "wp-content/mu-plugins/vel-wp-sign-on-plugin/",
  "wp-content/mu-plugins/veltrane-security-auditor.php",
  "wp-content/mu-plugins/vel-cache-plugin/",
  "wp-content/mu-plugins/vel-cache-plugin.php",
  "wp-content/mu-plugins/vel-update-source-selector/",
  "wp-content/mu-plugins/vel-update-source-selector.php",
  "wp-content/drop-ins/",
  "orvel-phpinfo.php",
  "orvel-xdebuginfo.php",
  "wp-content/mu-plugins/orvel-by-tarnwell-demo-urls.php",
  "wp-content/mu-plugins/orvel-by-tarnwell-live-link-helper.php",
  ".vel-pull-ignore",
  ".vel-push-ignore",
  ".envrc",
  ".gitignore",
];

/** Asks for the newest list. Never fails. */
export async function fetchVELExcludes(timeoutMs = 3000): Promise<string[]> {
  const address = process.env.CONNECT_VEL_EXCLUDES_URL || updaterUrls.CONNECT_EXCLUSION_URL.vel;
  try {
    const response = await fetchWithTimeout(address, {}, timeoutMs);
    const patterns: unknown = response.ok && (await response.json());
    if (isPatternList(patterns)) return [...new Set([...neverTransferred, ...patterns])];
  } catch {
    // The list that ships does as well.
  }
  return velExcludes;
}

/**
 * Gives the patterns that people have listed for a site. rsync doesn't read the file itself, since a single exclamation mark
 * there would take back `neverTransferred` too.
 */
export async function readIgnoreFile(path: string): Promise<string[]> {
  if (!existsSync(path)) return [];
  const content = await readFile(path);
  // Some programs on Windows write UTF-16, and most begin with a mark.
  const text = content.toString(content[0] === 0xff ? "utf16le" : "utf8").replace("\uFEFF", "");
  const lines = text.split(/[\0\r\n]+/);
  return lines.slice(lines.lastIndexOf("!") + 1).filter((line) => /^[^#;]/.test(line));
}

/** For rsync, a single exclamation mark is no pattern: it takes back all patterns before it. */
function isPatternList(value: unknown): value is string[] {
  const isPattern = (item: unknown) => typeof item === "string" && item !== "" && item !== "!";
  return Array.isArray(value) && value.length > 0 && value.every(isPattern);
}

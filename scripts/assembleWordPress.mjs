// Packs the WordPress release that ships with the application, and the WP-CLI that works on its sites. This runs before
// every start, so it only reads small files.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { keepCopies, replacePath } from "./replacePath.mjs";
import { projectPath, readDescription } from "./servicePackages.mjs";

/** The installed WordPress has links to their files. */
const linkedPackages =
  "ca-certificates libjs-cropper libjs-jquery-ui libjs-lodash libjs-underscore libphp-phpmailer php-getid3".split(" ");
const installedPath = "/usr/share/wordpress";
const versionPath = join(installedPath, "wp-includes", "version.php");
const themesPath = join(installedPath, "wp-content", "themes");
const resource = (...names) => join(projectPath, "extraResources", ...names);
const archivePath = resource("wordpress.tar.gz");
/** Describes the content of the archive. */
const descriptionPath = resource("wordpress.json");

/** Lists the Debian packages if this system lacks one. PHP comes first, or WordPress would install a web server too. */
export function listMissingWordPress() {
  return isInstalled() ? [] : ["php", "wordpress", ...listRecommended()];
}

const isInstalled = () => existsSync(versionPath) && existsSync(themesPath) && readdirSync(themesPath).length > 0;

/** The theme and the languages that belong to this release. Other packages recommend much that nobody needs here. */
function listRecommended() {
  const { stdout } = spawnSync("apt-cache", ["show", "--no-all-versions", "wordpress"], { encoding: "utf8" });
  return /^Recommends: .*$/m.exec(stdout ?? "")?.[0].match(/wordpress-[\w-]+/g) ?? [];
}

export function assembleWordPress() {
  assembleWpCli();
  if (!isInstalled() || isUpToDate()) return;
  console.log("Packing WordPress…");
  replacePath(archivePath, pack);
  const [, version] = /\$wp_version = '([^']+)'/.exec(readFileSync(versionPath, "utf8"));
  const description = JSON.stringify({ version, fingerprint: createFingerprint() });
  replacePath(descriptionPath, (path) => writeFileSync(path, description));
}

function pack(path) {
  const { status, stderr } = spawnSync(
    "tar",
    [
      "--create",
      "--gzip",
      "--dereference",
      "--numeric-owner",
      // Debian has set these up for this machine.
      "--exclude=wordpress/wp-config.php",
      "--exclude=wordpress/.htaccess",
      `--directory=${dirname(installedPath)}`,
      `--file=${path}`,
      "wordpress",
    ],
    { encoding: "utf8" },
  );
  if (status !== 0) throw new Error(`WordPress could not be packed: ${stderr}`);
}

function isUpToDate() {
  return existsSync(archivePath) && readDescription(descriptionPath).fingerprint === createFingerprint();
}

/** Changes when one of the packages is upgraded or this script changes. */
function createFingerprint() {
  const hash = createHash("sha256").update(readFileSync(fileURLToPath(import.meta.url)));
  const themes = readdirSync(themesPath).map((theme) => `wordpress-theme-${theme}`);
  for (const name of ["wordpress", "wordpress-l10n", ...themes, ...linkedPackages]) {
    hash.update(String(statSync(listOf(name), { throwIfNoEntry: false })?.mtimeMs));
  }
  return hash.digest("hex");
}

/** Debian's list of the files that a package has installed. */
function listOf(name) {
  return `/var/lib/dpkg/info/${name}.list`;
}

/** Joins the sources into one file. If it was replaced by another WP-CLI, that one stays. */
function assembleWpCli() {
  const sources = join(projectPath, "services", "wp-cli");
  const folder = resource("bin", "wp-cli");
  keepCopies(join(sources, "files"), folder);

  const head = "<?php\nnamespace OrvelWpCli;\n";
  const names = readdirSync(join(sources, "source")).filter((name) => name !== "main.php");
  const pieces = [...names.sort(), "main.php"].map((name) => {
    const code = readFileSync(join(sources, "source", name), "utf8");
    if (!code.startsWith(head)) throw new Error(`${name} does not begin like the other sources of WP-CLI.`);
    return code.slice(head.length);
  });
  const program = head + pieces.join("");
  const path = join(folder, "wp-cli.phar");
  const existing = existsSync(path) ? readFileSync(path, "utf8") : "";
  const isAnother = existing !== "" && !existing.startsWith(head);
  if (existing !== program && !isAnother) replacePath(path, (newPath) => writeFileSync(newPath, program));
}

// Copies Composer into the application, for the shells of sites. Runs before every start, so it reads no large file.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { keepCopies, keepCopy } from "./replacePath.mjs";
import { projectPath } from "./servicePackages.mjs";

const programPath = "/usr/bin/composer";
/** Composer finds these beside itself, under `share/php`. */
const libraries = ["Composer", "JsonSchema", "Psr", "React", "Seld", "Symfony", "data"];

/** Lists the Debian package if this system lacks it. */
export function listMissingComposer() {
  return existsSync("/var/lib/dpkg/info/composer.list") ? [] : ["composer"];
}

export function assembleComposer() {
  const folder = join(projectPath, "extraResources", "bin", "composer");
  // The `composer` command for each kind of shell.
  keepCopies(join(projectPath, "services", "composer"), folder);
  if (listMissingComposer().length > 0) return;
  for (const name of libraries) keepCopy(join("/usr/share/php", name), join(folder, "share", "php", name));
  keepCopy(programPath, join(folder, "bin", "composer"));
}

// Copies Composer into the application, for the shells of sites. Runs before every start, so it reads no large file.
import { cpSync, existsSync, statSync } from "node:fs";
import { join } from "node:path";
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
  cpSync(join(projectPath, "services", "composer"), folder, { recursive: true });
  const copyPath = join(folder, "bin", "composer");
  const isUpToDate = () => existsSync(copyPath) && statSync(copyPath).mtimeMs === statSync(programPath).mtimeMs;
  if (listMissingComposer().length > 0 || isUpToDate()) return;
  for (const name of libraries) {
    cpSync(join("/usr/share/php", name), join(folder, "share", "php", name), { recursive: true, dereference: true });
  }
  // Comes last, because its modification time shows that the copy is complete.
  cpSync(programPath, copyPath, { preserveTimestamps: true });
}

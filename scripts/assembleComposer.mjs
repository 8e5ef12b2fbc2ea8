// Brings Composer to the shells of sites. It is looked at before every start, so nothing is read here that is not small.
import { cpSync, existsSync, statSync } from "node:fs";
import { join } from "node:path";
import { projectPath } from "./servicePackages.mjs";

const programPath = "/usr/bin/composer";
/** What the program finds beside itself, under `share/php`. */
const libraries = ["Composer", "JsonSchema", "Psr", "React", "Seld", "Symfony", "data"];

/** The package of Debian that this system lacks. */
export function listMissingComposer() {
  return existsSync("/var/lib/dpkg/info/composer.list") ? [] : ["composer"];
}

export function assembleComposer() {
  const folder = join(projectPath, "extraResources", "bin", "composer");
  // The command for each kind of shell.
  cpSync(join(projectPath, "services", "composer"), folder, { recursive: true });
  const copyPath = join(folder, "bin", "composer");
  const isUpToDate = () => existsSync(copyPath) && statSync(copyPath).mtimeMs === statSync(programPath).mtimeMs;
  if (listMissingComposer().length > 0 || isUpToDate()) return;
  for (const name of libraries) {
    cpSync(join("/usr/share/php", name), join(folder, "share", "php", name), { recursive: true, dereference: true });
  }
  // Comes last, since its time tells that all is there.
  cpSync(programPath, copyPath, { preserveTimestamps: true });
}

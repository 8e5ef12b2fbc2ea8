// Brings the database tool to the application. It is looked at before every start, so nothing is read here that is not
// small.
import { cpSync, existsSync, statSync } from "node:fs";
import { join } from "node:path";
import { projectPath } from "./servicePackages.mjs";

const programPath = "/usr/share/adminer/adminer.php";

/** The package of Debian that this system lacks. */
export function listMissingAdminer() {
  return existsSync(programPath) ? [] : ["adminer"];
}

export function assembleAdminer() {
  const folder = join(projectPath, "extraResources", "adminer");
  // The page that leads to the program.
  cpSync(join(projectPath, "services", "adminer"), folder, { recursive: true });
  // PHP's server runs all files that end in `.php` for whoever asks.
  const copyPath = join(folder, "adminer.inc");
  const isUpToDate = () => existsSync(copyPath) && statSync(copyPath).mtimeMs === statSync(programPath).mtimeMs;
  if (listMissingAdminer().length > 0 || isUpToDate()) return;
  cpSync("/usr/share/common-licenses/Apache-2.0", join(folder, "LICENSE"));
  cpSync(programPath, copyPath, { preserveTimestamps: true });
}

// Copies the programs that connect to other machines. This runs before every start, so it only compares file times.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { keepCopy } from "./replacePath.mjs";
import { projectPath } from "./servicePackages.mjs";

/** The key is the Debian package that contains the program. */
const programs = { "openssh-client": "ssh", rsync: "rsync" };

const findOnSystem = (program) => join("/usr/bin", program);

/** Lists the Debian packages that this system lacks. */
export function listMissingSsh() {
  return Object.keys(programs).filter((name) => !existsSync(findOnSystem(programs[name])));
}

export function assembleSsh() {
  for (const program of Object.values(programs)) {
    keepCopy(findOnSystem(program), join(projectPath, "extraResources", "bin", "rsync", process.platform, program));
  }
}

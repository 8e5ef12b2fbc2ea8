// Brings the programs that reach other machines. It is looked at before every start, so nothing is read here.
import { cpSync, existsSync, statSync } from "node:fs";
import { join } from "node:path";
import { projectPath } from "./servicePackages.mjs";

/** By the package of Debian that brings them. */
const programs = { "openssh-client": "ssh", rsync: "rsync" };

const findOnSystem = (program) => join("/usr/bin", program);

/** The packages of Debian that this system lacks. */
export function listMissingSsh() {
  return Object.keys(programs).filter((name) => !existsSync(findOnSystem(programs[name])));
}

export function assembleSsh() {
  for (const program of Object.values(programs)) {
    const source = findOnSystem(program);
    const copy = join(projectPath, "extraResources", "bin", "rsync", process.platform, program);
    const isUpToDate = () => existsSync(copy) && statSync(copy).mtimeMs === statSync(source).mtimeMs;
    if (existsSync(source) && !isUpToDate()) cpSync(source, copy, { preserveTimestamps: true });
  }
}

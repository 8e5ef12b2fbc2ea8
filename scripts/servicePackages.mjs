// Tells which of the service packages that ship with the application have to be assembled. It runs at every start, so it
// reads no large file and runs no program.
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { serviceRecipes } from "./serviceRecipes.mjs";

export const projectPath = fileURLToPath(new URL("..", import.meta.url));
export const packagesPath = join(projectPath, "extraResources", "vuzereror-services");

/** What goes into a package, by its place there, or undefined when this system lacks some of it. */
export function findFiles(name) {
  try {
    const files = serviceRecipes[name].listFiles();
    return Object.values(files).every((path) => existsSync(path)) ? files : undefined;
  } catch {
    return undefined;
  }
}

/** The packages of Debian that bring what this system lacks. */
export function listMissingPrograms() {
  return Object.entries(serviceRecipes).flatMap(([name, { debianPackages = [] }]) =>
    findFiles(name) ? [] : debianPackages,
  );
}

/** The names of the assembled packages of a service. */
export function listPackages(name) {
  return existsSync(packagesPath) ? readdirSync(packagesPath).filter((entry) => entry.startsWith(`${name}-`)) : [];
}

/** Those for which something new has come since. */
export function listOutdatedServices() {
  return Object.keys(serviceRecipes).filter((name) => {
    const files = findFiles(name);
    if (!files) return false;
    const packages = listPackages(name);
    return packages.length !== 1 || readFingerprint(packages[0]) !== createFingerprint(name, files);
  });
}

export const isTest = (path) => path.includes(".test.");

function readFingerprint(packageName) {
  return JSON.parse(readFileSync(join(packagesPath, packageName, "package.json"), "utf8")).fingerprint;
}

/** Changes with everything that the package is made of. */
export function createFingerprint(name, files) {
  const hash = createHash("sha256");
  const add = (path) => {
    if (isTest(path)) return;
    const status = statSync(path);
    if (status.isDirectory()) for (const entry of readdirSync(path).sort()) add(join(path, entry));
    // The times of the project's files only tell when they were checked out.
    else if (path.startsWith(projectPath)) hash.update(path.slice(projectPath.length)).update(readFileSync(path));
    else hash.update(`${path} ${status.size} ${status.mtimeMs}`);
  };
  for (const path of [join(projectPath, "services", name), ...Object.values(files)]) add(path);
  for (const script of ["serviceRecipes.mjs", "assembleServices.mjs"]) add(join(projectPath, "scripts", script));
  return hash.digest("hex");
}

// Tells which of the service packages that ship with the application have to be assembled. It runs at every start, so it
// reads no large file and runs no program.
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join, resolve } from "node:path";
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

/**
 * The application's own modules that a service loads. Its package, which stands alone, gets copies beside the others, so
 * they can load no further ones.
 */
export function findSharedModules(name) {
  const folder = join(projectPath, "services", name, "lib");
  const modules = readdirSync(folder).filter((entry) => !isTest(entry));
  const code = modules.map((entry) => readFileSync(join(folder, entry), "utf8")).join("");
  const imports = code.matchAll(/^import \{.* from "(\.\.\/\.\.\/\.\.\/app\/.*)";$/gm);
  return Array.from(imports, ([, path]) => resolve(folder, path));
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
  const ownFolder = join(projectPath, "services", name);
  for (const path of [ownFolder, ...findSharedModules(name), ...Object.values(files)]) add(path);
  for (const script of ["serviceRecipes.mjs", "assembleServices.mjs"]) add(join(projectPath, "scripts", script));
  return hash.digest("hex");
}

// Finds the service packages that must be assembled again. They ship with the application. This runs at every start, so
// it reads no large file and runs no program.
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { serviceRecipes } from "./serviceRecipes.mjs";

export const projectPath = fileURLToPath(new URL("..", import.meta.url));
export const packagesPath = join(projectPath, "extraResources", "vuzereror-services");

/** Tells programs where to look for libraries. */
export const patchelfPath = "/usr/bin/patchelf";

/** Returns the files of a package by their place in it, or undefined if this system lacks some of them. */
export function findFiles(name) {
  try {
    const files = serviceRecipes[name].listFiles();
    return Object.values(files).every((path) => existsSync(path)) ? files : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Returns the application's modules that a service imports. The package can't reach them, so it gets copies in its own
 * folder. These modules must not import others.
 */
export function findSharedModules(name) {
  const folder = join(projectPath, "services", name, "lib");
  const modules = readdirSync(folder).filter((entry) => !isTest(entry));
  const code = modules.map((entry) => readFileSync(join(folder, entry), "utf8")).join("");
  const imports = code.matchAll(/^import \{.* from "(\.\.\/\.\.\/\.\.\/app\/.*)";$/gm);
  return Array.from(imports, ([, path]) => resolve(folder, path));
}

/** Lists the Debian packages with the programs of a service if this system lacks one. */
export function listMissingPrograms(name) {
  return findFiles(name) ? [] : serviceRecipes[name].debianPackages;
}

/** The names of the assembled packages of a service. */
export function listPackages(name) {
  if (!existsSync(packagesPath) || !statSync(packagesPath).isDirectory()) return [];
  return readdirSync(packagesPath).filter((entry) => entry.startsWith(`${name}-`));
}

/** The services whose package is missing or outdated. */
export function listOutdatedServices() {
  return Object.keys(serviceRecipes).filter((name) => {
    const files = findFiles(name);
    if (!files) return false;
    const packages = listPackages(name);
    if (packages.length !== 1) return true;
    const { fingerprint, libraries } = readDescription(join(packagesPath, packages[0], "package.json"));
    return fingerprint !== createFingerprint(name, files, libraries);
  });
}

export const isTest = (path) => path.includes(".test.");

/** Returns what a JSON file contains, such as a fingerprint, or nothing if the file is missing or damaged. */
export function readDescription(path) {
  try {
    return JSON.parse(readFileSync(path, "utf8"));
  } catch {
    return {};
  }
}

/** Changes whenever something changes that goes into the package. */
export function createFingerprint(name, files, libraries = []) {
  const hash = createHash("sha256");
  const add = (path) => {
    if (isTest(path)) return;
    const status = statSync(path);
    if (status.isDirectory()) for (const entry of readdirSync(path).sort()) add(join(path, entry));
    // Compare the project's files by content: their times only tell when they were checked out.
    else if (path.startsWith(projectPath)) hash.update(path.slice(projectPath.length)).update(readFileSync(path));
    else hash.update(`${path} ${status.size} ${status.mtimeMs}`);
  };
  const ownFolder = join(projectPath, "services", name);
  for (const path of [ownFolder, ...findSharedModules(name), ...Object.values(files)]) add(path);
  for (const path of [patchelfPath, ...libraries]) if (existsSync(path)) add(path);
  for (const script of ["serviceRecipes.mjs", "assembleServices.mjs"]) add(join(projectPath, "scripts", script));
  return hash.digest("hex");
}

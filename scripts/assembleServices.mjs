// Assembles the service packages that are outdated. They ship with the application. Runs on the project's Node.
import { spawnSync } from "node:child_process";
import { cpSync, existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { stripTypeScriptTypes } from "node:module";
import { basename, join } from "node:path";
import { copy, replacePath, remove } from "./replacePath.mjs";
import {
  createFingerprint,
  findFiles,
  findSharedModules,
  isTest,
  listOutdatedServices,
  listPackages,
  packagesPath,
  patchelfPath,
  projectPath,
  readDescription,
} from "./servicePackages.mjs";
import { serviceRecipes } from "./serviceRecipes.mjs";

for (const name of listOutdatedServices()) {
  console.log(`Assembling the package of ${name}…`);
  assemble(name);
}

/** The older packages go once the new one is in its place. */
function assemble(name) {
  const source = join(projectPath, "services", name);
  const files = findFiles(name);
  // The system lets no program with a right to the web's ports load such copies, and a new nginx needs somebody's password.
  const libraries = name === "nginx" ? [] : findLibraries(files);
  const fingerprint = createFingerprint(name, files, libraries);
  const manifest = JSON.parse(readFileSync(join(source, "package.json"), "utf8"));
  const binVersion = manifest.version ?? readVersion(name, files);
  // The application uses the package with the highest build, even if it knows one from another checkout.
  const version = `${binVersion}+${new Date().toISOString().replace(/\D/g, "").slice(0, 14)}`;
  const packageName = `${name}-${version}`;

  replacePath(join(packagesPath, packageName), (folder) => {
    cpSync(source, folder, { recursive: true, filter: (path) => !isTest(path) });
    for (const path of findSharedModules(name)) cpSync(path, join(folder, "lib", basename(path)));
    stripTypes(folder);
    for (const [place, path] of Object.entries(files)) copy(path, join(folder, place));
    if (libraries.length > 0) addLibraries(folder, files, libraries);
    serviceRecipes[name].finish?.(folder, binVersion);
    const description = { ...manifest, version, fingerprint, libraries };
    writeFileSync(join(folder, "package.json"), JSON.stringify(description, null, 2));
  });
  const lastingName = findSamePackage(name, packageName) ?? packageName;
  if (lastingName !== packageName) updateDescription(lastingName, { fingerprint, libraries });
  for (const entry of listPackages(name)) {
    if (entry !== lastingName) remove(join(packagesPath, entry));
  }
}

/**
 * Finds an earlier package that differs in nothing but its build. It stays: the application would take a new build for a new
 * program, and then nginx needs somebody's password.
 */
function findSamePackage(name, packageName) {
  const [version] = packageName.split("+");
  const ownLines = '^  "\\(version\\|fingerprint\\|libraries\\)":';
  return listPackages(name).find((entry) => {
    if (entry === packageName || !entry.startsWith(`${version}+`)) return false;
    return spawnSync("diff", ["-rqI", ownLines, entry, packageName], { cwd: packagesPath }).status === 0;
  });
}

function updateDescription(packageName, changes) {
  const path = join(packagesPath, packageName, "package.json");
  writeFileSync(path, JSON.stringify({ ...readDescription(path), ...changes }, null, 2));
}

function readVersion(name, files) {
  const [program, argument] = serviceRecipes[name].version;
  const { stdout, stderr } = spawnSync(files[program], [argument], { encoding: "utf8" });
  const [version] = /\d+\.\d+\.\d+/.exec(stdout + stderr) ?? [];
  if (!version) throw new Error(`${files[program]} does not tell its version.`);
  return version;
}

/** Lists the system's libraries that a package needs, unless this system lacks the tool that leads programs to copies. */
function findLibraries(files) {
  const users = Object.keys(files).flatMap((place) => (isProgram(place) || place.endsWith(".so") ? files[place] : []));
  if (users.length === 0 || !existsSync(patchelfPath)) return [];
  const { stdout } = spawnSync("ldd", users, { encoding: "utf8" });
  const paths = new Set(Array.from(stdout.matchAll(/ => (\/\S+)/g), ([, path]) => path));
  // The compilers' own libraries stay compatible, and those of the system's C library only work together.
  const lasting = /\/lib(c|m|dl|pthread|rt|resolv|util|gcc_s|stdc\+\+)\.so/;
  return [...paths].filter((path) => !lasting.test(path));
}

/**
 * Sites keep the programs that they were made with, but an upgrade of the system takes away libraries that only those have used.
 * Extensions look where their program does. Programs that it starts don't.
 */
function addLibraries(folder, files, libraries) {
  for (const path of libraries) copy(path, join(folder, "bin/linux/libraries", basename(path)));
  const programs = Object.keys(files).filter(isProgram);
  const options = ["--force-rpath", "--set-rpath", "$ORIGIN/libraries"];
  const { status, stderr } = spawnSync(patchelfPath, [...options, ...programs], { cwd: folder, encoding: "utf8" });
  if (status !== 0) throw new Error(`The programs can't be told where their libraries are: ${stderr}`);
}

function isProgram(place) {
  return /^bin\/linux\/[^/]+$/.test(place);
}

/** Converts TypeScript to JavaScript: nothing is compiled where packages run, and programs start twice as fast. */
function stripTypes(folder) {
  for (const entry of readdirSync(folder, { recursive: true })) {
    if (!entry.endsWith(".ts")) continue;
    const path = join(folder, entry);
    const code = stripTypeScriptTypes(readFileSync(path, "utf8")).replace(/from "(\.\.\/){3}app\/.*\//g, 'from "./');
    writeFileSync(path.replace(/ts$/, "js"), code.replace(/(from "\.[^"]+)\.ts"/g, '$1.js"'));
    rmSync(path);
  }
}

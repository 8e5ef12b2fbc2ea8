// Assembles the service packages that are outdated. They ship with the application. Runs on the project's Node.
import { spawnSync } from "node:child_process";
import { cpSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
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
  projectPath,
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
  const fingerprint = createFingerprint(name, files);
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
    serviceRecipes[name].finish?.(folder, binVersion);
    writeFileSync(join(folder, "package.json"), JSON.stringify({ ...manifest, version, fingerprint }, null, 2));
  });
  for (const entry of listPackages(name)) {
    if (entry !== packageName) remove(join(packagesPath, entry));
  }
}

function readVersion(name, files) {
  const [program, argument] = serviceRecipes[name].version;
  const { stdout, stderr } = spawnSync(files[program], [argument], { encoding: "utf8" });
  const [version] = /\d+\.\d+\.\d+/.exec(stdout + stderr) ?? [];
  if (!version) throw new Error(`${files[program]} does not tell its version.`);
  return version;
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

// Prepares the project for starting or testing: installs what is missing and builds what has changed.
// Runs on any Node, because the project's own Node is one of the packages that it installs.
import { spawnSync } from "node:child_process";
import { accessSync, constants, existsSync, readFileSync, utimesSync } from "node:fs";
import { basename, delimiter, dirname, join, relative } from "node:path";
import { fileURLToPath } from "node:url";
import { assembleAdminer } from "./assembleAdminer.mjs";
import { assembleBackupPrograms } from "./assembleBackupPrograms.mjs";
import { assembleComposer } from "./assembleComposer.mjs";
import { assembleCredits } from "./assembleCredits.mjs";
import { assembleWordPress } from "./assembleWordPress.mjs";
import { builds, isUpToDate } from "./builds.mjs";
import { installHeadlessShell, installPrograms, installUbuntuBrowser } from "./installPrograms.mjs";
import { remove, replacePath } from "./replacePath.mjs";
import { listOutdatedServices, projectPath } from "./servicePackages.mjs";

export { projectPath };
const at = (...parts) => join(projectPath, ...parts);
const windows = process.platform === "win32";

/** The Node that runs the application, whatever version the machine has. */
export const nodePath = at("node_modules", "node", "bin", windows ? "node.exe" : "node");

/**
 * Compiled code is cached here. Vite, npm and others would otherwise keep it in the system's folder for temporary files, where
 * another user of this machine can exchange it.
 */
const environment = { NODE_COMPILE_CACHE: at("build", "code-cache"), ...process.env };

/** The environment for all that the project runs. Its own programs come first. */
export const projectEnvironment = {
  ...environment,
  PATH: at("node_modules", ".bin") + delimiter + process.env.PATH,
};

function run(command, args, options = {}) {
  const defaults = { cwd: projectPath, env: environment, stdio: "inherit" };
  const { status, error } = spawnSync(command, args, { ...defaults, ...options });
  if (error || status !== 0)
    throw new Error(`${[command, ...args].join(" ")} failed${error ? `: ${error.message}` : ""}`);
}

function allows(access, path) {
  try {
    accessSync(path, access);
    return true;
  } catch {
    return false;
  }
}

/** Whether node_modules matches the lock file. Optional packages, such as those for other systems, may be missing. */
function packagesAreInstalled() {
  try {
    const read = (path) => JSON.parse(readFileSync(at(path), "utf8")).packages;
    const installed = read("node_modules/.package-lock.json");
    return (
      existsSync(nodePath) &&
      Object.entries(read("package-lock.json")).every(
        ([path, { version, optional }]) =>
          path === "" || (installed[path] ? installed[path].version === version : optional),
      )
    );
  } catch {
    return false;
  }
}

export function installPackages() {
  if (packagesAreInstalled()) return;
  if (!process.allowedNodeEnvironmentFlags.has("--import")) {
    console.error(`Please install Node 18.18 or later. Yours is ${process.version}.`);
    process.exit(1);
  }
  console.log("Installing packages…");
  runNpm("ci", "--ignore-scripts", "--no-audit", "--no-fund");
  // Node itself is downloaded by its package's script. Other scripts would only compile things that nothing needs.
  runNpm("rebuild", "node");
}

function runNpm(...args) {
  args.push("--loglevel", "error");
  // npm leaves out what doesn't suit the Node that it runs on itself, such as the one of Debian 12.
  const { version } = JSON.parse(readFileSync(at("package-lock.json"), "utf8")).packages["node_modules/node"];
  const pretence = `data:text/javascript,Object.defineProperty(process,'version',{value:'v${version}'})`;
  const env = { ...environment, NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ""} --import=${pretence}` };
  // Use the npm that runs this script, but not its Node: that may be the project's own, which npm removes first.
  const npm = process.env.npm_execpath;
  if (npm?.endsWith(".js")) run("node", [npm, ...args], { env });
  else run(windows ? "npm.cmd" : "npm", args, { env, shell: windows });
}

/** Runs in its own process, because it needs the project's Node. */
function assembleServices() {
  if (listOutdatedServices().length === 0) return;
  run(nodePath, ["--disable-warning=ExperimentalWarning", at("scripts", "assembleServices.mjs")]);
}

/** Builds a part of the application again if its sources have changed. */
function build(name) {
  const { config, file } = builds[name];
  if (isUpToDate(builds[name])) return;
  if (existsSync(at(file)) && !allows(constants.W_OK, at("build"))) {
    console.log(`Not built again, because the folder belongs to somebody else: ${name}`);
    return;
  }
  console.log(`Building the ${name}…`);
  const startedAt = new Date();
  const vite = [at("node_modules", "vite", "bin", "vite.js"), "build", "--config", config, "--logLevel", "warn"];
  replacePath(dirname(at(file)), (folder) => {
    run(nodePath, [...vite, "--outDir", folder]);
    // What changes during the build may not be in it.
    utimesSync(join(folder, basename(file)), startedAt, startedAt);
  });
}

/** @param {{ forTests?: boolean }} options */
export function prepare({ forTests = false } = {}) {
  installPackages();
  const browser = installUbuntuBrowser({ forTests, nodePath });
  if (browser) projectEnvironment.ORVEL_BROWSER = process.env.ORVEL_BROWSER = browser;
  installPrograms({ forTests });
  if (forTests) installHeadlessShell();
  assembleServices();
  assembleWordPress();
  assembleComposer();
  assembleBackupPrograms();
  // Earlier set-ups have made copies of the system's programs, which would come before them and grow old.
  remove(at("extraResources", "bin", "rsync", "linux"));
  assembleAdminer();
  assembleCredits();
  build("windows");
  build("main process");
}

if (process.argv[1] && relative(process.argv[1], fileURLToPath(import.meta.url)) === "") {
  prepare({ forTests: process.argv.includes("--for-tests") });
}

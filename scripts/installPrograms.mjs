// Installs the programs that the application takes from the system, and says what doesn't work without the others. Runs
// before every start, so it starts no program unless one is missing.
import { spawnSync } from "node:child_process";
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { delimiter, dirname, join } from "node:path";
import { listMissingAdminer } from "./assembleAdminer.mjs";
import { listMissingBackupPrograms } from "./assembleBackupPrograms.mjs";
import { listMissingComposer } from "./assembleComposer.mjs";
import { listMissingWordPress } from "./assembleWordPress.mjs";
import { listMissingPrograms, projectPath, readDescription } from "./servicePackages.mjs";

/**
 * Debian packages that only help together, and what is lost without them.
 * @typedef {{ packages: string[], loss: string }} Need
 */

const browserNames = JSON.parse(readFileSync(join(projectPath, "app", "shell", "main", "browserNames.json"), "utf8"));

/** Programs by their names on the path. */
const programs = [
  {
    names: browserNames,
    package: "chromium",
    loss: "Orvel has no window of its own. Google Chrome, Microsoft Edge or Brave would do, too",
  },
  { names: ["certutil"], package: "libnss3-tools", loss: "browsers warn of the certificates of sites" },
  { names: ["xdg-open"], package: "xdg-utils", loss: "nothing opens in your browser" },
  { names: ["ps"], package: "procps", loss: "nobody sees how busy sites are" },
  {
    names: ["patchelf"],
    package: "patchelf",
    loss: "today's sites may stop working with the next upgrade of the system",
  },
  { names: ["pkexec"], package: "pkexec", loss: "ordinary users have no domains for their sites" },
  { names: ["setcap"], package: "libcap2-bin", loss: "ordinary users have no domains for their sites" },
  { names: ["ssh"], package: "openssh-client", loss: "nothing can be pushed or pulled" },
  { names: ["rsync"], package: "rsync", loss: "nothing can be pushed or pulled" },
];
const testPrograms = [
  { names: ["Xvfb"], package: "xvfb" },
  ...["curl", "python3", "unzip", "zip"].map((name) => ({ names: [name], package: name })),
].map((program) => ({ ...program, loss: "some tests fail" }));

const isRoot = () => process.getuid?.() === 0;
const refusedPath = join(projectPath, "build", "refused-programs");
const wantedPath = join(projectPath, "build", "wanted-programs.json");

/** Also tells what is missing afterwards. */
export function installPrograms({ forTests }) {
  if (process.platform !== "linux") return;
  const missing = listMissing(forTests);
  if (missing.length === 0) return;
  if (!isOnPath("apt-get")) {
    console.error(`Please install with your system's package manager: ${listPackages(missing).join(", ")}`);
    return;
  }
  const wanted = listWanted(missing);
  if (wanted.length > 0) {
    if (!mayInstall(wanted, `apt-get install ${wanted.join(" ")}`)) return;
    runAsRoot("apt-get", "-qq", "update");
    install(listPackages(findInstallable(listMissing(forTests))));
  }
  const list = new Intl.ListFormat("en");
  for (const { packages, loss } of listMissing(forTests)) console.error(`Without ${list.format(packages)}, ${loss}.`);
}

/** @returns {Need[]} */
function listMissing(forTests) {
  const missing = [...programs, ...(forTests ? testPrograms : [])].filter(
    ({ names, package: name }) => !names.some(isOnPath) && !(name === "chromium" && process.env.ORVEL_BROWSER),
  );
  return [
    ...missing.map(({ package: name, loss }) => ({ packages: [name], loss })),
    { packages: listMissingPrograms("nginx"), loss: "no site has its domain" },
    { packages: listMissingPrograms("apache"), loss: "no site runs on Apache" },
    { packages: listMissingPrograms("php"), loss: "no site runs" },
    { packages: listMissingPrograms("mariadb"), loss: "no site runs" },
    { packages: listMissingWordPress(), loss: "new sites wait for a download of WordPress" },
    { packages: listMissingComposer(), loss: "the shells of sites lack a command" },
    ...listMissingBackupPrograms().map((name) => ({ packages: [name], loss: "there are no backups" })),
    { packages: listMissingAdminer(), loss: "no tool opens the databases of sites" },
  ].filter(({ packages }) => packages.length > 0);
}

const listPackages = (needs) => needs.flatMap(({ packages }) => packages);

/** Nobody is asked for a password in vain. The answer takes a second, so it is kept until the system has other packages. */
function listWanted(needs) {
  const lists = "/var/lib/apt/lists";
  // A new system knows no packages before the first update.
  if (!existsSync(lists) || !readdirSync(lists).some((name) => name.includes("_Packages"))) return listPackages(needs);
  const times = [lists, "/var/lib/dpkg/status"].map((path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs);
  const question = [...times, ...listPackages(needs)].join(" ");
  const known = readDescription(wantedPath);
  if (known.question === question) return known.wanted;
  const wanted = listPackages(findInstallable(needs));
  note(wantedPath, JSON.stringify({ question, wanted }));
  return wanted;
}

/** One package that can't be had, or not together with the others, keeps none of them away. */
function findInstallable(needs) {
  if (canInstall(listPackages(needs))) return needs;
  if (needs.length === 1) return [];
  const found = [];
  for (const need of needs) if (canInstall(listPackages([...found, need]))) found.push(need);
  return found;
}

/** Also waits for updates that the system may be installing. */
const installOptions = "-qq install -y --no-install-recommends --no-remove -o DPkg::Lock::Timeout=300".split(" ");

/** Whether there is something to install, and nothing that people have would have to go for it. */
function canInstall(names) {
  const args = [...installOptions, "--simulate", ...names];
  const { status, stdout } = spawnSync("apt-get", args, { encoding: "utf8" });
  return status === 0 && /^Inst /m.test(stdout);
}

function install(names) {
  if (names.length === 0) return;
  const known = listSystemServers();
  runAsRoot("apt-get", ...installOptions, ...names);
  // Debian starts the servers that it installs, now and at every boot. Sites start their own and need the web's ports.
  for (const name of listSystemServers().filter((each) => !known.includes(each))) {
    if (!runAsRoot("service", name, "stop") || !runAsRoot("update-rc.d", name, "disable"))
      console.error(`The system's own ${name} may hold the ports that sites need.`);
  }
}

/** The web servers that the system would run itself. */
function listSystemServers() {
  const folder = "/etc/init.d";
  // New containers lack it.
  if (!existsSync(folder)) return [];
  return readdirSync(folder).filter((name) => /^(apache2|nginx|php.*-fpm)$/.test(name));
}

/**
 * Says what will be installed, and asks for a password if need be, but not at every start if somebody can't or won't install the
 * same programs. Each use of `sudo` that fails is reported to the administrator.
 */
function mayInstall(names, command) {
  const refused = existsSync(refusedPath) ? readFileSync(refusedPath, "utf8").split("\n") : [];
  if (isRoot() || !names.every((name) => refused.includes(name))) {
    console.log(`Installing ${names.join(", ")}…`);
    if (runAsRoot("true")) return true;
    // Without a terminal, nobody was asked.
    if (process.stdin.isTTY) note(refusedPath, [...new Set([...refused, ...names])].join("\n"));
  }
  console.error(`Not installed. An administrator can do that with: sudo ${command}`);
  return false;
}

function note(path, text) {
  try {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
  } catch {
    // The project may belong to somebody else. The next start finds out again, then.
  }
}

/** Tells whether that worked. The program says what went wrong. */
function runAsRoot(...command) {
  // `sudo` doesn't pass on the environment.
  const args = ["DEBIAN_FRONTEND=noninteractive", ...command];
  const [program, ...rest] = isRoot() ? ["env", ...args] : ["sudo", "env", ...args];
  return spawnSync(program, rest, { stdio: ["inherit", "ignore", "inherit"] }).status === 0;
}

/**
 * Ubuntu has Chromium only as a snap. That shows windows, but doesn't run in containers and reaches too little for tests. They get
 * the browser of Playwright, which in turn shows no windows on Ubuntu's desktops, where its sandbox is forbidden.
 * @returns {string | undefined} The path of the browser, which may not be found otherwise.
 */
export function installUbuntuBrowser({ forTests, nodePath }) {
  // What Ubuntu calls `chromium-browser` only leads to the snap.
  const hasOther = browserNames.some((name) => name !== "chromium-browser" && canRun(join("/usr/bin", name)));
  const release = "/etc/os-release";
  if (process.env.ORVEL_BROWSER || hasOther || !existsSync(release)) return;
  if (!/^ID=ubuntu$/m.test(readFileSync(release, "utf8"))) return;
  if (!forTests && existsSync("/run/snapd.socket")) {
    const snap = "/snap/bin/chromium";
    if (canRun(snap)) return snap;
    const command = ["snap", "install", "chromium"];
    return mayInstall(["chromium"], command.join(" ")) && runAsRoot(...command) ? snap : undefined;
  }
  return installPlaywrightBrowser(nodePath);
}

function installPlaywrightBrowser(nodePath) {
  // Playwright takes half a second to tell the path. npm removes this note together with the version that it is true for.
  const notePath = join(projectPath, "node_modules", "playwright-core", "browser-path");
  const known = existsSync(notePath) ? readFileSync(notePath, "utf8") : "";
  if (canRun(known)) return known;
  const getPath = "require('playwright-core').chromium.executablePath()";
  const path = spawnSync(nodePath, ["-p", getPath], { cwd: projectPath, encoding: "utf8" }).stdout.trim();
  if (!canRun(path)) {
    const program = join(projectPath, "node_modules", "playwright-core", "cli.js");
    const playwright = (stdio, ...args) =>
      spawnSync(nodePath, [program, ...args, "chromium"], { encoding: "utf8", stdio });
    installLibraries((errors) => playwright(["ignore", "pipe", errors], "install-deps", "--dry-run"));
    console.log("Installing the browser of Playwright…");
    playwright(["inherit", "ignore", "inherit"], "install", "--no-shell");
    if (!canRun(path)) return;
  }
  note(notePath, path);
  return path;
}

/** Playwright would also do that itself, but ask for a password at every start, and remove what is in the way. */
function installLibraries(listMissingLibraries) {
  if (listMissingLibraries("ignore").status === 0) return;
  if (!mayInstall(["libraries for the browser of Playwright"], "npx playwright-core install-deps chromium")) return;
  runAsRoot("apt-get", "-qq", "update");
  install(Array.from(listMissingLibraries("inherit").stdout.matchAll(/^ {2}(\S+)$/gm), ([, name]) => name));
}

/**
 * Tests are quicker in a browser without the parts for a screen, but do without it. So it is worth nobody's password, and comes by
 * itself: it fits only one version of the browser, and not every relative of Debian has it.
 */
export function installHeadlessShell() {
  const name = "chromium-headless-shell";
  const works = (command, ...args) => spawnSync(command, args, { stdio: "ignore" }).status === 0;
  if (process.platform !== "linux" || isOnPath(name) || !works("apt-cache", "show", name)) return;
  // Trying takes ten times as long as the rest.
  if (!(isRoot() || works("sudo", "-n", "true")) || !canInstall([name])) return;
  console.log(`Installing ${name}…`);
  install([name]);
}

function isOnPath(name) {
  // Ordinary users often lack the last folder on their path.
  const folders = [...(process.env.PATH ?? "").split(delimiter), "/usr/sbin"];
  return folders.some((folder) => canRun(join(folder, name)));
}

function canRun(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

import { existsSync, readFileSync } from "node:fs";
import { chmod, mkdir, readdir, rename, rm } from "node:fs/promises";
import { connect } from "node:net";
import { basename, dirname, join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { execFilePromise, registerVuzererorService, VuzererorService } from "@gettarnwell/orvel/main";

const packagePath = join(import.meta.dirname, "..");
const [, binVersion = ""] = /-([\d.]+)/.exec(basename(packagePath)) ?? [];
const programsPath = join(packagePath, "bin", "linux");
const programs = ["mysqld", "mysql", "mysqldump", "mysqlcheck", "mysqladmin"];

const startTimeoutMs = 60_000;

class MariaDb extends VuzererorService {
  readonly serviceName = "mariadb";
  readonly label = "MariaDB";
  readonly binVersion = binVersion;

  override get bins() {
    return { linux: Object.fromEntries(programs.map((name) => [name, join(programsPath, name)])) };
  }

  override get $PATHs() {
    return { linux: programsPath };
  }

  override get configTemplatePath() {
    return join(packagePath, "conf");
  }

  override get requiredPorts() {
    return { MYSQL: 1 };
  }

  override get socket() {
    return join(this.runPath, "mysqld.sock");
  }

  override get configVariables() {
    return {
      isRoot: process.getuid?.() === 0,
      port: this.port,
      run: escapeText(this.runPath),
      logs: escapeText(this.logsPath),
      socket: escapeText(this.socket),
      dataFolder: escapeText(this.#dataFolder),
      share: escapeText(join(programsPath, "share")),
    };
  }

  /** Gives a new site its database `local`. What a site has already is left alone. */
  override async preprovision(): Promise<void> {
    const folder = this.#dataFolder;
    if (existsSync(folder) && (await readdir(folder)).length > 0) return;
    const unfinished = `${folder}.new`;
    await rm(unfinished, { recursive: true, force: true });
    await mkdir(dirname(folder), { recursive: true });
    // Several times as fast as Node's own copy, and a person waits for it.
    await execFilePromise("cp", ["-R", join(packagePath, "data"), unfinished]);
    await chmod(unfinished, 0o700);
    await rename(unfinished, folder);
  }

  override start() {
    const configuration = join(this.configPath, "my.cnf");
    // Not in the template, of which sites keep old copies. What people have set in theirs counts.
    const ownSettings = readFileSync(configuration, "utf8").replaceAll("_", "-");
    const options = Object.entries({
      "init-file": join(import.meta.dirname, "accounts.sql"),
      // No statement of a dump can write a page or a program elsewhere. Nothing is run or read from here.
      "secure-file-priv": this.runPath,
    }).flatMap(([name, value]) => (ownSettings.includes(`\n${name}`) ? [] : `--${name}=${value}`));
    // With names, whoever comes by the port would count as the `root` of the socket.
    const args = [`--defaults-file=${configuration}`, "--skip-name-resolve", ...options];
    return [{ name: "mysqld", binPath: this.bin!.mysqld!, args, env: {} }];
  }

  async waitForDB(): Promise<boolean> {
    const end = Date.now() + startTimeoutMs;
    while (!(await isGreeted(this.socket))) {
      if (Date.now() > end) return false;
      await setTimeout(20);
    }
    return true;
  }

  /** MySQL and MariaDB share the place, by which the application knows what a site has. */
  get #dataFolder(): string {
    return join(this._site.paths.runData, "mysql", "data");
  }
}

/** A server that takes connections greets first. */
function isGreeted(socketPath: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(socketPath);
    const finish = (isReady: boolean) => {
      resolve(isReady);
      socket.destroy();
    };
    socket.setTimeout(1000, () => finish(false));
    // Behind the length and the number of the packet stands whether it is an error.
    socket.on("data", (packet) => finish(packet[4] !== 0xff));
    socket.on("error", () => finish(false));
    socket.on("close", () => finish(false));
  });
}

/** For text within double quotes. */
function escapeText(text: string): string {
  return text.replace(/[\\"]/g, "\\$&");
}

const register = () => registerVuzererorService(MariaDb, "mariadb", binVersion);
export { register as "module.exports" };

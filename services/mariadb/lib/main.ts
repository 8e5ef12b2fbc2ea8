import { chmodSync, existsSync, readFileSync } from "node:fs";
import { chmod, mkdir, readdir, rename, rm } from "node:fs/promises";
import { connect } from "node:net";
import { basename, dirname, join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { execFilePromise, registerVuzererorService, VuzererorService } from "@gettarnwell/orvel/main";

const packagePath = join(import.meta.dirname, "..");
const [, binVersion = ""] = /-([\d.]+)/.exec(basename(packagePath)) ?? [];
const programsPath = join(packagePath, "bin", "linux");
const programs = ["mysqld", "mysql", "mysqldump", "mysqlcheck", "mysqladmin", "mysql_upgrade"];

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

  /** Creates the database `local` for a new site. Existing data is left alone. */
  override async preprovision(): Promise<void> {
    const folder = this.#dataFolder;
    if (existsSync(folder) && (await readdir(folder)).length > 0) return;
    const unfinished = `${folder}.new`;
    await rm(unfinished, { recursive: true, force: true });
    await mkdir(dirname(folder), { recursive: true });
    // `cp` is several times as fast as Node's own copy, and the user is waiting.
    await execFilePromise("cp", ["-R", join(packagePath, "data"), unfinished]);
    await chmod(unfinished, 0o700);
    await rename(unfinished, folder);
  }

  override start() {
    // Everyone may connect to the server's socket, and knows the password.
    chmodSync(this.runPath, 0o700);
    const configuration = join(this.configPath, "my.cnf");
    // These options aren't in the template, because sites keep old copies of it. What users have set in theirs wins.
    const ownSettings = readFileSync(configuration, "utf8").replaceAll("_", "-");
    const options = Object.entries({
      "init-file": join(import.meta.dirname, "accounts.sql"),
      // Stops statements of a dump from writing pages or programs elsewhere. Nothing in this folder is run or read.
      "secure-file-priv": this.runPath,
      "symbolic-links": "0",
      // Newer versions would choose collations that neither MySQL nor older ones know, so these couldn't read the site's dumps.
      ...(Number.parseFloat(binVersion) >= 11.4 && { "character-set-collations": "" }),
    }).flatMap(([name, value]) => (ownSettings.includes(`\n${name}`) ? [] : `--${name}=${value}`));
    // With name resolution, connections through the port would count as the `root` account of the socket.
    const args = [`--defaults-file=${configuration}`, "--skip-name-resolve", ...options];
    return [{ name: "mysqld", binPath: this.bin!.mysqld!, args, env: {} }];
  }

  /** Brings the server's own tables into the form of this version. */
  override async provision(): Promise<void> {
    const madeBy = join(this.#dataFolder, "mysql_upgrade_info");
    if (existsSync(madeBy) && readFileSync(madeBy, "utf8").startsWith(binVersion)) return;
    // It would be ended if it named each table of a large network.
    const args = [`--defaults-file=${join(this.configPath, "my.cnf")}`, "--silent"];
    await execFilePromise(this.bin!.mysql_upgrade!, args).catch(
      // Sites work with those of an older version.
      (error: unknown) => this._logger.warn("The server's own tables were not upgraded.", { error }),
    );
  }

  async waitForDB(): Promise<boolean> {
    const end = Date.now() + startTimeoutMs;
    // The server makes this file shortly before it answers. A look at it costs less than an attempt to connect.
    while (!existsSync(this.socket) || !(await isGreeted(this.socket))) {
      if (Date.now() > end) return false;
      await setTimeout(5);
    }
    return true;
  }

  /** MySQL and MariaDB use the same folder. The application looks there to find out what data a site has. */
  get #dataFolder(): string {
    return join(this._site.paths.runData, "mysql", "data");
  }
}

/** Checks for the greeting that a server sends once it accepts connections. */
function isGreeted(socketPath: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(socketPath);
    const finish = (isReady: boolean) => {
      resolve(isReady);
      socket.destroy();
    };
    socket.setTimeout(1000, () => finish(false));
    // The byte after the packet's length and number says whether it is an error.
    socket.on("data", (packet) => finish(packet[4] !== 0xff));
    socket.on("error", () => finish(false));
    socket.on("close", () => finish(false));
  });
}

/** Escapes text for double quotes. */
function escapeText(text: string): string {
  return text.replace(/[\\"]/g, "\\$&");
}

const register = () => registerVuzererorService(MariaDb, "mariadb", binVersion);
export { register as "module.exports" };

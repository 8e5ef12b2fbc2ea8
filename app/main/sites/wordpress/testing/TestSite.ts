/*
 * Runs a real PHP web server and a real MariaDB server for tests, on a site of its own in a
 * temporary folder. `TestSite.start` makes the folder, points the process's shared paths to it,
 * builds the site record and starts both servers. A test then sends requests with `ask`, which
 * reach PHP on a free local port. The database is reached through a socket file in the site's run
 * folder, never over the network. When the object is disposed of, the servers must end before the
 * folder is deleted.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { cp, mkdir, mkdtemp, readdir, rm, writeFile } from "node:fs/promises";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { request } from "undici";
import { findFreePorts } from "../../../../../test/support/findFreePorts.ts";
import { Site } from "../../../../shared/models/Site.ts";
import { processContext } from "../../../../shared/processContext.ts";
import type { SiteJSON } from "../../../../shared/types/SiteJSON.ts";
import { VuzererorService } from "../../servicePackages/VuzererorService.ts";
import { VuzererorServicesService } from "../../servicePackages/VuzererorServicesService.ts";

/**
 * Five levels up from this folder is the one that holds `app`, so moving this module breaks the
 * path.
 */
const resourcesPath = join(import.meta.dirname, "../../../../../extraResources");

/** The folder with the programs of a package that ships. */
async function findPrograms(name: string): Promise<string> {
  // The hyphen belongs to the search: `php` finds a folder such as `php-8.2.0` but not
  // `phpextra-1`. If none fits, `found` is undefined and `join` throws.
  const packages = join(resourcesPath, "vuzereror-services");
  const [found] = (await readdir(packages)).filter((entry) => entry.startsWith(`${name}-`));
  return join(packages, found!, "bin", "linux");
}

/**
 * Both lookups run while the module loads, so a missing package already fails the import, before
 * any test starts.
 */
const phpPath = await findPrograms("php");
const databasePath = await findPrograms("mariadb");

class Php extends VuzererorService {
  readonly serviceName = "php";
  readonly label = "PHP";
  readonly binVersion = "8.2.0";
  override get bins() {
    return { linux: { php: join(phpPath, "php") } };
  }
  override get env() {
    return { PHP_INI_SCAN_DIR: join(phpPath, "conf.d"), ORVEL_PHP_EXTENSIONS: join(phpPath, "extensions") };
  }
}

class Database extends VuzererorService {
  readonly serviceName = "mariadb";
  readonly label = "MariaDB";
  readonly binVersion = "10.11.0";
  override get bins() {
    return { linux: { mysql: join(databasePath, "mysql") } };
  }
  /**
   * The server's options, the client settings, PHP's settings and the wait for readiness all take
   * the socket's path from here, so they can't disagree.
   */
  override get socket() {
    return join(this._site.paths.runData, "db.sock");
  }
  async waitForDB() {
    // Each try opens a new connection. A socket file that does not exist yet counts as not ready,
    // and the next try follows 20 ms later.
    while (!(await isGreeted(this.socket))) await delay(20);
    return true;
  }
}

/** A site without WordPress, whose empty database runs and whose PHP answers at its domain. */
export class TestSite {
  readonly site: Site;
  readonly folder: string;
  readonly vuzererorServices = new VuzererorServicesService();
  readonly #port: number;
  /**
   * In the order of their start: the database, then PHP. They are stopped in the same order.
   */
  readonly #servers: ChildProcess[] = [];

  private constructor(site: Site, folder: string, port: number) {
    this.site = site;
    this.folder = folder;
    this.#port = port;
  }

  static async start(record: Partial<SiteJSON> = {}): Promise<TestSite> {
    // The prefix contains spaces, so paths in this folder need the quotes they get in the settings
    // files below.
    const folder = await mkdtemp(join(tmpdir(), "orvel wp "));
    // These paths belong to the whole process, so a second start in it redirects them to its own
    // folder.
    processContext.shellPaths = { appPath: folder, resourcesPath, userDataPath: folder };
    processContext.homePath = folder;
    // What the caller passes comes last and replaces whole fields: a record with `services` has to
    // name both PHP and MariaDB itself.
    const site = new Site({
      id: "shop",
      name: 'Ann\'s "Shop" & <Café>',
      domain: "shop.test",
      path: join(folder, "shop"),
      mysql: { database: "local", user: "root", password: "vkqz" },
      services: {
        php: { name: "php", version: "8.2.0", role: "php" },
        mariadb: { name: "mariadb", version: "10.11.0", role: "db" },
      },
      ...record,
    });
    const [port] = await findFreePorts(1);
    const started = new TestSite(site, folder, port!);
    await started.#startServers();
    return started;
  }

  /** Asks the web server as a browser would that knows all domains. Data is sent like that of a form. */
  ask(url: string, form?: Record<string, string>): ReturnType<typeof request> {
    const { host, pathname } = new URL(url);
    return request(`http://127.0.0.1:${this.#port}${pathname}`, {
      method: form ? "POST" : "GET",
      headers: { host, ...(form && { "content-type": "application/x-www-form-urlencoded" }) },
      body: form && new URLSearchParams(form).toString(),
    });
  }

  async [Symbol.asyncDispose](): Promise<void> {
    // Waiting for the exit matters, because a server that still runs could write to the folder
    // while it is being deleted.
    for (const server of this.#servers) {
      server.kill();
      await once(server, "exit");
    }
    await rm(this.folder, { recursive: true });
  }

  async #startServers(): Promise<void> {
    this.vuzererorServices.registerService(Php, "php", "8.2.0");
    this.vuzererorServices.registerService(Database, "mariadb", "10.11.0");
    const php = this.vuzererorServices.getSiteService(this.site, "php")!;
    const database = this.vuzererorServices.getSiteService(this.site, "mariadb") as Database;
    const { runData, webRoot } = this.site.paths;
    // The settings files are written into the first two folders, and PHP serves the third, so they
    // have to exist beforehand.
    for (const path of [php.configPath, database.configPath, webRoot]) await mkdir(path, { recursive: true });

    // The server gets a copy of the package's data folder, two levels above the programs, so that
    // tests don't change the original.
    const dataPath = join(runData, "data");
    await cp(join(databasePath, "..", "..", "data"), dataPath, { recursive: true });
    await writeFile(
      join(database.configPath, "my.cnf"),
      `[client]\nuser=root\npassword=vkqz\nsocket="${database.socket}"`,
    );
    // MariaDB accepts `--no-defaults` only as its first option; it keeps settings of the machine
    // out. As root, the server refuses to run unless the user is named outright.
    const options = [
      "--no-defaults",
      "--skip-networking",
      `--datadir=${dataPath}`,
      // A server that starts clears it of all temporary tables.
      `--tmpdir=${runData}`,
      `--socket=${database.socket}`,
      `--pid-file=${join(runData, "pid")}`,
      `--lc-messages-dir=${join(databasePath, "share")}`,
      "--max-allowed-packet=256M",
      ...(process.getuid!() === 0 ? ["--user=root"] : []),
    ];
    this.#servers.push(spawn(join(databasePath, "mysqld"), options, { stdio: "ignore" }));

    // Mail that PHP sends is appended to the file `mails` in the test's folder, where a test can
    // read it, and goes nowhere else.
    const settings = [
      "memory_limit = 64M",
      `mysqli.default_socket = "${database.socket}"`,
      `sendmail_path = "cat >> '${join(this.folder, "mails")}'"`,
    ];
    await writeFile(join(php.configPath, "php.ini"), settings.join("\n"));
    // This replaces the environment instead of adding to it. `PHPRC` leads PHP to the `php.ini`
    // just written, and `PATH` lets the mail command find `cat`.
    const env = { ...php.env, PHPRC: php.configPath, PATH: process.env.PATH };
    const args = ["-S", `127.0.0.1:${this.#port}`, "-t", webRoot];
    this.#servers.push(spawn(php.bin!.php!, args, { env, stdio: "ignore" }));
    await database.waitForDB();
  }
}

/** The server speaks first, as soon as it is ready. Before that it would not end when it is told to. */
async function isGreeted(socketPath: string): Promise<boolean> {
  const socket = connect(socketPath);
  // `once` rejects when the socket reports an error, such as a refused connection, and that
  // becomes false here.
  const isReady = await once(socket, "data").then(
    () => true,
    () => false,
  );
  socket.destroy();
  return isReady;
}

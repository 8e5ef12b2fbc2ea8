// What goes into the service packages besides their sources in `services/`: programs of this system, and files of this
// project.
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { fileURLToPath } from "node:url";

/**
 * @typedef {object} Recipe
 * @property {string[]} [debianPackages] The packages with the files that aren't the project's own.
 * @property {() => Record<string, string>} listFiles Returns files and folders by their places in the package. If this
 * system lacks some, it throws or returns paths that don't exist.
 * @property {[program: string, argument: string]} [version] The program that prints the version, by its place in the
 * package. Without it, the version is in the package's `package.json`.
 * @property {(folder: string, version: string) => void} [finish] Adds files that have to be generated.
 */

const fromProject = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));

/** @type {Record<string, Recipe>} */
export const serviceRecipes = {
  nginx: {
    debianPackages: ["nginx"],
    listFiles: () => ({
      "bin/linux/nginx": "/usr/sbin/nginx",
      "conf/mime.types": "/etc/nginx/mime.types",
    }),
    version: ["bin/linux/nginx", "-v"],
  },
  apache: {
    debianPackages: ["apache2-bin", "media-types"],
    listFiles: listApacheFiles,
    version: ["bin/linux/httpd", "-v"],
  },
  php: {
    debianPackages: ["cli", "curl", "fpm", "gd", "intl", "mbstring", "mysql", "xdebug", "xml", "zip"].map(
      (name) => `php-${name}`,
    ),
    listFiles: listPhpFiles,
    version: ["bin/linux/php", "--version"],
    finish: enablePhpExtensions,
  },
  mariadb: {
    debianPackages: ["mariadb-server-core", "mariadb-client"],
    listFiles: () => ({
      "bin/linux/mysqld": "/usr/sbin/mariadbd",
      "bin/linux/mysql": "/usr/bin/mariadb",
      "bin/linux/mysqladmin": "/usr/bin/mariadb-admin",
      "bin/linux/mysqlcheck": "/usr/bin/mariadb-check",
      "bin/linux/mysqldump": "/usr/bin/mariadb-dump",
      "bin/linux/mysql_upgrade": "/usr/bin/mariadb-upgrade",
      "bin/linux/share/charsets": join(findDatabaseShare(), "charsets"),
      "bin/linux/share/english": join(findDatabaseShare(), "english"),
    }),
    version: ["bin/linux/mysqld", "--version"],
    finish(folder, version) {
      // `mysql_upgrade` looks for these beside itself.
      symlinkSync("mysql", join(folder, "bin/linux/mariadb"));
      symlinkSync("mysqlcheck", join(folder, "bin/linux/mariadb-check"));
      createDatabase(folder, version);
    },
  },
  mailpit: {
    listFiles: () => ({
      "node_modules/postal-mime/package.json": fromProject("node_modules/postal-mime/package.json"),
      "node_modules/postal-mime/dist/esm": fromProject("node_modules/postal-mime/dist/esm"),
      "web/tokens.css": fromProject("app/renderer/_styles/tokens.css"),
      "web/icon.svg": fromProject("app/renderer/icon.svg"),
      "web/text.woff2": findFont("hanken-grotesk"),
      "web/code.woff2": findFont("geist-mono"),
    }),
  },
};

const findFont = (name) =>
  fromProject(`node_modules/@fontsource-variable/${name}/files/${name}-latin-wght-normal.woff2`);

/** Includes the modules that the configuration loads. */
function listApacheFiles() {
  const configuration = readFileSync(fromProject("services/apache/conf/httpd.conf.hbs"), "utf8");
  const modules = configuration.match(/mod_\w+\.so/g);
  return {
    "bin/linux/httpd": "/usr/sbin/apache2",
    "conf/mime.types": "/etc/mime.types",
    ...Object.fromEntries(modules.map((name) => [`bin/linux/modules/${name}`, `/usr/lib/apache2/modules/${name}`])),
  };
}

/** Lists the files of the newest PHP that has all extensions. Some systems have several versions. */
function listPhpFiles() {
  const versions = readdirSync("/usr/sbin")
    .flatMap((name) => /^php-fpm(\d+\.\d+)$/.exec(name)?.[1] ?? [])
    .sort((first, second) => second.localeCompare(first, "en", { numeric: true }));
  const extensions = versions.map(listPhpExtensions);
  const newest = extensions.findIndex(Boolean);
  if (newest < 0) throw new Error("No version of PHP has all extensions.");
  return {
    "bin/linux/php": `/usr/bin/php${versions[newest]}`,
    "bin/linux/php-fpm": `/usr/sbin/php-fpm${versions[newest]}`,
    ...Object.fromEntries(extensions[newest].map((path) => [`bin/linux/extensions/${basename(path)}`, path])),
  };
}

/** The number in the extensions' path isn't PHP's version, so look it up in the lists of installed files. */
function listPhpExtensions(version) {
  const packages = "common curl gd intl mbstring mysql opcache readline xdebug xml zip".split(" ");
  try {
    const lists = packages.map((name) => readFileSync(`/var/lib/dpkg/info/php${version}-${name}.list`, "utf8"));
    return lists.flatMap((list) => list.split("\n").filter((path) => path.endsWith(".so")));
  } catch {
    return undefined;
  }
}

/** Enables all extensions except those that a site's own configuration loads. */
function enablePhpExtensions(folder) {
  const names = readdirSync(join(folder, "bin/linux/extensions")).map((file) => basename(file, ".so"));
  // The other extensions need these to be loaded first.
  const first = ["mysqlnd", "pdo", "xml"];
  const others = names.filter((name) => ![...first, "opcache", "xdebug"].includes(name));
  const lines = [
    'extension_dir = "${ORVEL_PHP_EXTENSIONS}"',
    ...[...first, ...others].map((name) => `extension = ${name}`),
  ];
  mkdirSync(join(folder, "bin/linux/conf.d"));
  writeFileSync(join(folder, "bin/linux/conf.d/extensions.ini"), `${lines.join("\n")}\n`);
}

/** MariaDB has given its files its own name since version 11. */
const findDatabaseShare = () =>
  ["/usr/share/mariadb", "/usr/share/mysql"].find((path) => existsSync(join(path, "charsets")));

/** Creates the data of a new site in advance, because that takes seconds. New sites only copy it. */
function createDatabase(folder, version) {
  const data = join(folder, "data");
  mkdirSync(data);
  const share = findDatabaseShare();
  const own = basename(share);
  const tables = [
    `${own}_system_tables`,
    `${own}_performance_tables`,
    `${own}_system_tables_data`,
    "maria_add_gis_sp_bootstrap",
    `${own}_sys_schema`,
  ].map((name) => readFileSync(join(share, `${name}.sql`), "utf8"));
  const statements = [
    "CREATE DATABASE mysql;",
    "USE mysql;",
    "SET @auth_root_socket=NULL;",
    // These lines would create an account for this machine's name.
    ...tables
      .join("\n")
      .split("\n")
      .filter((line) => !line.includes("@current_hostname")),
    "CREATE DATABASE `local` COLLATE utf8mb4_general_ci;",
    "UPDATE mysql.global_priv SET Priv=JSON_SET(Priv,'$.plugin','mysql_native_password','$.authentication_string',PASSWORD('vkqz')) WHERE User='root';",
  ];
  const server = join(folder, "bin/linux/mysqld");
  const options = [
    "--no-defaults",
    "--bootstrap",
    `--datadir=${data}`,
    `--lc-messages-dir=${join(folder, "bin/linux/share")}`,
    "--character-set-server=utf8mb4",
    "--innodb-log-file-size=32M",
    ...(process.getuid() === 0 ? ["--user=root"] : []),
  ];
  // Whoever installs the package must be able to copy these files.
  const env = { UMASK: "0644", UMASK_DIR: "0755" };
  const { status, stderr } = spawnSync(server, options, { env, input: statements.join("\n"), encoding: "utf8" });
  if (status !== 0) throw new Error(`The database could not be made: ${stderr}`);
  // Says that the tables have this version and belong to a MariaDB.
  writeFileSync(join(data, "mysql_upgrade_info"), `${version}-MariaDB`);
}

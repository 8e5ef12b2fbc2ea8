import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { AddedSite } from "../test/support/addSite.ts";
import { openAt } from "../test/support/openAt.ts";
import type { Orvel } from "../test/support/startOrvel.ts";
import { findPrograms, startBareServers } from "./sites.ts";

// The steps to make a site in a terminal, in place of a site that the application has made and stopped.

export const resourcesPath = join(import.meta.dirname, "..", "extraResources");

export async function run(program: string, args: string[], env?: NodeJS.ProcessEnv): Promise<void> {
  const [code] = (await once(spawn(program, args, { env, stdio: ["ignore", "ignore", "inherit"] }), "exit")) as [
    number,
  ];
  if (code !== 0) throw new Error(`${program} ${args.join(" ")} has ended with ${code}.`);
}

/** Runs a client of a running site's database. `files` are its standard input and output, in this order. */
export function runClient(
  orvel: Orvel,
  { id }: AddedSite,
  program: string,
  args: string[],
  files: (number | "ignore")[] = [],
): void {
  const { status, stderr } = spawnSync(join(findPrograms(orvel, "mariadb"), program), args, {
    env: { MYSQL_HOME: join(orvel.userDataPath, "run", id, "conf", "mariadb") },
    stdio: [files[0] ?? "ignore", files[1] ?? "ignore", "pipe"],
    encoding: "utf8",
  });
  if (status !== 0) throw new Error(stderr);
}

/** Has a time limit, because another program may have taken the port. Then the site never gets ready. */
async function waitUntil(isReady: () => Promise<boolean>): Promise<void> {
  for (const endMs = performance.now() + 30_000; !(await isReady()); await delay(5)) {
    if (performance.now() > endMs) throw new Error("The site made by hand does not work.");
  }
}

/** Resolves when the first visitor sees the first page. */
export const openSite = ({ name, httpPort }: AddedSite) =>
  waitUntil(async () => {
    const page = await openAt(httpPort, `http://${name}.local/`).catch(() => undefined);
    return page?.text.includes("Hello world!") ?? false;
  });

const findConfig = (orvel: Orvel, { id }: AddedSite, serviceName: string) =>
  join(orvel.userDataPath, "run", id, "conf", serviceName);

/** Starts the servers of a site that has no data yet, with an empty database. Resolves when it takes connections. */
export async function startServers(orvel: Orvel, site: AddedSite): Promise<ChildProcess[]> {
  const runFolder = join(orvel.userDataPath, "run", site.id);
  const programs = findPrograms(orvel, "mariadb");
  await run("cp", ["-R", join(programs, "..", "..", "data"), join(runFolder, "mysql", "data")]);
  const { WEB, SMTP } = site.services.find(({ name }) => name === "mailpit")!.ports;
  const mails = join(runFolder, "mailpit", "mails");
  const mailArguments = ["serve", `--web-port=${WEB![0]}`, `--smtp-port=${SMTP![0]}`, `--folder=${mails}`];
  const mailpit = spawn(join(findPrograms(orvel, "mailpit"), "mailpit"), mailArguments, {
    env: { PATH: process.env.PATH, ORVEL_NODE: process.execPath },
    stdio: "ignore",
  });
  const servers = [...startBareServers(orvel, site.id), mailpit];
  const access = [`--defaults-file=${findConfig(orvel, site, "mariadb")}/my.cnf`, "--silent", "status"];
  await waitUntil(async () => {
    const [code] = await once(spawn(join(programs, "mysqladmin"), access), "exit");
    return code === 0;
  });
  return servers;
}

export async function endServers(servers: ChildProcess[]): Promise<void> {
  const running = servers.filter(({ exitCode }) => exitCode === null);
  const ends = running.map((server) => once(server, "exit"));
  for (const server of running) server.kill();
  await Promise.all(ends);
}

export function runWpCli(orvel: Orvel, site: AddedSite, ...args: string[]): Promise<void> {
  const php = findPrograms(orvel, "php");
  const env = {
    PATH: process.env.PATH,
    PHPRC: findConfig(orvel, site, "php"),
    PHP_INI_SCAN_DIR: join(php, "conf.d"),
    ORVEL_PHP_EXTENSIONS: join(php, "extensions"),
    ORVEL_WP_PASSWORD: btoa("bread"),
  };
  const wpCli = join(resourcesPath, "bin/wp-cli/wp-cli.phar");
  return run(join(php, "php"), [wpCli, `--path=${join(site.path, "app", "public")}`, ...args], env);
}

import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { closeSync, openSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { GraphQLConnectionInfo } from "../app/shared/globals.ts";
import { askOrvel } from "../test/support/askOrvel.ts";
import { createSite } from "../test/support/createSite.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { compareByTurns, median, timed, type Measurement } from "./Measurement.ts";

const runs = 7;

/** Returns "ready" once all three servers work. */
const page = `<?php echo (new mysqli("localhost", "root", "vkqz", "local"))->query("SELECT 'ready'")->fetch_row()[0];`;

/** About 100 MB, with large and small rows like those of a WordPress site. */
const content = `
  CREATE TABLE wp_posts (ID BIGINT PRIMARY KEY, post_date DATETIME, post_title TEXT, post_content LONGTEXT);
  INSERT INTO wp_posts SELECT seq, NOW(), CONCAT('Post ', seq),
    REPEAT(CONCAT('<p>It''s the ', seq, 'th post.</p>\\n'), 100) FROM seq_1_to_25000;
  CREATE TABLE wp_postmeta (meta_id BIGINT PRIMARY KEY, post_id BIGINT, meta_key VARCHAR(255), meta_value LONGTEXT);
  INSERT INTO wp_postmeta SELECT seq, seq DIV 10, '_wp_attachment_metadata', REPEAT(seq, 10) FROM seq_1_to_250000;`;

/** Starts the application and this many sites. */
async function startWithSites(count: number) {
  const orvel = await Orvel.start({ environment: { ORVELWP_LOG_LEVEL: "warn" } });
  await orvel.nextWindow();
  const ids = Array.from({ length: count }, (_, index) => `site${index}`);
  for (const id of ids) await createSite(orvel, id, { "index.php": page });
  const order = async (siteIds: string[]) => {
    const query = "mutation ($siteIds: [ID]!) { startSites(ids: $siteIds) { httpPort } }";
    return (await askOrvel<{ startSites: { httpPort: number }[] }>(orvel, query, { siteIds })).startSites;
  };
  const ports = (await order(ids)).map(({ httpPort }) => httpPort);
  /** Resolves when the sites answer and the application reports them as started. */
  const start = (siteIds: string[]) =>
    Promise.all([order(siteIds), ...siteIds.map((id) => whenReady(ports[ids.indexOf(id)]!))]);
  const stop = () => askOrvel(orvel, "mutation { stopAllSites }");
  return { orvel, ids, ports, order, start, stop };
}

async function whenReady(port: number): Promise<void> {
  const read = () => fetch(`http://127.0.0.1:${port}/`).then((response) => response.text());
  while ((await read().catch(() => "")) !== "ready") await delay(2);
}

export function findPrograms({ userDataPath }: Orvel, serviceName: string): string {
  const packages = join(userDataPath, "vuzereror-services");
  return join(
    packages,
    readdirSync(packages).find((name) => name.startsWith(`${serviceName}-`))!,
    "bin",
    "linux",
  );
}

/** Starts the same programs with the same configuration, as one would in a terminal. */
export function startBareServers(orvel: Orvel, siteId: string): ChildProcess[] {
  const runFolder = join(orvel.userDataPath, "run", siteId);
  const config = (name: string) => join(runFolder, "conf", name);
  const php = findPrograms(orvel, "php");
  const env = {
    PHPRC: config("php"),
    PHP_INI_SCAN_DIR: join(php, "conf.d"),
    ORVEL_PHP_EXTENSIONS: join(php, "extensions"),
  };
  const commands = [
    [join(findPrograms(orvel, "mariadb"), "mysqld"), `--defaults-file=${config("mariadb/my.cnf")}`],
    [join(findPrograms(orvel, "nginx"), "nginx"), "-c", config("nginx/nginx.conf"), "-p", join(runFolder, "nginx")],
    [join(php, "php-fpm"), "--nodaemonize", "--allow-to-run-as-root", "--fpm-config", config("php/php-fpm.conf")],
  ];
  return commands.map(([program, ...args]) => spawn(program!, args, { env, stdio: "ignore" }));
}

/** Alternates between a start by the application and one by hand. */
async function compareStarts(count: number) {
  const { orvel, ids, ports, start, stop } = await startWithSites(count);
  await using _ = orvel;
  await stop();
  return await compareByTurns(
    runs,
    async () => {
      const tookMs = await timed(() => start(ids));
      await stop();
      return tookMs;
    },
    async () => {
      let servers: ChildProcess[] = [];
      const tookMs = await timed(async () => {
        servers = ids.flatMap((id) => startBareServers(orvel, id));
        await Promise.all(ports.map(whenReady));
      });
      for (const server of servers) server.kill();
      await Promise.all(servers.map((server) => once(server, "exit")));
      return tookMs;
    },
  );
}

const siteStart: Measurement = {
  name: "Start of a site, against its bare servers",
  unit: "ms",
  limit: 1.25,
  measure: () => compareStarts(1),
};

/** Isn't compared with the start of one site, which would only tell how many processors the machine has. */
const tenSites: Measurement = {
  name: "Start of ten sites at once, against their bare servers",
  unit: "ms",
  limit: 1.25,
  measure: () => compareStarts(10),
};

/**
 * Asks like a window, again and again over the same connection. One long wait in a whole start is what people notice,
 * but each start has another one.
 */
const answersMeanwhile: Measurement = {
  name: "Longest wait for an answer while ten sites start, against the 100 ms it may take",
  unit: "ms",
  limit: 1,
  async measure() {
    const { orvel, ids, order, stop } = await startWithSites(10);
    await using _ = orvel;
    const { url, authToken } = (await orvel.readRecord("graphql-connection-info")) as GraphQLConnectionInfo;
    const headers = { authorization: `Bearer ${authToken}` };
    const ask = async () => (await fetch(url, { method: "POST", headers, body: `{"query":"{ _empty }"}` })).text();
    const longestMs: number[] = [];
    for (let run = 0; run < runs; run++) {
      await stop();
      let hasStarted = false;
      const starting = order(ids).finally(() => (hasStarted = true));
      let waitMs = 0;
      while (!hasStarted) waitMs = Math.max(waitMs, await timed(ask));
      await starting;
      longestMs.push(waitMs);
    }
    await stop();
    return { ours: median(longestMs), bare: 100 };
  },
};

const siteStop: Measurement = {
  name: "Stop of a site with 100 MB in its database, against the bare dump",
  unit: "ms",
  limit: 1.3,
  async measure() {
    const { orvel, ids, start, stop } = await startWithSites(1);
    await using _ = orvel;
    const programs = findPrograms(orvel, "mariadb");
    const env = { MYSQL_HOME: join(orvel.userDataPath, "run", ids[0]!, "conf", "mariadb") };
    const filled = spawnSync(join(programs, "mysql"), ["local", "-e", content], { env, encoding: "utf8" });
    if (filled.status !== 0) throw new Error(filled.stderr);
    const times = await compareByTurns(
      runs,
      async () => {
        const tookMs = await timed(stop);
        await start(ids);
        return tookMs;
      },
      () =>
        timed(async () => {
          const file = openSync(join(orvel.home, "bare.sql"), "w");
          const args = ["--extended-insert=FALSE", "local"];
          await once(spawn(join(programs, "mysqldump"), args, { env, stdio: ["ignore", file, "ignore"] }), "exit");
          closeSync(file);
        }),
    );
    await stop();
    return times;
  },
};

export const sites = [siteStart, tenSites, answersMeanwhile, siteStop];

/*
 * Times programs from their start to the last byte of their output, and compares two commands of
 * the application with bare programs. Each measurement starts an application of its own, points
 * the environment of the launcher at that application's home, and hands two timed functions to
 * `compareByTurns`, the application's own first. The second measurement also needs a started site,
 * because it fills that site's database before it can time a dump of it.
 */
import { execFile, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { createSite } from "../test/support/createSite.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { compareByTurns, type Measurement } from "./Measurement.ts";

const launcher = join(import.meta.dirname, "..", "app", "cli", "orvel-cli.sh");

/** 200 MB. */
const content = `CREATE TABLE posts (id INT PRIMARY KEY, content TEXT);
  INSERT INTO posts SELECT seq, REPEAT('<p>It''s bread.</p>\\n', 50) FROM seq_1_to_200000;`;

/** Does what `wp db export -` does. The small WP-CLI that ships with the application doesn't have that command. */
const dumpDatabase = `<?php proc_close(proc_open(["mysqldump", "local"], [STDIN, STDOUT, STDERR], $pipes));`;

/** Measures from the start of a program until all its output has been read. */
async function time(command: string, args: string[], env = process.env): Promise<number> {
  const startMs = performance.now();
  const program = spawn(command, args, { env, stdio: ["ignore", "pipe", "inherit"] });
  // Nobody looks at the output, but it has to be read: a full pipe would block the program, and it
  // would never end.
  program.stdout.resume();
  // `close` waits for the end of the output too, whereas `exit` can come before the last data has
  // been read.
  const [code] = (await once(program, "close")) as [number];
  if (code !== 0) throw new Error(`${command} has ended with ${code}.`);
  return performance.now() - startMs;
}

async function startOrvel() {
  const orvel = await Orvel.start();
  await orvel.printed("CLI socket server ready");
  const env = { ...process.env, XDG_CONFIG_HOME: orvel.home };
  return { orvel, orvelwp: (...args: string[]) => time(launcher, args, env) };
}

const list: Measurement = {
  name: "orvelwp list --json, against the bare start of Node",
  unit: "ms",
  limit: 2.5,
  async measure() {
    const { orvel, orvelwp } = await startOrvel();
    await using _ = orvel;
    return await compareByTurns(
      30,
      () => orvelwp("list", "--json"),
      () => time(process.execPath, ["-e", "0"]),
    );
  },
};

const stream: Measurement = {
  name: "200 MB out of a database through orvelwp cli, against the bare dump program",
  unit: "ms",
  limit: 2,
  async measure() {
    const { orvel, orvelwp } = await startOrvel();
    await using _ = orvel;
    const { path } = await createSite(orvel, "shop", { "dump.php": dumpDatabase });
    const webRoot = join(path, "app", "public");
    mkdirSync(join(webRoot, "wp-includes"));
    writeFileSync(join(webRoot, "wp-includes", "version.php"), "<?php $wp_version = '6.1.17';");
    await orvelwp("start", "shop");
    // The MariaDB programs accept `--defaults-file` only as their first argument, so `access` has
    // to stay in front in both calls below.
    const access = `--defaults-file=${join(orvel.userDataPath, "run", "shop", "conf", "mariadb", "my.cnf")}`;
    // Each row holds 50 times 19 bytes, which is 950, so 200,000 rows make 190 MB of text.
    await promisify(execFile)("mariadb", [access, "local", `--execute=${content}`]);
    const times = await compareByTurns(
      7,
      () => orvelwp("cli", "shop", "--", `--require=${join(webRoot, "dump.php")}`, "core", "version"),
      () => time("mariadb-dump", [access, "local"]),
    );
    orvel.process.kill("SIGTERM");
    await orvel.ended();
    return times;
  },
};

export const cli = [list, stream];

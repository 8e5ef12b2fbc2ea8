import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { type AddedSite, addSite } from "../test/support/addSite.ts";
import { askOrvel } from "../test/support/askOrvel.ts";
import { openAt } from "../test/support/openAt.ts";
import { OutsideServices } from "../test/support/OutsideServices.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { compareByTurns, timed, type Measurement } from "./Measurement.ts";
import { findPrograms, startBareServers } from "./sites.ts";

const resourcesPath = join(import.meta.dirname, "..", "extraResources");

async function run(program: string, args: string[], env?: NodeJS.ProcessEnv): Promise<void> {
  const [code] = (await once(spawn(program, args, { env, stdio: ["ignore", "ignore", "inherit"] }), "exit")) as [
    number,
  ];
  if (code !== 0) throw new Error(`${program} ${args.join(" ")} has ended with ${code}.`);
}

/** Another program may have taken what is waited for, and then it never comes. */
async function waitUntil(isReady: () => Promise<boolean>): Promise<void> {
  for (const endMs = performance.now() + 30_000; !(await isReady()); await delay(5)) {
    if (performance.now() > endMs) throw new Error("The site made by hand does not work.");
  }
}

/** Done when the first visitor sees the first page. */
const openSite = ({ name, httpPort }: AddedSite) =>
  waitUntil(async () => {
    const page = await openAt(httpPort, `http://${name}.local/`).catch(() => undefined);
    return page?.text.includes("Hello world!") ?? false;
  });

/** Makes the same site once more in the place of one that has ended, step by step, as one would in a terminal. */
async function makeByHand(orvel: Orvel, site: AddedSite): Promise<ChildProcess[]> {
  const dataPath = join(orvel.userDataPath, "run", site.id, "mysql", "data");
  const webRoot = join(site.path, "app", "public");
  await run("cp", ["-R", join(findPrograms(orvel, "mariadb"), "..", "..", "data"), dataPath]);
  await run("tar", [
    "--extract",
    "--file",
    join(resourcesPath, "wordpress.tar.gz"),
    "--directory",
    join(webRoot, ".."),
  ]);
  await run("mv", [join(webRoot, "..", "wordpress"), webRoot]);

  const { WEB, SMTP } = site.services.find(({ name }) => name === "mailpit")!.ports;
  const folder = join(orvel.userDataPath, "run", site.id, "mailpit", "mails");
  const mailArguments = ["serve", `--web-port=${WEB![0]}`, `--smtp-port=${SMTP![0]}`, `--folder=${folder}`];
  const mailpit = spawn(join(findPrograms(orvel, "mailpit"), "mailpit"), mailArguments, {
    env: { PATH: process.env.PATH, ORVEL_NODE: process.execPath },
    stdio: "ignore",
  });
  const servers = [...startBareServers(orvel, site.id), mailpit];
  const config = (name: string) => join(orvel.userDataPath, "run", site.id, "conf", name);
  const access = [`--defaults-file=${config("mariadb/my.cnf")}`, "--silent", "status"];
  await waitUntil(async () => {
    const [code] = await once(spawn(join(findPrograms(orvel, "mariadb"), "mysqladmin"), access), "exit");
    return code === 0;
  });
  const php = findPrograms(orvel, "php");
  const env = {
    PATH: process.env.PATH,
    PHPRC: config("php"),
    PHP_INI_SCAN_DIR: join(php, "conf.d"),
    ORVEL_PHP_EXTENSIONS: join(php, "extensions"),
    ORVEL_WP_PASSWORD: btoa("bread"),
  };
  const wp = (...args: string[]) =>
    run(join(php, "php"), [join(resourcesPath, "bin/wp-cli/wp-cli.phar"), `--path=${webRoot}`, ...args], env);
  await wp("core", "config", "--dbname=local", "--dbuser=root", "--dbpass=vkqz", "--skip-check");
  const settings = [`--url=http://${site.name}.local`, `--title=${site.name}`, "--admin_user=ann"];
  await wp("core", "install", ...settings, "--admin_email=ann@example.test");
  await wp("eval-file", join(resourcesPath, "set-wp-password.php"), btoa("ann"));
  await wp("rewrite", "flush", "--hard");
  return servers;
}

export const newSite: Measurement = {
  name: "A new site from the call to its first page, against the same steps by hand",
  unit: "ms",
  limit: 1.25,
  async measure() {
    await using outside = await OutsideServices.start();
    await using orvel = await Orvel.start({ environment: { ...outside.environment, ORVELWP_LOG_LEVEL: "warn" } });
    await orvel.nextWindow();
    const byHand = await addSite(orvel, "by-hand");
    await askOrvel(orvel, "mutation { stopAllSites }");
    let count = 0;
    return await compareByTurns(
      5,
      async () => {
        const tookMs = await timed(async () => openSite(await addSite(orvel, `site${count++}`)));
        await askOrvel(orvel, "mutation { stopAllSites }");
        return tookMs;
      },
      async () => {
        await rm(join(orvel.userDataPath, "run", byHand.id, "mysql"), { recursive: true });
        await mkdir(join(orvel.userDataPath, "run", byHand.id, "mysql"));
        await rm(join(byHand.path, "app", "public"), { recursive: true });
        let servers: ChildProcess[] = [];
        const tookMs = await timed(async () => {
          servers = await makeByHand(orvel, byHand);
          await openSite(byHand);
        });
        const running = servers.filter(({ exitCode }) => exitCode === null);
        const ends = running.map((server) => once(server, "exit"));
        for (const server of running) server.kill();
        await Promise.all(ends);
        return tookMs;
      },
    );
  },
};

import type { ChildProcess } from "node:child_process";
import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { type AddedSite, addSite } from "../test/support/addSite.ts";
import { askOrvel } from "../test/support/askOrvel.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { endServers, openSite, resourcesPath, run, runWpCli, startServers } from "./byHand.ts";
import { compareByTurns, timed, type Measurement } from "./Measurement.ts";

/** Makes the same site again in place of one that has ended, with the steps one would take in a terminal. */
async function makeByHand(orvel: Orvel, site: AddedSite): Promise<ChildProcess[]> {
  const appFolder = join(site.path, "app");
  await run("tar", ["--extract", "--file", join(resourcesPath, "wordpress.tar.gz"), "--directory", appFolder]);
  await run("mv", [join(appFolder, "wordpress"), join(appFolder, "public")]);
  const servers = await startServers(orvel, site);
  const wp = (...args: string[]) => runWpCli(orvel, site, ...args);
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
    await using orvel = await Orvel.start({ environment: { ORVELWP_LOG_LEVEL: "warn" } });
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
        await endServers(servers);
        return tookMs;
      },
    );
  },
};

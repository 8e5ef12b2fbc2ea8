/*
 * Builds a site directly on disk. Each service package supplies configuration templates, the
 * MariaDB one also a ready data folder, and the pages go into the web root. The entry in
 * `sites.json` comes last, so it never refers to a half-built site.
 */
import { chmod, cp, mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { replaceFile } from "../../app/node/files/replaceFile.ts";
import type { SiteJSON } from "../../app/shared/types/SiteJSON.ts";
import type { Orvel } from "./startOrvel.ts";

const packagesPath = fileURLToPath(new URL("../../extraResources/vuzereror-services", import.meta.url));

const roles = { apache: "http", nginx: "http", php: "php", mariadb: "db" } as Record<string, "http" | "php" | "db">;

/** Creates a site with an empty database from the packages that ship, without using the application. */
export async function createSite(orvel: Orvel, id: string, pages: Record<string, string>): Promise<SiteJSON> {
  const site: SiteJSON = {
    id,
    name: id,
    domain: `${id}.local`,
    path: join(orvel.home, "Sites", id),
    mysql: { database: "local", user: "root", password: "vkqz" },
    services: {},
  };
  for (const packageName of await readdir(packagesPath)) {
    // "nginx-1.26.1" gives the name "nginx" and the version "1.26.1". A folder name that doesn't
    // match makes this throw.
    const [, name, version] = /^([a-z]+)-([\d.]+)/.exec(packageName)!;
    if (name === "apache") continue;
    site.services[name!] = { name, version: version!, type: "vuzereror", role: roles[name!] };
    const templates = join(packagesPath, packageName, "conf");
    // A package without a "conf" folder is fine, as a failed copy is ignored.
    await cp(templates, join(site.path, "conf", name!), { recursive: true }).catch(() => {});
    if (name !== "mariadb") continue;
    const dataFolder = join(orvel.userDataPath, "run", id, "mysql", "data");
    await cp(join(packagesPath, packageName, "data"), dataFolder, { recursive: true });
    await chmod(dataFolder, 0o700);
  }
  const webRoot = join(site.path, "app", "public");
  await mkdir(webRoot, { recursive: true });
  for (const [name, content] of Object.entries(pages)) await writeFile(join(webRoot, name), content);

  const registryPath = join(orvel.userDataPath, "sites.json");
  // Without a readable registry, the site becomes its first entry. Otherwise the others are kept
  // and one with the same id is replaced. Calls must follow one another, or one could overwrite
  // the other's entry.
  const sites = JSON.parse(await readFile(registryPath, "utf8").catch(() => "{}")) as object;
  replaceFile(registryPath, JSON.stringify({ ...sites, [id]: site }));
  return site;
}

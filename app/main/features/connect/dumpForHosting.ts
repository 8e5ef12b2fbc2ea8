import { open } from "node:fs/promises";
import type { Site } from "../../../shared/models/Site.ts";
import { replaceMySQL8Collations } from "../../sites/siteDatabase/replaceMySQL8Collations.ts";
import { runOnlyDatabase } from "../../sites/siteDatabase/runOnlyDatabase.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";

type Services = Pick<SitesFloor, "configTemplates" | "siteDatabase" | "siteProcessManager" | "vuzererorServices">;

interface HostingDump {
  file: string;
  joinsRows?: boolean;
  /** Can ask the database for more. */
  readMore: () => Promise<void>;
}

/** Writes the database of a site, whether it runs or not, into a file that the servers of hosting platforms can read. */
export async function dumpForHosting(
  services: Services,
  site: Site,
  { file, joinsRows = false, readMore }: HostingDump,
): Promise<void> {
  const read = async () => {
    await services.siteDatabase.dump(site, file, { joinsRows });
    await readMore();
  };
  if (services.siteProcessManager.hasRunningProcess(site)) await read();
  else await runOnlyDatabase(services, site, read);
  await replaceMySQL8Collations(file);
  await disarmFirstLine(file);
}

/** MariaDB's dumps begin with a command for the program that reads them. Older ones and those of MySQL stop there. */
async function disarmFirstLine(dump: string): Promise<void> {
  const command = String.raw`/*M!999999\-`;
  await using file = await open(dump, "r+");
  const { buffer } = await file.read(Buffer.alloc(command.length), 0, command.length, 0);
  // Without its backslash, it is a comment for all of them.
  if (buffer.toString() === command) await file.write(" ", command.indexOf("\\"));
}

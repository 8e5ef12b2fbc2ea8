import { chmod, readdir, stat } from "node:fs/promises";
import { join } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";

/**
 * Keeps other users of this machine out of a site's folder, which holds dumps and passwords. Once the site has dumps that
 * only their owner can read, its folder stays as it is: people may open it again for a server of theirs that runs as
 * another user. The site's own servers can always read it.
 */
export async function closeToOthers({ longPath, paths }: Site): Promise<void> {
  // On Windows, others can't read what lies in a profile.
  if (process.platform === "win32") return;
  const names = await readdir(paths.sql).catch(() => []);
  const dumps = names.filter((name) => name.endsWith(".sql")).map((name) => join(paths.sql, name));
  const areOpen = await Promise.all(dumps.map(async (dump) => ((await stat(dump)).mode & 0o077) !== 0));
  if (dumps.length > 0 && !areOpen.includes(true)) return;
  await chmod(longPath, 0o700);
  for (const dump of dumps) await chmod(dump, 0o600);
}

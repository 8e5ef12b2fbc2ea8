import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import type { Site } from "../../../shared/models/Site.ts";
import { requireSiteFolder } from "../../sites/siteProcesses/requireSiteFolder.ts";

/** Whether there is nothing that a pull could replace. */
export const hasNoFiles = async ({ paths }: Site): Promise<boolean> =>
  !existsSync(paths.webRoot) || (await readdir(paths.webRoot)).length === 0;

/** Throws for a site without files: a push would empty its counterpart too. */
export async function requireContent(site: Site): Promise<void> {
  requireSiteFolder(site);
  const names = await readdir(site.paths.webRoot);
  if (names.every((name) => name.startsWith("."))) throw new Error(`The site "${site.name}" has no files to push.`);
}

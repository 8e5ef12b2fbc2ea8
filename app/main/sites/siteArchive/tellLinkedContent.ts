import { lstatSync, readdirSync } from "node:fs";
import { join, relative } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";
import { holds, toRealPath } from "../registry/siteFolders.ts";
import type { SitesFloor } from "../SitesFloor.ts";

const contentFolders = ["", "wp-content", join("wp-content", "uploads")];
/** Developers often link to the plugin or theme that they work on. */
const codeFolders = ["mu-plugins", "plugins", "themes"].map((name) => join("wp-content", name));

/**
 * Backups and archives hold the links in a site's folder, not what these lead to. Whoever keeps a site's content elsewhere
 * has to know that before they count on one.
 */
export function tellLinkedContent({ sendIPCEvent }: Pick<SitesFloor, "sendIPCEvent">, site: Site): void {
  const { id, longPath, paths } = site;
  const inSite = (name: string) => join(paths.webRoot, name);
  const links = [paths.app, ...contentFolders.map(inSite), ...codeFolders.map(inSite).flatMap(withContent)]
    .filter((path) => lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink())
    .filter((path) => !holds(toRealPath(longPath), toRealPath(path)));
  if (links.length === 0) return;
  const places = links.map((path) => `${relative(longPath, path)} leads to ${toRealPath(path)}`).join(", ");
  // Its dump lies there too.
  const database = links.includes(paths.app) ? "the database and " : "";
  sendIPCEvent("showSiteBanner", {
    siteID: id,
    id: "linked-content",
    title: "Heads-up!",
    message: `Backups, exports and Blueprints of this site leave out ${database}files that lie elsewhere: ${places}. Keep a copy of them yourself.`,
    variant: "warning",
  });
}

function withContent(folder: string): string[] {
  const status = lstatSync(folder, { throwIfNoEntry: false });
  return [folder, ...(status?.isDirectory() ? readdirSync(folder).map((name) => join(folder, name)) : [])];
}

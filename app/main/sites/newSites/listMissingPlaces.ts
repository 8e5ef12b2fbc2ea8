import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import type { Site } from "../../../shared/models/Site.ts";

/**
 * What a new site gets in its folder and does not find there yet: all that may go again when the site can't be made. An
 * outer place stands before those in it.
 */
export function listMissingPlaces(site: Site): string[] {
  const { app, confTemplates, logs, sql, webRoot } = site.paths;
  const names = site.getServices().map(({ name }) => name);
  const places = [
    site.longPath,
    app,
    webRoot,
    // Where WordPress finds one, it does not let itself be installed again.
    join(webRoot, "wp-config.php"),
    sql,
    join(app, ".envrc"),
    ...[confTemplates, logs].flatMap((folder) => [folder, ...names.map((name) => join(folder, name))]),
  ];
  return places.filter((place) => !existsSync(place));
}

/** Which of the places that a new site has got can go again, since people have put nothing into them. */
export function findOwnPlaces({ longPath, paths }: Site, newPlaces: string[]): string[] {
  const sharedFolders = [paths.webRoot, paths.app, longPath];
  const ownPlaces = newPlaces.filter((place) => !sharedFolders.includes(place));
  for (const folder of sharedFolders) {
    if (!newPlaces.includes(folder) || !existsSync(folder)) continue;
    const isOwn = readdirSync(folder).every((name) => ownPlaces.includes(join(folder, name)));
    if (isOwn) ownPlaces.unshift(folder);
  }
  return ownPlaces;
}

/*
 * Gathers browsers from three sources: the menu entries in five folders, the list of Flatpak and
 * the list of Snap. Each source turns its own failures into an empty result, so a missing folder
 * or program never stops the search. The `appId` tells `BrowserManagerService` how to start the
 * browser: a bare program name, or an id after `flatpak:` or `snap:`.
 */
import { readdir, readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, join } from "node:path";
import type { InstalledBrowser } from "../../../shared/types/InstalledBrowser.ts";
import { execPromise } from "../../../node/commands/execPromise.ts";

/**
 * Matches anywhere in a text. It must stay without the `g` flag, since `test` would then remember
 * its position between calls.
 */
const browserNames =
  /firefox|chromium|chrome|brave|vivaldi|opera|epiphany|falkon|midori|torbrowser|waterfox|librewolf/i;

/** Returns the browsers with an entry in the desktop's menu, and those from Flatpak and Snap. */
export async function findLinuxBrowsers(home = homedir()): Promise<InstalledBrowser[]> {
  const folders = [
    "/usr/share/applications",
    "/usr/local/share/applications",
    "/var/lib/flatpak/exports/share/applications",
    join(home, ".local/share/applications"),
    join(home, ".local/share/flatpak/exports/share/applications"),
  ];
  // The order decides which duplicate stays. The first one wins, so an entry in a system folder
  // goes before one with the same program in the home folder.
  const found = [...(await Promise.all(folders.map(readEntries))), await listFlatpaks(), await listSnaps()].flat();
  const byId = new Map<string, InstalledBrowser>();
  for (const browser of found) if (!byId.has(browser.appId)) byId.set(browser.appId, browser);
  return [...byId.values()];
}

async function readEntries(folder: string): Promise<InstalledBrowser[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(".desktop"));
  const browsers = await Promise.all(
    names.map(async (fileName) => readEntry(fileName, await readFile(join(folder, fileName), "utf8").catch(() => ""))),
  );
  return browsers.flat();
}

/**
 * Returns no browser or one, as a list that the caller flattens. Both expressions take the first
 * match in the file, so an entry's own name and command must come before those of its actions.
 */
function readEntry(fileName: string, text: string): InstalledBrowser[] {
  const name = /^Name=(.*)$/m.exec(text)?.[1]?.trim();
  const command = /^Exec=(.*)$/m.exec(text)?.[1]?.trim();
  if (!name || !command || /^NoDisplay\s*=\s*true/im.test(text)) return [];
  const program = basename(command.split(/\s/)[0]!);
  // Flatpak and Snap list their browsers themselves.
  if (program === "flatpak" || program === "snap") return [];
  // The scheme finds browsers with unknown names, and the names find browsers that don't declare
  // the scheme.
  const isBrowser = text.includes("x-scheme-handler/http") || browserNames.test(fileName) || browserNames.test(name);
  return isBrowser ? [{ name, appId: program }] : [];
}

async function listFlatpaks(): Promise<InstalledBrowser[]> {
  const lines = await listLines("flatpak", ["list", "--app", "--columns=application,name"]);
  // A line such as `org.test.Librewolf`, a tab and `Test Wolf` is tested as a whole, so the id can
  // reveal a browser whose name doesn't.
  return lines.flatMap((line) => {
    const [id, name] = line.split("\t").map((text) => text.trim());
    return id && name && browserNames.test(line) ? [{ name, appId: `flatpak:${id}` }] : [];
  });
}

async function listSnaps(): Promise<InstalledBrowser[]> {
  // The first line holds the column titles. After a failure it is the only line, and blank.
  const [, ...lines] = await listLines("snap", ["list"]);
  const names = lines.map((line) => line.split(/\s/)[0]!);
  return names.filter((name) => browserNames.test(name)).map((name) => ({ name, appId: `snap:${name}` }));
}

/** Most systems have only one of these programs, or none. */
async function listLines(program: string, args: string[]): Promise<string[]> {
  const output = await execPromise(program, args, { timeout: 10_000 }).catch(() => "");
  return output.split("\n");
}

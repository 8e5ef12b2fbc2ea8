import { accessSync, constants } from "node:fs";
import { homedir } from "node:os";
import { basename, delimiter, join } from "node:path";
import names from "./browserNames.json" with { type: "json" };

const macApplications = ["Google Chrome", "Chromium", "Microsoft Edge", "Brave Browser"];
const windowsPrograms = ["Google\\Chrome\\Application\\chrome.exe", "Microsoft\\Edge\\Application\\msedge.exe"];

/** Returns the path of an installed browser of the Chromium family. */
export function findBrowser(): string | null {
  const chosen = process.env.ORVEL_BROWSER;
  // A name alone doesn't tell whether it is a snap.
  if (chosen) return (basename(chosen) === chosen && listOnPath([chosen]).find(canRun)) || chosen;
  return listPlaces().find(canRun) ?? null;
}

/** A snap, as Chromium is on Ubuntu, reaches no hidden folders but those in its own. */
export function placeProfile(path: string, browser: string): string {
  const [, snap] = /\/snap\/bin\/([^/]+)$/.exec(browser) ?? [];
  return snap ? join(homedir(), "snap", snap, "common", path) : path;
}

function listPlaces(): string[] {
  if (process.platform === "darwin") {
    return ["/Applications", join(process.env.HOME ?? "", "Applications")].flatMap((folder) =>
      macApplications.map((name) => join(folder, `${name}.app`, "Contents/MacOS", name)),
    );
  }
  if (process.platform === "win32") {
    const folders = [process.env.ProgramFiles, process.env["ProgramFiles(x86)"], process.env.LOCALAPPDATA];
    return folders.flatMap((folder) => (folder ? windowsPrograms.map((program) => join(folder, program)) : []));
  }
  return listOnPath(names);
}

function listOnPath(programs: string[]): string[] {
  // Not every session has the last one on its path. Ubuntu's `chromium-browser` only passes on to what is in there.
  const folders = [...(process.env.PATH ?? "").split(delimiter).filter(Boolean), "/snap/bin"];
  return programs.flatMap((name) => folders.map((folder) => join(folder, name)));
}

function canRun(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

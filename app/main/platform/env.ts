import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { endpoints } from "../../shared/constants/endpoints.ts";
import { manifest, shellPaths } from "../../node/places.ts";

function hostsFilePath(): string {
  const moved = process.env.NODE_ENV !== "production" && process.env.ORVEL_HOSTS_FILE;
  if (moved) return moved;
  return process.platform === "win32"
    ? `${process.env.SystemRoot ?? "C:\\Windows"}\\System32\\drivers\\etc\\hosts`
    : "/etc/hosts";
}

/** The version is in a file beside the WordPress archive. */
function readIncludedWpVersion(): string {
  const path = join(shellPaths.resourcesPath, "wordpress.json");
  return existsSync(path) ? (JSON.parse(readFileSync(path, "utf8")) as { version: string }).version : "";
}

/** The application's manifest, plus fixed facts about this build and this machine. */
export const env = {
  ...manifest,
  shellExecutablePath: process.execPath,
  userHome: homedir(),
  /** The WordPress release that ships with the application. */
  includedWpVersion: readIncludedWpVersion(),
  hostsFilePath: hostsFilePath(),
  addonsGraphqlURL: endpoints.addonsCatalogue,
  /** The user's choice at start-up, or null if they have not chosen yet. */
  errorReporting: { enabled: null as boolean | null },
};

export type Env = typeof env;

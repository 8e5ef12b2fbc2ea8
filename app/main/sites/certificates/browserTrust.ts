import { existsSync, globSync, mkdirSync } from "node:fs";
import { dirname, join } from "node:path";

/** The files of certificates that single browsers keep on Linux, where they don't ask the system. */
const databases = [
  "snap/*/current/{.pki,.local/share/pki}/nssdb/cert9.db",
  // Firefox, by profile
  ".mozilla/firefox/*/cert9.db",
  ".config/mozilla/firefox/*/cert9.db",
  "snap/firefox/common/.mozilla/firefox/*/cert9.db",
  ".var/app/org.mozilla.firefox/.mozilla/firefox/*/cert9.db",
];

/** The commands that make the user's browsers on Linux trust a certificate. */
export function listBrowserTrustCommands(homePath: string, domain: string, certificatePath: string): string[][] {
  // Chromium trusts a server's own certificate by the second letter, Firefox by the first.
  const args = ["-A", "-t", "CP,,", "-n", `orvel-${domain}`, "-i", certificatePath];
  const shared = findSharedFolders(homePath, process.env.XDG_DATA_HOME);
  // On Ubuntu, Chromium is a snap. Those have a home of their own.
  const snapPath = join(homePath, "snap", "chromium", "current");
  if (existsSync(snapPath)) shared.push(...findSharedFolders(snapPath));
  const others = globSync(databases, { cwd: homePath }).map((database) => dirname(join(homePath, database)));
  return [...new Set([...shared, ...others])].map((folder) => ["certutil", "-d", `sql:${folder}`, ...args]);
}

/** Chromium and its relatives have their certificates in common. */
function findSharedFolders(homePath: string, givenDataPath?: string): string[] {
  const dataPath = givenDataPath || join(homePath, ".local", "share");
  const oldFolder = join(homePath, ".pki", "nssdb");
  const folders = [oldFolder, join(dataPath, "pki", "nssdb")].filter((folder) => existsSync(folder));
  if (folders.length > 0) return folders;
  // They make one for their first secure page, unless they find the folder at its old place.
  mkdirSync(oldFolder, { recursive: true, mode: 0o700 });
  return [oldFolder];
}

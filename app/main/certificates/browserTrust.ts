import { globSync } from "node:fs";
import { dirname, join } from "node:path";

/** The files of certificates that browsers keep on Linux, where they don't ask the system. */
const databases = [
  // Chromium and its relatives
  ".pki/nssdb/cert9.db",
  ".local/share/pki/nssdb/cert9.db",
  "snap/*/current/.pki/nssdb/cert9.db",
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
  return globSync(databases, { cwd: homePath }).map((database) => {
    const folder = dirname(join(homePath, database));
    return ["certutil", "-d", `sql:${folder}`, ...args];
  });
}

import type { X509Certificate } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { execOutputs } from "../../../node/commands/execPromise.ts";

/** Where a Linux system takes further certificates from, and the program that hands them on to all others. */
export interface CertificateStore {
  folder: string;
  update: string;
}

export const linuxStores: CertificateStore[] = [
  { folder: "/usr/local/share/ca-certificates", update: "update-ca-certificates" }, // Debian, Ubuntu, Alpine
  { folder: "/etc/pki/ca-trust/source/anchors", update: "update-ca-trust" }, // Fedora
  { folder: "/etc/ca-certificates/trust-source/anchors", update: "update-ca-trust" }, // Arch
  { folder: "/etc/pki/trust/anchors", update: "update-ca-certificates" }, // openSUSE
];

interface TrustedFile {
  domain: string;
  certificatePath: string;
  stores?: CertificateStore[];
}

/** The commands that make the system trust a certificate. They need administrator rights, and each may ask for them. */
export function listTrustCommands({ domain, certificatePath, stores = linuxStores }: TrustedFile): string[][] {
  if (process.platform === "darwin") {
    const keychain = "/Library/Keychains/System.keychain";
    return [["security", "add-trusted-cert", "-d", "-r", "trustRoot", "-p", "ssl", "-k", keychain, certificatePath]];
  }
  if (process.platform === "win32") return [["certutil", "-addstore", "-f", "Root", certificatePath]];
  const store = findStore(stores);
  if (!store) return [];
  // A copy that the system has not taken up would pass for a trusted one.
  const script = `install -m 644 "$1" "$2" && ${store.update} || { rm -f "$2"; exit 1; }`;
  return [["/bin/sh", "-c", script, "sh", certificatePath, getCopyPath(store, domain)]];
}

/** Whether the system trusts exactly this certificate. */
export async function isTrustedBySystem(
  certificate: X509Certificate,
  { domain, certificatePath, stores = linuxStores }: TrustedFile,
): Promise<boolean> {
  if (process.platform === "darwin") {
    return await succeeds("security", ["verify-cert", "-L", "-p", "ssl", "-s", domain, "-c", certificatePath]);
  }
  if (process.platform === "win32") {
    return await succeeds("certutil", ["-verifystore", "Root", certificate.serialNumber]);
  }
  const store = findStore(stores);
  const copy = store && (await readFile(getCopyPath(store, domain)).catch(() => null));
  return copy ? copy.equals(await readFile(certificatePath)) : false;
}

function findStore(stores: CertificateStore[]): CertificateStore | undefined {
  return stores.find(({ folder }) => existsSync(folder));
}

function getCopyPath({ folder }: CertificateStore, domain: string): string {
  return join(folder, `orvel-${domain}.crt`);
}

async function succeeds(command: string, args: string[]): Promise<boolean> {
  return await execOutputs(command, args).then(
    () => true,
    () => false,
  );
}

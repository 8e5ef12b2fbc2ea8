import type { X509Certificate } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { execOutputs } from "../../../node/commands/execPromise.ts";
import { installAsRoot, moveToTarget } from "../../../node/elevation/installAsRoot.ts";
import { sudo } from "../../../node/elevation/sudo.ts";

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

/** Makes the system trust this very certificate. It may ask for administrator rights. */
export async function trustBySystem(
  certificate: X509Certificate,
  { domain, certificatePath, stores = linuxStores }: TrustedFile,
): Promise<void> {
  if (process.platform === "win32") {
    await sudo("certutil", ["-addstore", "-f", "Root", certificatePath]);
    return;
  }
  const content = Buffer.from(certificate.toString());
  if (process.platform === "darwin") {
    const keychain = "/Library/Keychains/System.keychain";
    const command = `security add-trusted-cert -d -r trustRoot -p ssl -k ${keychain} file`;
    await installAsRoot({ content, target: certificatePath, command });
    return;
  }
  const store = findStore(stores);
  if (!store) return;
  // A copy that the system has not taken up would pass for a trusted one.
  const command = `chmod 644 file && ${moveToTarget} && ${store.update} || { rm -f "$1"; exit 1; }`;
  await installAsRoot({ content, target: getCopyPath(store, domain), command });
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
  const copy = store && (await readFile(getCopyPath(store, domain), "utf8").catch(() => ""));
  return copy === certificate.toString();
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

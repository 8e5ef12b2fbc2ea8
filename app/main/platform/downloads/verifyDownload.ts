import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { pipeline } from "node:stream/promises";
import { requireHttps } from "./DownloaderQueue.ts";

/** How to recognise that a downloaded file is the one that was meant, and that nobody has changed it. */
export interface DownloadProof {
  /** The address that was requested and, after redirects, the one that answered. */
  addresses: readonly string[];
  /** The file may only come from the servers of these addresses. */
  trustedAddresses: readonly string[];
  /** The file's hash as hexadecimal digits. */
  sha256?: string;
}

/** Throws unless the downloaded file passes every check. Call this before you unpack or start the file. */
export async function verifyDownload(path: string, proof: DownloadProof): Promise<void> {
  for (const address of proof.addresses) requireTrustedAddress(address, proof.trustedAddresses);
  if (proof.sha256 === undefined) return;
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash);
  if (hash.digest("hex") !== proof.sha256.toLowerCase()) {
    throw new Error("The downloaded file is not the one that was released.");
  }
}

/** Call this before the request too, so that other servers are not even asked. */
export function requireTrustedAddress(address: string, trustedAddresses: readonly string[]): void {
  if (!URL.canParse(address)) throw new Error("The download has no valid address.");
  requireHttps(address);
  const { host, origin } = new URL(address);
  if (!trustedAddresses.some((trusted) => new URL(trusted).origin === origin)) {
    throw new Error(`Orvel doesn't install downloads from ${host || "this address"}.`);
  }
}

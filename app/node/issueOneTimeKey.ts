import { createHash, randomBytes } from "node:crypto";
import { mkdir, readdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";

/** The PHP that takes the keys refuses older ones. */
const lifetimeMs = 60_000;

/**
 * Gives a key that opens a page of PHP once. The folder holds a file for each key that was not used yet, named after its
 * digest. PHP knows the key by that file, and removes it.
 */
export async function issueOneTimeKey(folder: string): Promise<string> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await removeUnused(folder);
  const key = randomBytes(32).toString("hex");
  await writeFile(join(folder, createHash("sha256").update(key).digest("hex")), "", { mode: 0o600 });
  return key;
}

async function removeUnused(folder: string): Promise<void> {
  const oldestMs = Date.now() - lifetimeMs;
  for (const name of await readdir(folder)) {
    const path = join(folder, name);
    // PHP may be faster.
    const issuedMs = await stat(path).then(
      ({ mtimeMs }) => mtimeMs,
      () => 0,
    );
    if (issuedMs < oldestMs) await rm(path, { force: true });
  }
}

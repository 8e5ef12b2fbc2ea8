import { createHash, randomBytes } from "node:crypto";
import { mkdir, readdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";

/** The PHP script that checks the keys rejects older ones. */
const lifetimeMs = 60_000;

/**
 * Returns a key that opens a PHP page once. For each unused key, the folder contains a file with the key's hash as its
 * name. The PHP script looks for this file and deletes it.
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
    // The PHP script may have deleted the file in the meantime.
    const issuedMs = await stat(path).then(
      ({ mtimeMs }) => mtimeMs,
      () => 0,
    );
    if (issuedMs < oldestMs) await rm(path, { force: true });
  }
}

import { createHash, randomBytes } from "node:crypto";
import { mkdir, readdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Services } from "../serviceContainer/Services.ts";
import { findSite } from "../siteProcesses/findSite.ts";

type Collaborators = Pick<Services, "addIpcAsyncListener" | "siteData">;

/** `orvel-bootstrap.php` takes no older key. */
const KEY_LIFETIME_MS = 60_000;

/**
 * Lets the user into a site's dashboard without a password. The address that opens it carries a key that works once. The
 * site's PHP knows it by a file, whose name is the key's digest, and removes that file.
 */
export class OneClickAdminService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    this.#services.addIpcAsyncListener("oneClickAdmin:issueKey", (siteId) => this.issueKey(siteId));
  }

  async issueKey(siteId: string): Promise<string> {
    const site = findSite(this.#services.siteData, siteId);
    const folder = join(site.paths.runData, "sign-in");
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await removeUnused(folder);
    const key = randomBytes(32).toString("hex");
    await writeFile(join(folder, createHash("sha256").update(key).digest("hex")), "", { mode: 0o600 });
    return key;
  }
}

async function removeUnused(folder: string): Promise<void> {
  const oldestMs = Date.now() - KEY_LIFETIME_MS;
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

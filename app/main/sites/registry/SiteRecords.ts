import { hash } from "node:crypto";
import { closeSync, existsSync, fstatSync, openSync, readSync } from "node:fs";
import { isDeepStrictEqual } from "node:util";
import { getPreferredVersions } from "../../../shared/constants/preferredVersions.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { findNewestMailpit } from "./findNewestMailpit.ts";
import { isRecord } from "./isRecord.ts";
import { repairSite } from "./repairSite.ts";

/** By site id, in the order of the file. Everyone reads the same records, so they are replaced and never changed. */
export type ReadonlySites = ReadonlyMap<string, Readonly<SiteJSON>>;

/**
 * What `sites.json` holds. People and other programs may change the file at any moment, so every read goes back to it,
 * but parses and repairs the records only when something has changed.
 */
export class SiteRecords {
  readonly #userData: SitesFloor["userData"];
  readonly #logger: Logger;
  readonly #onDamage: (error: unknown) => void;
  #sites: ReadonlySites = new Map();
  /** False while reads have repaired what the file still holds as it was. */
  #isStored = false;
  /** Entries of the file that are no sites. */
  #leftOut: [id: string, value: unknown][] = [];
  /** What the records were made from. */
  #origin: string | undefined;
  /** The last one that could not be read. */
  #damagedOrigin: string | undefined;
  /** The file is read into the same memory each time: to get new memory takes far longer than to fill it. */
  #memory = Buffer.alloc(0);

  constructor(userData: SitesFloor["userData"], logger: Logger, onDamage: (error: unknown) => void) {
    this.#userData = userData;
    this.#logger = logger;
    this.#onDamage = onDamage;
  }

  read(): ReadonlySites {
    // Taken first: if the file changes before it is parsed, the next read finds another origin and parses again.
    const origin = this.#describeOrigin();
    if (origin !== this.#origin) {
      const mustStore = this.#tellDamage(origin, () => this.#load());
      this.#origin = origin;
      if (mustStore) this.#storeRepairs();
    }
    return this.#sites;
  }

  write(sites: ReadonlySites): void {
    // Everyone would wait for the disk, and most starts of sites change nothing.
    if (this.#isStored && isDeepStrictEqual(sites, this.#sites)) return;
    this.#keepLeftOut();
    this.#userData.set("sites", Object.fromEntries(sites));
    this.#sites = sites;
    this.#isStored = true;
    // What others write in this very moment is lost, as it would have been just before.
    this.#origin = this.#describeOrigin();
  }

  /** Every operation fails then, most of them in the background. So people are told here, once for each damage. */
  #tellDamage<Result>(origin: string, read: () => Result): Result {
    try {
      return read();
    } catch (error) {
      if (origin !== this.#damagedOrigin) this.#onDamage(error);
      this.#damagedOrigin = origin;
      throw error;
    }
  }

  /** On a full disk people still have to see their sites, to delete some. The next write stores the repairs. */
  #storeRepairs(): void {
    try {
      this.write(this.#sites);
    } catch (error) {
      this.#logger.error("Repaired sites could not be stored.", { error });
    }
  }

  /** True when repairs should be stored at once. */
  #load(): boolean {
    const entries = Object.entries(this.#userData.get<Record<string, unknown>>("sites", {}));
    const sites = new Map(entries.filter((entry): entry is [string, SiteJSON] => isSite(entry[1])));
    const collaborators = { userData: this.#userData, logger: this.#logger };
    const newestMailpit = findNewestMailpit();
    const toStore = [...sites].filter(([id, site]) => repairSite(id, site, collaborators, newestMailpit));
    this.#sites = sites;
    this.#isStored = false;
    this.#leftOut = entries.filter(([, value]) => !isSite(value));
    return toStore.length > 0;
  }

  /** What is no site goes with the next write. It may be the slip of someone who edited the file. */
  #keepLeftOut(): void {
    if (this.#leftOut.length === 0) return;
    const kept = this.#userData.get<object>("sites-left-out", {});
    this.#userData.set("sites-left-out", { ...kept, ...Object.fromEntries(this.#leftOut) });
    this.#logger.warn("Entries of sites.json without a name or an id were moved to sites-left-out.json.", {
      siteIds: this.#leftOut.map(([id]) => id),
    });
    this.#leftOut = [];
  }

  #describeOrigin(): string {
    return JSON.stringify([this.#getDigest(), findNewestMailpit(), getPreferredVersions()]);
  }

  /** Undefined when there is no file. */
  #getDigest(): string | undefined {
    const path = this.#userData.getPath("sites");
    if (!existsSync(path)) return undefined;
    const file = openSync(path, "r");
    try {
      const { size } = fstatSync(file);
      if (this.#memory.length < size) this.#memory = Buffer.allocUnsafe(2 * size);
      return hash("sha256", this.#memory.subarray(0, readSync(file, this.#memory, 0, size, 0)));
    } finally {
      closeSync(file);
    }
  }
}

function isSite(value: unknown): value is SiteJSON {
  return isRecord(value) && "name" in value && "id" in value;
}

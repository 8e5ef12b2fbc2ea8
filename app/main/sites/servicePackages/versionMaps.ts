import { coerce, rcompare } from "semver";
import { isCloseVersionMatch } from "../../../node/compareVersions.ts";

// Of each service there are several versions: registered ones, and ones to download. These maps go by the version, and
// a key that is no version counts for nothing.

type VersionMap<Entry> = Record<string, Entry>;

/** Three numbers, whatever stands around them; undefined when there is none. */
export function toPlainVersion(version: string): string | undefined {
  return coerce(version)?.version;
}

/** Build numbers don't matter. */
export function newestFirst(versions: string[]): string[] {
  const known = versions.flatMap((key) => {
    const version = toPlainVersion(key);
    return version ? { key, version } : [];
  });
  return known.sort((first, second) => rcompare(first.version, second.version)).map(({ key }) => key);
}

export function findNewest<Entry>(versions: VersionMap<Entry> = {}): Entry | undefined {
  const [newest] = newestFirst(Object.keys(versions));
  return newest === undefined ? undefined : versions[newest];
}

/** The key of the wanted version, else of the newest that differs from it in its patch number only. */
export function findSameOrHighestPatch(wantedVersion: string, versions: VersionMap<unknown> = {}): string | undefined {
  const wanted = toPlainVersion(wantedVersion);
  if (!wanted) return undefined;
  if (Object.hasOwn(versions, wanted)) return wanted;
  return newestFirst(Object.keys(versions)).find((key) => isCloseVersionMatch(toPlainVersion(key)!, wanted));
}

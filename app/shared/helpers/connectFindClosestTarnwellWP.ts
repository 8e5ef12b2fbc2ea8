/** A WordPress version that Tarnwell offers, as its API lists it. */
interface TarnwellWPVersion<Id> {
  id: Id;
  full_version?: unknown;
}

/** Returns the id of the first offered version in the same release line, such as 6.4, or null if there is none. */
export function connectFindClosestTarnwellWP<Id extends number | string>(
  version: string,
  supportedVersions: TarnwellWPVersion<Id>[],
): Id | null {
  const toReleaseLine = (fullVersion: string) => fullVersion.split(".", 2).join(".");
  const releaseLine = toReleaseLine(version);
  const match = supportedVersions.find(
    ({ full_version }) => typeof full_version === "string" && toReleaseLine(full_version) === releaseLine,
  );
  return match?.id ?? null;
}

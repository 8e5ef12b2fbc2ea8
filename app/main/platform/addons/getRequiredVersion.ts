import type { AddonRecord } from "../../../shared/types/AddonRecord.ts";

/** Returns the range of application versions that a package requires, or undefined if it runs on any version. */
export function getRequiredVersion({ engines }: { engines?: unknown }): string | undefined {
  if (engines && typeof engines !== "object") throw new TypeError("The engines of the package are no object.");
  return (engines as AddonRecord["engines"] | null)?.["orvel-by-tarnwell"];
}

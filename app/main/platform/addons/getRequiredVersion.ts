import type { AddonRecord } from "../../../shared/types/AddonRecord.ts";

/** The range of the application's versions that a package asks for; undefined when it runs on any. */
export function getRequiredVersion({ engines }: { engines?: unknown }): string | undefined {
  if (engines && typeof engines !== "object") throw new TypeError("The engines of the package are no object.");
  return (engines as AddonRecord["engines"] | null)?.["orvel-by-tarnwell"];
}

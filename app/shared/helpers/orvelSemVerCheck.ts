import { satisfies } from "semver";
import { processContext } from "../processContext.ts";

/** Whether this version of the application is in the range that an add-on or service package requires. */
export function orvelSemVerCheck(requiredVersionRange: string): boolean {
  const version = processContext.orvelVersion ?? "";
  if (satisfies(version, requiredVersionRange)) return true;
  // From version 5 to 9, no major version broke anything for add-ons.
  const relaxedRange = ["5", "6", "7", "8", "9"].reduce(
    (range, major) => range.replace(`^${major}`, `>=${major}`),
    requiredVersionRange,
  );
  if (satisfies(version, relaxedRange)) return true;
  return satisfies(version, "^3.0.0") && satisfies("2.99.99", requiredVersionRange);
}

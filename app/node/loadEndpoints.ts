import { readFileSync } from "node:fs";
import { moveEndpoints } from "../shared/constants/endpoints.ts";

/** Builds that don't ship may be told to use stand-ins for outside services, by a JSON file of names and addresses. */
export function loadEndpoints(environment = process.env): void {
  const file = environment.ORVEL_ENDPOINTS;
  if (!file || environment.NODE_ENV === "production") return;
  try {
    moveEndpoints(JSON.parse(readFileSync(file, "utf8")) as Record<string, unknown>);
  } catch (error) {
    // Going on would send a test's traffic to the real services.
    throw new Error(`The file in ORVEL_ENDPOINTS can't be used: ${String(error)}`, { cause: error });
  }
}

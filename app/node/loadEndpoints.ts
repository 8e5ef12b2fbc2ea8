import { readFileSync } from "node:fs";
import { moveEndpoints } from "../shared/constants/endpoints.ts";

/** Outside production, a JSON file can replace the addresses of external services, for example in tests. */
export function loadEndpoints(environment = process.env): void {
  const file = environment.ORVEL_ENDPOINTS;
  if (!file || environment.NODE_ENV === "production") return;
  try {
    moveEndpoints(JSON.parse(readFileSync(file, "utf8")) as Record<string, unknown>);
  } catch (error) {
    // Don't continue, because tests would then send their requests to the real services.
    throw new Error(`The file in ORVEL_ENDPOINTS can't be used: ${String(error)}`, { cause: error });
  }
}

import { type EndpointName, endpoints } from "../../app/shared/constants/endpoints.ts";

/** Nothing listens there. Tests that need an outside service name its stand-in. */
export const unreachableEndpoints = Object.fromEntries(
  Object.keys(endpoints).map((name) => [name, "http://127.0.0.1:9"]),
) as Record<EndpointName, string>;

import { getLogger } from "../../shared/logging.ts";
import { orvelHistory } from "../_helpers/orvelHistory.ts";

/** Sets query parameters of a route and keeps its other ones. */
export function attachQueryParams(route: string, parameters: Record<string, string>): string {
  const [path = "", ...query] = route.split("?");
  const search = new URLSearchParams(query.join("?"));
  for (const [name, value] of Object.entries(parameters)) search.set(name, value);
  return search.size > 0 ? `${path}?${search}` : path;
}

/** Reads a query parameter of the current route. */
export function getQueryParameter(name: string): string | undefined {
  const logger = getLogger({ class: "getQueryParameter" });
  const { search } = orvelHistory.location;
  if (!search) {
    logger.warn("No search string found at the current location.");
    return undefined;
  }
  const value = new URLSearchParams(search).get(name);
  if (value !== null) return value;
  logger.warn(`Query parameter "${name}" not found in the search string.`);
  return undefined;
}

/** Adds a `returnPath` to the route, so that its screen can send the user back to where they came from. */
export function attachReturnPath(route: string, returnPath = getCurrentRoute()): string {
  return attachQueryParams(route, { returnPath });
}

function getCurrentRoute(): string {
  const { pathname, search } = orvelHistory.location;
  return pathname + search;
}

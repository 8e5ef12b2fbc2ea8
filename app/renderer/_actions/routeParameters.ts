import { getLogger } from "../../shared/logging.ts";
import { orvelHistory } from "../_helpers/orvelHistory.ts";

/** Sets parameters of a route and leaves its others as they are. */
export function attachQueryParams(route: string, parameters: Record<string, string>): string {
  const [path = "", ...query] = route.split("?");
  const search = new URLSearchParams(query.join("?"));
  for (const [name, value] of Object.entries(parameters)) search.set(name, value);
  return search.size > 0 ? `${path}?${search}` : path;
}

/** A parameter of the route that the window shows. */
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

/** Lets the screen at the route lead back to where the user comes from. */
export function attachReturnPath(route: string, returnPath = getCurrentRoute()): string {
  return attachQueryParams(route, { returnPath });
}

function getCurrentRoute(): string {
  const { pathname, search } = orvelHistory.location;
  return pathname + search;
}

import { ApolloLink } from "@apollo/client";
import { throttleTime } from "rxjs";

/** Short enough that nobody waits for a change that comes alone: that one passes at once. */
const PAUSE_MS = 500;

/**
 * Each list of all sites replaces the one before, and with many sites it takes its time to read. While sites change in
 * quick succession only some of the lists pass, the last one always.
 */
export const siteListThrottle = new ApolloLink((operation, forward) => {
  const results = forward(operation);
  if (operation.operationName !== "sitesUpdated") return results;
  return results.pipe(throttleTime(PAUSE_MS, undefined, { leading: true, trailing: true }));
});

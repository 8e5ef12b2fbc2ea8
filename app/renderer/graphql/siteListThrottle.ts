import { ApolloLink } from "@apollo/client";
import { throttleTime } from "rxjs";

/** Only applies to changes in quick succession. A single change passes at once. */
const PAUSE_MS = 500;

/**
 * Each update contains the list of all sites, which takes time to process if there are many. While sites change in
 * quick succession, this skips some of the lists, but never the last one.
 */
export const siteListThrottle = new ApolloLink((operation, forward) => {
  const results = forward(operation);
  if (operation.operationName !== "sitesUpdated") return results;
  return results.pipe(throttleTime(PAUSE_MS, undefined, { leading: true, trailing: true }));
});

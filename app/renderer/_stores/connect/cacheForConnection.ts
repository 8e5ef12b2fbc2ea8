import { cacheMethod } from "../../_helpers/cacheMethod.ts";
import type { ConnectUserStore } from "./ConnectUsersStore.ts";

/**
 * Several screens ask for the same list at nearly the same time. Whoever signs in next gets a list of their own, and whoever
 * tries again after a failure a new answer.
 */
export function cacheForConnection<Result>(request: () => Promise<Result>) {
  const requests = new WeakMap<ConnectUserStore, () => Promise<Result>>();
  return {
    ask(connection: ConnectUserStore): Promise<Result> {
      if (!requests.has(connection)) requests.set(connection, cacheMethod("remoteSites", request));
      const answer = requests.get(connection)!();
      answer.catch(() => requests.delete(connection));
      return answer;
    },
    forget: (connection: ConnectUserStore) => void requests.delete(connection),
  };
}

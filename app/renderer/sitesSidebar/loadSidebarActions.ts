import { loadAfterFirstScreen } from "../_helpers/firstScreen.ts";

/** The actions bring the GraphQL client with them, which is half as large as the whole first window. */
export const loadSidebarActions = loadAfterFirstScreen(() => import("./sidebarActions.ts"));

/** Does one of them. */
export function act(choose: (actions: Awaited<ReturnType<typeof loadSidebarActions>>) => unknown): void {
  loadSidebarActions().then(choose).catch(reportError);
}

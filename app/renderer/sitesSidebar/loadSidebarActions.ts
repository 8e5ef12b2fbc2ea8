import { loadAfterFirstScreen } from "../_helpers/firstScreen.ts";
import type * as actions from "./sidebarActions.ts";

type SidebarActions = typeof actions;

let loaded: SidebarActions | undefined;

/** The actions bring the GraphQL client with them, which is as large as the rest of the first window. */
export const loadSidebarActions = loadAfterFirstScreen(async () => (loaded = await import("./sidebarActions.ts")));

/** Does one of them, at once if they are there: the next key may already be for the menu that it opens. */
export function act(choose: (actions: SidebarActions) => unknown): void {
  const work = async () => {
    await choose(loaded ?? (await loadSidebarActions()));
  };
  work().catch(reportError);
}

import { deferCode } from "../_helpers/firstScreen.ts";

/** The actions bring the GraphQL client with them, which is half as large as the whole first window. */
export const withActions = deferCode(() => import("./sidebarActions.ts"));

/** Does one of them, and reports a failure. */
export function act(choose: Parameters<typeof withActions>[0]): void {
  withActions(choose).catch(reportError);
}

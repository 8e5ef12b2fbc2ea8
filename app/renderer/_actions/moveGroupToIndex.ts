import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { MoveGroupToIndexDocument } from "../_graphql/operations.ts";
import { orvelClient } from "../_graphql/orvelClient.ts";

/** Moves a group in the sidebar. Positions count from the bottom. */
export async function moveGroupToIndex(
  id: string,
  index: number,
  method: "drag_and_drop" | "context_menu",
): Promise<void> {
  try {
    await orvelClient.mutate({ mutation: MoveGroupToIndexDocument, variables: { id, index } });
    analyticsV2.trackEvent("v2_site_group_moved", { method });
  } catch (error) {
    reportError(error);
  }
}

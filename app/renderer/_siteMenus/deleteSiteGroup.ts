import type { SiteGroup } from "../_graphql/answers.ts";
import {
  CreateSiteGroupDocument,
  DeleteSiteGroupDocument,
  SetGroupOpenDocument,
  SiteGroupsDocument,
} from "../_graphql/operations.ts";
import { orvelClient } from "../_graphql/orvelClient.ts";
import { deleteSiteGroupToast } from "./deleteSiteGroupToast.tsx";
import { readSiteGroups } from "./groupItems.ts";

/** The sidebar shows the changed groups before the mutation resolves. */
const refetchGroups = { refetchQueries: [SiteGroupsDocument], awaitRefetchQueries: true };

/** Deletes a group, and offers to bring it back. Its sites stay. */
export async function deleteSiteGroup(id: string): Promise<void> {
  const toastId = `delete-site-group-toast-${id}`;
  try {
    // A single group has no header, so the user could not open it.
    if (readSiteGroups().length === 2) {
      await orvelClient.mutate({ mutation: SetGroupOpenDocument, variables: { id: "default", open: true } });
    }
    const { data } = await orvelClient.mutate({
      mutation: DeleteSiteGroupDocument,
      variables: { id },
      ...refetchGroups,
    });
    const callback = () => {
      if (data) restoreSiteGroup(data.deleteSiteGroup).catch(reportError);
    };
    deleteSiteGroupToast({ type: "success", toastId, callback });
  } catch (error) {
    deleteSiteGroupToast({ type: "error", toastId, error });
  }
}

async function restoreSiteGroup({ name, siteIds, index, open }: SiteGroup): Promise<void> {
  const variables = { name, siteIds, index, open };
  await orvelClient.mutate({ mutation: CreateSiteGroupDocument, variables, ...refetchGroups });
}

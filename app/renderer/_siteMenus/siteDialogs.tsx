import { Site } from "../../shared/models/Site.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { confirmDeletion } from "../_modals/confirmDeletion.ts";
import { prompt } from "../_modals/prompt.tsx";
import { $root } from "../_stores/RootStore.ts";
import { RenameSiteDocument } from "../_graphql/operations.ts";
import { orvelClient } from "../_graphql/orvelClient.ts";

export type MenuSite = Pick<SiteJSON, "id" | "name" | "domain" | "path">;

// The main process does the work and tells the user about failures.

export async function askToClone({ id, name }: MenuSite): Promise<void> {
  const newSiteName = await prompt({
    title: "Clone site",
    message: "Please enter a name for the new site",
    placeholder: name,
    errorText: "Please enter a site name.",
    buttonText: "Clone site",
    buttonTextTrackKey: "SiteClone",
  });
  sendIPCEvent("sites:clone", { site: new Site({ id }), newSiteName });
}

export async function askForNewName({ id, name, domain }: MenuSite): Promise<void> {
  const newName = await prompt({
    title: "Rename site",
    message: (
      <>
        Please enter a new name for <b>{name}</b> ({domain})
      </>
    ),
    placeholder: name,
    errorText: "Please enter a site name.",
    buttonText: "Rename site",
    buttonTextTrackKey: "SiteRename",
  });
  analyticsV2.trackEvent("v2_site_rename");
  try {
    await orvelClient.mutate({ mutation: RenameSiteDocument, variables: { id, name: newName } });
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    sendIPCEvent("handleError", {
      error: reason,
      dialogTitle: "Uh-oh! Unable to rename site.",
      dialogMessage: reason,
    });
  }
}

export async function askToDelete(site: MenuSite): Promise<void> {
  const trashFiles = await confirmDeletion({
    title: `Are you sure you want to delete ${site.name}?`,
    buttonText: "Delete site",
    buttonTextTrackKey: "SiteDelete",
  });
  await $root.$sites.getSiteStoreBySiteId(site.id)?.removeConnectData(false);
  sendIPCEvent("deleteSite", { site, trashFiles });
}

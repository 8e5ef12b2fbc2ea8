import { Site } from "../../shared/models/Site.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { confirm } from "../_modals/confirm.tsx";
import { prompt } from "../_modals/prompt.tsx";
import { promptForDomain } from "../_modals/promptForDomain.tsx";
import { $root } from "../_stores/RootStore.ts";
import { RenameSiteDocument } from "../graphql/operations.ts";
import { orvelClient } from "../graphql/orvelClient.ts";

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

export async function askForNewDomain(site: MenuSite): Promise<void> {
  const domain = await promptForDomain({ site, buttonTextTrackKey: "SiteChangeDomainSidebar" });
  const track = analyticsV2.trackEventWithStatus("v2_site_change_domain", { location: "sidebar" });
  track("start");
  try {
    sendIPCEvent("changeSiteDomain", site, { old: site.domain, new: domain });
    track("success");
  } catch (error) {
    track("failure");
    throw error;
  }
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
  await orvelClient.mutate({ mutation: RenameSiteDocument, variables: { id, name: newName } });
}

export async function askToDelete(site: MenuSite): Promise<void> {
  const trashFiles = await confirm({
    title: `Are you sure you want to delete ${site.name}?`,
    checkboxLabel: `Move site files to ${process.platform === "win32" ? "recycling bin" : "trash"}`,
    buttonText: "Delete site",
    buttonClass: "__Red",
    buttonIntent: "destructive",
    buttonTextTrackKey: "SiteDelete",
  });
  $root.$sites.getSiteStoreBySiteId(site.id)?.removeConnectData(false);
  sendIPCEvent("deleteSite", { site, trashFiles: trashFiles === true });
}

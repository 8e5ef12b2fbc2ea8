import { ANALYTICS_LOCATION } from "../../shared/analytics/analyticsLocation.ts";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import { formatHomePath } from "../../shared/helpers/formatHomePath.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { handleStartSite } from "../_actions/handleStartSite.ts";
import { handleStopSite } from "../_actions/handleStopSite.ts";
import { openSite, openSiteAdmin } from "../_actions/openSite.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { askForNewDomain } from "../_modals/askForNewDomain.tsx";
import { invokeSaveBlueprintModal } from "../_modals/invokeSaveBlueprintModal.tsx";
import { useSiteGroupsQuery } from "../_graphql/operations.ts";
import { triggerCreateSiteGroup } from "./triggerCreateSiteGroup.ts";
import { createGroupItems, readSiteGroups } from "./groupItems.ts";
import { askForNewName, askToClone, askToDelete, type MenuSite } from "./siteDialogs.tsx";
import type { SiteMenuItem } from "./SiteMenuItem.ts";

interface SingleSiteMenuOptions {
  site: MenuSite | null | undefined;
  siteStatus: SiteStatus | null | undefined;
}

/** Everything that the user can do with one site. Empty while the site has no status. */
export function useSingleSiteContextMenu(options: SingleSiteMenuOptions): SiteMenuItem[] {
  // Renders the component again when the groups change.
  useSiteGroupsQuery();
  return createSingleSiteMenu(options);
}

/** The same menu as it is at this moment. Long lists create it when it opens, and need no query for each row. */
export function createSingleSiteMenu({ site, siteStatus }: SingleSiteMenuOptions): SiteMenuItem[] {
  if (!site || !siteStatus) return [];
  const { id } = site;
  const location = ANALYTICS_LOCATION.CONTEXT_MENU;
  const isRunning = siteStatus === "running";
  const isNot = (...statuses: SiteStatus[]) => !statuses.includes(siteStatus);
  const isReady = isNot("adding", "provisioning", "deleting");

  return [
    { label: "Open site", enabled: isRunning, click: run(() => openSite(id, location)) },
    { label: "Admin dashboard", enabled: isRunning, click: run(() => openSiteAdmin(id, location)) },
    { type: "separator" },
    { label: "Site folder", click: () => window.desktopShell.openPath(formatHomePath(site.path)) },
    { label: "Site shell", click: () => sendIPCEvent("siteShellEntry:launch", site) },
    { type: "separator" },
    { label: "Restart", enabled: isRunning, click: run(() => ipcAsync("restartSite", site)) },
    { label: "Stop", enabled: isRunning, click: run(() => handleStopSite(site, location)) },
    {
      label: "Start",
      enabled: isReady && isNot("running", "container_missing"),
      click: run(() => handleStartSite(site, location)),
    },
    { type: "separator" },
    { label: "Clone site", enabled: isReady, click: run(() => askToClone(site)) },
    { label: "Export", enabled: isRunning, click: () => sendIPCEvent("goToRoute", `/main/export-site/${id}`) },
    { label: "Save as Blueprint", enabled: isRunning, click: run(() => invokeSaveBlueprintModal(id)) },
    { type: "separator" },
    createMoveItem(id),
    { type: "separator" },
    {
      label: "Change domain",
      enabled: isReady && isNot("container_missing", "exporting", "cloning", "halted") && !globalThis.localhostRouting,
      click: run(() =>
        askForNewDomain(site, { buttonTextTrackKey: "SiteChangeDomainSidebar", location: ANALYTICS_LOCATION.SIDEBAR }),
      ),
    },
    { label: "Rename", enabled: isReady, click: run(() => askForNewName(site)) },
    { type: "separator" },
    { label: "Delete", color: "red", enabled: isNot("cloning", "exporting"), click: run(() => askToDelete(site)) },
  ];
}

function createMoveItem(siteId: string): SiteMenuItem {
  if (readSiteGroups().length > 1) return { label: "Move to group", submenu: createGroupItems([siteId]) };
  return { label: "Move to new group", click: () => triggerCreateSiteGroup([siteId]) };
}

/** Makes an item's action from a task that takes time. The main process tells the user about its own failures. */
function run(task: () => Promise<unknown>): () => void {
  return () => {
    task().catch(reportError);
  };
}

import { coerce, lt } from "semver";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { failedWordPressUpdate } from "../../../shared/constants/failedWordPressUpdate.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { LoadingIndicator } from "../../_components/feedback/LoadingIndicator.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { confirm } from "../../_modals/confirm.tsx";
import type { SiteRouteChildrenProps } from "../routeChildrenProps.ts";
import type { ShownSite } from "./ShownSite.ts";

type WordPressVersionRowProps = ShownSite & Pick<SiteRouteChildrenProps, "wpVersion" | "latestWpVersion">;

export function WordPressVersionRow({ site, siteStatus, wpVersion, latestWpVersion }: WordPressVersionRowProps) {
  return (
    <TableListRow label="WordPress version" selectable>
      {wpVersion ? <span>{wpVersion}</span> : <LoadingIndicator />}
      {wpVersion && latestWpVersion && isOlder(wpVersion, latestWpVersion) && (
        <TextButton
          {...getElTrackAttrs("SiteUpdateWordpress")}
          disabled={siteStatus !== "running"}
          onClick={() => void updateWordPress(site, wpVersion, latestWpVersion).catch(reportError)}
        >
          {siteStatus === "updating_wp"
            ? "Updating..."
            : siteStatus === "running"
              ? `Update to ${latestWpVersion}`
              : "Start site to update"}
        </TextButton>
      )}
    </TableListRow>
  );
}

/** WordPress leaves out a zero at the end, as in "6.5". */
function isOlder(version: string, latestVersion: string): boolean {
  const [one, other] = [version, latestVersion].map((text) => coerce(text, { includePrerelease: true }));
  return Boolean(one && other && lt(one, other));
}

async function updateWordPress({ id, name }: Site, version: string, latestVersion: string): Promise<void> {
  await confirm({
    title: `Are you sure you want to update WordPress for ${name}?`,
    buttonText: `Update to WordPress ${latestVersion}`,
    buttonTextTrackKey: "SiteUpdateWordpressConfirm",
  });
  const failure = { siteID: id, ...failedWordPressUpdate };
  sendIPCEvent("clearSiteBanner", failure);
  try {
    await ipcAsync("wpCli:coreUpdate", { id });
    // When WordPress.org can't be reached, WP-CLI finds nothing to update and says that all is well.
    const newVersion = await ipcAsync("wpCli:getWpVersion", { id });
    if (newVersion === version) throw new Error(`The site still has WordPress ${version}.`);
  } catch {
    sendIPCEvent("showSiteBanner", failure);
  } finally {
    sendIPCEvent("refreshSiteVersions");
  }
}

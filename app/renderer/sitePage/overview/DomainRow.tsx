import { observer } from "mobx-react-lite";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { HooksRenderer } from "../../../shared/hooks/HooksRenderer.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { LoadingIndicator } from "../../_components/feedback/LoadingIndicator.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { analyticsV2 } from "../../_helpers/analyticsV2.ts";
import { getSiteStatusClass } from "../../_helpers/getSiteStatusClass.ts";
import { promptForDomain } from "../../_modals/promptForDomain.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import type { ShownSite } from "./ShownSite.ts";

export const DomainRow = observer(function DomainRow({ site, siteStatus, host }: ShownSite & { host: string }) {
  const { isLocalhost } = useRootStores().$root.$router;
  const isBusy = siteStatus === undefined || getSiteStatusClass(siteStatus) === "Processing";
  return (
    <TableListRow label={isLocalhost ? "Site host" : "Site domain"} selectable>
      {isBusy ? (
        <LoadingIndicator />
      ) : (
        <span>{HooksRenderer.applyFilters("SiteInfoOverview:localHostURLContent", host, site.id)}</span>
      )}
      {!isLocalhost && (
        <TextButton
          {...getElTrackAttrs("SiteChangeSiteUrl")}
          disabled={siteStatus !== "running"}
          onClick={() => void changeDomain(site).catch(reportError)}
        >
          Change
        </TextButton>
      )}
    </TableListRow>
  );
});

async function changeDomain(site: Site): Promise<void> {
  const domain = await promptForDomain({ site, buttonTextTrackKey: "SiteChangeDomain" });
  const record = analyticsV2.trackEventWithStatus("v2_site_change_domain", { location: "overview" });
  record("start");
  try {
    sendIPCEvent("changeSiteDomain", { id: site.id }, { old: site.domain, new: domain });
    record("success");
  } catch (error) {
    record("failure");
    throw error;
  }
}

import { observer } from "mobx-react-lite";
import { ANALYTICS_LOCATION } from "../../../shared/analytics/analyticsLocation.ts";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { HooksRenderer } from "../../../shared/hooks/HooksRenderer.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { LoadingIndicator } from "../../_components/feedback/LoadingIndicator.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { getSiteStatusClass } from "../../_helpers/getSiteStatusClass.ts";
import { askForNewDomain } from "../../_modals/askForNewDomain.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import type { ShownSite } from "./ShownSite.ts";

export const DomainRow = observer(function DomainRow({ site, siteStatus, host }: ShownSite & { host: string }) {
  const { isLocalhost } = useRootStores().$root.$router;
  const isBusy = siteStatus === undefined || getSiteStatusClass(siteStatus) === "Processing";
  const changeDomain = () => {
    const location = ANALYTICS_LOCATION.OVERVIEW;
    askForNewDomain(site, { buttonTextTrackKey: "SiteChangeDomain", location }).catch(reportError);
  };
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
          onClick={changeDomain}
        >
          Change
        </TextButton>
      )}
    </TableListRow>
  );
});

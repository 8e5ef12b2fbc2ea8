import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { onFirstClick } from "../../_actions/onFirstClick.ts";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { analyticsV2 } from "../../_helpers/analyticsV2.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import type { ShownSite } from "./ShownSite.ts";
import { SiteInfoEnvironmentServiceRow } from "./SiteInfoEnvironmentServiceRow.tsx";

/** The servers that the site runs on. */
export function SiteInfoEnvironment({ site, siteStatus }: ShownSite) {
  return (
    <>
      <SiteInfoEnvironmentServiceRow
        label="Web server"
        role="http"
        serviceText="web server"
        site={site}
        useOptionLabelServiceName
      />
      <SiteInfoEnvironmentServiceRow
        label="PHP version"
        role="php"
        serviceText="PHP"
        site={site}
        useOptionLabelBinVersion
      >
        {siteStatus === "running" && (
          <TextButtonExternal
            {...getElTrackAttrs("SiteGetPhpInfo")}
            onClick={onFirstClick(() => void openPhpInfo(site).catch(reportError))}
          >
            Details
          </TextButtonExternal>
        )}
      </SiteInfoEnvironmentServiceRow>
      <DatabaseRow site={site} />
    </>
  );
}

function DatabaseRow({ site }: { site: Site }) {
  const { id } = site;
  const { name, version } = site.getSiteServiceByRole("db") ?? {};
  // A newer patch may stand in for the version in the site's record.
  const { value: installed } = useAnswer(name && `${id} ${name} ${version}`, () =>
    ipcAsync("vuzererorServices:getSiteServiceByRole", { id }, "db"),
  );
  return (
    <TableListRow label="Database">
      {name ? `${VuzererorServiceSharedUtils.capitalizeServiceName(name)} ${installed?.binVersion ?? ""}` : "None"}
    </TableListRow>
  );
}

async function openPhpInfo(site: Site): Promise<void> {
  analyticsV2.trackEvent("v2_site_open_phpinfo");
  await ipcAsync("phpInfo:write", { id: site.id });
  await ipcAsync("browserService:launch", `${site.url}/orvel-phpinfo.php`);
}

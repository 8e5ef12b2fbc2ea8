import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { LoadingIndicator } from "../../_components/feedback/LoadingIndicator.tsx";
import { Switch } from "../../_components/inputs/Switch.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { Divider } from "../../_components/text/Divider.tsx";
import { getSiteStatusClass } from "../../_helpers/getSiteStatusClass.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { useRestartSiteMutation, useUpdateXdebugEnabledForSiteMutation } from "../../_graphql/operations.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import { InfoTooltip } from "./InfoTooltip.tsx";
import type { ShownSite } from "./ShownSite.ts";
import { useFollowed } from "./useFollowed.ts";
import { useServiceNews } from "./useServiceNews.ts";

/** Switches the debugger on and off. Not every version of PHP has one, and then there is no row. */
export function SiteInfoToggleXdebug({ site, siteStatus }: ShownSite) {
  const { id } = site;
  const [isOn, setIsOn] = useFollowed(Boolean(site.xdebugEnabled));
  const [saveXdebug] = useUpdateXdebugEnabledForSiteMutation();
  const [restartSite] = useRestartSiteMutation();

  const phpVersion = site.getService("php")?.version;
  const { value: php, askAgain } = useAnswer(`${id} ${phpVersion}`, () =>
    ipcAsync("vuzererorServices:getSiteService", { id }, "php"),
  );
  useServiceNews(id, askAgain);
  const hasXdebug = php !== undefined && php !== null && "xdebugEnabled" in php.configVariables;

  const isRunning = siteStatus === "running";
  const { value: hasDetails } = useAnswer(
    hasXdebug && isRunning ? `${id} ${phpVersion} ${site.xdebugEnabled}` : undefined,
    async () => (await ipcAsync("siteDatabase:waitForDB", { id })) && (await ipcAsync("wpCli:hasXdebugInfo", { id })),
  );

  const change = async (xdebugEnabled: boolean) => {
    setIsOn(xdebugEnabled);
    try {
      await saveXdebug({ variables: { id, sitePartial: { xdebugEnabled } } });
    } catch (error) {
      setIsOn(!xdebugEnabled);
      throw error;
    }
    if (siteStatus !== "halted") await restartSite({ variables: { id } });
  };

  if (!hasXdebug) return null;
  return (
    <TableListRow label="Xdebug">
      {getSiteStatusClass(siteStatus) === "Processing" ? (
        <LoadingIndicator />
      ) : (
        <>
          <Switch
            name="xdebugToggle"
            aria-label="Xdebug"
            checked={isOn}
            onChange={(checked) => void change(checked).catch(reportError)}
          />
          <InfoTooltip>
            Disabling Xdebug can help
            <br />
            your site performance.
            <br />
            <TextButtonExternal inline href={ORVELWP_LINKS.XDEBUG}>
              Learn more
            </TextButtonExternal>
          </InfoTooltip>
          {isRunning && hasDetails && (
            <>
              <Divider vertical />
              <TextButtonExternal href={`${site.url}/orvel-xdebuginfo.php`}>Details</TextButtonExternal>
            </>
          )}
        </>
      )}
    </TableListRow>
  );
}

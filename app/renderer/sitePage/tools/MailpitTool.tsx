import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { onFirstClick } from "../../_actions/onFirstClick.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { TableList } from "../../_components/lists/TableList.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import type { SiteRouteChildrenProps } from "../routeChildrenProps.ts";

/** Opens the mails that the site has sent. */
export function MailpitTool({ site, siteStatus }: Pick<SiteRouteChildrenProps, "site" | "siteStatus">) {
  const port = site.getService("mailpit")?.ports?.WEB?.[0];
  return (
    <TableList>
      <TableListRow label="Mailpit" note="Outbound email from your Orvel site is intercepted by Mailpit.">
        <TextButton
          {...getElTrackAttrs("SiteOpenMailpit")}
          inline
          disabled={siteStatus !== "running" || !port}
          onClick={onFirstClick(
            () => void ipcAsync("browserService:launch", `http://127.0.0.1:${port}`).catch(reportError),
          )}
        >
          Open Mailpit
        </TextButton>
      </TableListRow>
    </TableList>
  );
}

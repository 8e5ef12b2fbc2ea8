import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { siteDatabaseAccess } from "../../../shared/constants/siteRecords.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { DatabaseDefinitions } from "../../../shared/types/DatabaseDefinitions.ts";
import { onFirstClick } from "../../_actions/onFirstClick.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { LoadingIndicator } from "../../_components/feedback/LoadingIndicator.tsx";
import { TableList } from "../../_components/lists/TableList.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { SiteInfoInnerPane } from "../../_components/text/SiteInfoInnerPane.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { AddonContent } from "../../_page/AddonContent.tsx";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import type { SiteRouteChildrenProps } from "../routeChildrenProps.ts";

const isWindows = process.platform === "win32";

/** How to connect to the site's database, and a way to open it in the browser. */
export function SiteInfoDatabase({ site, siteStatus }: SiteRouteChildrenProps) {
  const { id, mysql = siteDatabaseAccess } = site;
  const { value: definitions } = useAnswer(id, () => ipcAsync("siteDatabase:readDefinitions", { id }));
  const entry = site.getSiteServiceByRole("db");
  const { value: service } = useAnswer(entry && JSON.stringify([id, entry]), () =>
    ipcAsync("vuzererorServices:getSiteServiceByRole", site, "db"),
  );
  return (
    <SiteInfoInnerPane>
      <TableList>
        <TableListRow label="Connect">
          <AddonContent hook="SiteInfoDatabase_TableList_TableListRow[Connect]:Before" args={[site]} />
          <TextButton
            {...getElTrackAttrs("SiteDbOpenAdminer")}
            inline
            disabled={siteStatus === "halted"}
            onClick={onFirstClick(() => sendIPCEvent("adminer:open", { id }))}
          >
            Open AdminNeo
          </TextButton>
        </TableListRow>
        <DefinitionRow label="Host" name="DB_HOST" definitions={definitions} fallback="localhost" />
        {isWindows ? (
          <TableListRow label="Port" selectable>
            {service?.port}
          </TableListRow>
        ) : (
          <TableListRow label="Socket" selectable>
            {service?.socket}
          </TableListRow>
        )}
        <DefinitionRow label="Database name" name="DB_NAME" definitions={definitions} fallback={mysql.database} />
        <DefinitionRow label="Username" name="DB_USER" definitions={definitions} fallback={mysql.user} />
        <DefinitionRow label="Password" name="DB_PASSWORD" definitions={definitions} fallback={mysql.password} />
        <AddonContent hook="SiteInfoDatabase_TableList" args={[site]} />
      </TableList>
      <AddonContent hook="SiteInfoDatabase" args={[site]} />
    </SiteInfoInnerPane>
  );
}

interface DefinitionRowProps {
  label: string;
  name: keyof DatabaseDefinitions;
  definitions: DatabaseDefinitions | undefined;
  /** The value that sites of this application usually have. */
  fallback: string;
}

function DefinitionRow({ label, name, definitions, fallback }: DefinitionRowProps) {
  const value = definitions?.[name];
  const note = value === null && (
    <>
      <strong>Default:</strong> {fallback}
    </>
  );
  return (
    <TableListRow label={label} selectable note={note}>
      {!definitions && <LoadingIndicator />}
      {value ?? (definitions && `Unable to find ${name} in app/public/wp-config.php`)}
    </TableListRow>
  );
}

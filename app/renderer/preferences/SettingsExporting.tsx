import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { getSettingsRecordName, readSettings } from "../../shared/constants/settings.ts";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { TableList } from "../_components/lists/TableList.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import { UserData } from "../_helpers/mainProcess.ts";
import { ExclusionFilterHelp } from "../_page/ExclusionFilterHelp.tsx";
import { SettingsPane } from "../_page/SettingsPane.tsx";
import { useEditedSettings } from "./useEditedSettings.ts";

/** Which files are left out when a site is exported. */
export function SettingsExported() {
  const { edited, isChanged, edit, keep } = useEditedSettings(() => readSettings(UserData, "exporting"));
  const apply = () => {
    UserData.set(getSettingsRecordName("exporting"), edited);
    keep();
  };

  return (
    <SettingsPane title="Exporting" disabledApply={!isChanged} onApply={apply}>
      <TableList kind="settings">
        <TableListRow label="File exclusion filter">
          <BasicInput
            {...getElTrackAttrs("FileExclusionFilter")}
            aria-label="File exclusion filter"
            helpText={<ExclusionFilterHelp from="Orvel exports" />}
            value={edited.filter}
            onChange={(event) => edit({ filter: event.target.value })}
          />
        </TableListRow>
      </TableList>
    </SettingsPane>
  );
}

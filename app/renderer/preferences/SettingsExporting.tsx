/*
 * Edits the filter for files that exports leave out. The settings group is loaded before the pane
 * is drawn, typed text changes only a draft, and Apply stores that draft as the whole record. The
 * text is stored as typed, without any check of its patterns here.
 */
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { getSettingsRecordName } from "../../shared/constants/settings.ts";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { TableList } from "../_components/lists/TableList.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import { UserData } from "../_helpers/mainProcess.ts";
import { readSettingsGroup } from "../_helpers/readRecord.ts";
import { ExclusionFilterHelp } from "../_page/ExclusionFilterHelp.tsx";
import { SettingsPane } from "../_page/SettingsPane.tsx";
import { useEditedSettings } from "./useEditedSettings.ts";
import { withStoredSettings } from "./withStoredSettings.tsx";

/** Which files are left out when a site is exported. */
export const SettingsExported = withStoredSettings(
  () => readSettingsGroup("exporting"),
  function Exporting({ stored }) {
    const { edited, isChanged, edit, keep } = useEditedSettings(stored);
    // Waits for the write before the draft counts as saved. If the write is rejected, keep isn't
    // called.
    const apply = async () => {
      // The draft has the shape of the group that was read, so it can replace the record as a
      // whole without losing other members.
      await UserData.set({ name: getSettingsRecordName("exporting"), data: edited });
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
  },
);

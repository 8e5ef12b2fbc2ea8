import { testServices } from "../../shared/constants/testServices.ts";
import { TableList } from "../_components/lists/TableList.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import { TarnSelect } from "../_components/menus/TarnSelect.tsx";
import { TextBase } from "../_components/text/TextBase.tsx";
import { UserData } from "../_helpers/mainProcess.ts";
import styles from "./SettingsDevelopment.module.css";
import { SettingsPane } from "../_page/SettingsPane.tsx";
import { useEditedSettings } from "./useEditedSettings.ts";

/** Services with a second environment for tests. The record exists only while that one is used. */
const services = {
  hub: { record: "hub-api-settings", test: { baseUrl: testServices.hub }, testLabel: "Staging" },
  tarnwell: { record: "tarnwell-api-settings", test: { domain: testServices.tarnwellHost }, testLabel: "Development" },
  addons: {
    record: "addon-api-settings",
    test: { addonsGraphqlURL: testServices.addonsCatalogue },
    testLabel: "Staging",
  },
};
type ServiceName = keyof typeof services;

const siteServicesModes = { stable: "Stable", beta: "Beta", test: "Test" };

function readDevelopmentSettings() {
  const readEnvironment = (name: ServiceName) => {
    const { record, test } = services[name];
    const stored = UserData.get<Record<string, unknown>>(record, {});
    return Object.entries(test).every(([member, value]) => stored[member] === value) ? "test" : "production";
  };
  return {
    hub: readEnvironment("hub"),
    siteServices: UserData.get<{ mode?: string }>("site-services", {}).mode ?? "stable",
    tarnwell: readEnvironment("tarnwell"),
    addons: readEnvironment("addons"),
  };
}

/** Which environments of outside services this build uses. Only for development builds. */
export function SettingsDevelopment() {
  const { edited, isChanged, edit, keep } = useEditedSettings(readDevelopmentSettings);

  const storeEnvironment = (name: ServiceName) => {
    const { record, test } = services[name];
    if (edited[name] === "test") UserData.set(record, test);
    else UserData.remove(record);
  };
  const apply = () => {
    storeEnvironment("hub");
    UserData.set("site-services", { mode: edited.siteServices });
    storeEnvironment("tarnwell");
    storeEnvironment("addons");
    keep();
  };

  const environmentRow = (name: ServiceName, label: string) => (
    <TableListRow label={label}>
      <TarnSelect
        aria-label={label}
        options={{ production: "Production", test: services[name].testLabel }}
        value={edited[name]}
        onChange={(environment) => edit({ [name]: environment })}
        helpText="Changes to this value require a restart to take effect."
      />
    </TableListRow>
  );

  return (
    <SettingsPane title="Development" disabledApply={!isChanged} onApply={apply}>
      <div className={styles.introduction}>
        <TextBase tag="p" dimmed>
          This is a developer-only menu that updates the values of hub-api-settings.json, site-services.json and
          tarnwell-api-settings.json.
        </TextBase>
      </div>
      <TableList kind="settings">
        {environmentRow("hub", "Hub Environment")}
        <TableListRow label="Site-services Mode">
          <TarnSelect
            aria-label="Site-services Mode"
            options={siteServicesModes}
            value={edited.siteServices}
            onChange={(mode) => edit({ siteServices: mode })}
          />
        </TableListRow>
        {environmentRow("tarnwell", "Tarnwell App Environment")}
        {environmentRow("addons", "Addons Service Environment")}
      </TableList>
    </SettingsPane>
  );
}

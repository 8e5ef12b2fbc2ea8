/*
 * Switches a development build between the production and test environments of several services.
 * For three of them the choice isn't stored as such: it is derived from whether a record holds the
 * test address, and choosing production removes that record. The site services differ, as their
 * mode is stored by name. Apply writes all four choices, whether changed or not, and then marks
 * the draft as saved.
 */
import { testServices } from "../../shared/constants/testServices.ts";
import { TableList } from "../_components/lists/TableList.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import { TarnSelect } from "../_components/menus/TarnSelect.tsx";
import { TextBase } from "../_components/text/TextBase.tsx";
import { UserData } from "../_helpers/mainProcess.ts";
import { readRecord } from "../_helpers/readRecord.ts";
import styles from "./SettingsDevelopment.module.css";
import { SettingsPane } from "../_page/SettingsPane.tsx";
import { useEditedSettings } from "./useEditedSettings.ts";
import { withStoredSettings } from "./withStoredSettings.tsx";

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
/**
 * These names are also the members of the draft, which lets storeEnvironment and environmentRow
 * work for any of the three.
 */
type ServiceName = keyof typeof services;

/**
 * The keys are stored as the mode, so renaming one would leave existing records with a mode that
 * has no option.
 */
const siteServicesModes = { stable: "Stable", beta: "Beta", test: "Test" };

async function readDevelopmentSettings() {
  // Turns a record into the choice shown in the menu.
  const readEnvironment = async (name: ServiceName) => {
    const { record, test } = services[name];
    const stored = await readRecord<Record<string, unknown>>(record, {});
    // Every member of the test settings has to match; further members in the record are ignored.
    // Without a record, stored is {} and its baseUrl is undefined, which differs from the test
    // address, so the hub reads as "production". A record with some other address reads as
    // "production" too, and the next Apply removes it.
    return Object.entries(test).every(([member, value]) => stored[member] === value) ? "test" : "production";
  };
  return {
    hub: await readEnvironment("hub"),
    siteServices: (await readRecord<{ mode?: string }>("site-services", {})).mode ?? "stable",
    tarnwell: await readEnvironment("tarnwell"),
    addons: await readEnvironment("addons"),
  };
}

/** Which environments of outside services this build uses. Only for development builds. */
export const SettingsDevelopment = withStoredSettings(readDevelopmentSettings, function Development({ stored }) {
  const { edited, isChanged, edit, keep } = useEditedSettings(stored);

  // The reverse of readEnvironment: test writes exactly the members that are compared there, and
  // production leaves no record behind, so reading again gives the same choice.
  const storeEnvironment = async (name: ServiceName) => {
    const { record, test } = services[name];
    if (edited[name] === "test") await UserData.set({ name: record, data: test });
    else await UserData.remove(record);
  };
  // The writes follow one another, and keep comes last, so a failed write doesn't mark the draft
  // as saved. The mode of the site services is written even if it is "stable", the value assumed
  // when there is none.
  const apply = async () => {
    await storeEnvironment("hub");
    await UserData.set({ name: "site-services", data: { mode: edited.siteServices } });
    await storeEnvironment("tarnwell");
    await storeEnvironment("addons");
    keep();
  };

  // A function that returns a row and not a component, so it is called within the render and has
  // no state of its own. The option keys are the two values that readEnvironment returns.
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
});

/*
 * Lets the user choose the theme, the tray behaviour and the default terminal and browser. Edits
 * go into a draft, and the names of the edited records are collected in a set that decides both
 * whether Apply is enabled and which records it writes. The installed applications are looked up
 * separately, so the pane can be drawn before they are known. Until then the lists are empty, and
 * the chosen browser is matched against them again on each render.
 */
import { useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { getSettingsRecordName, type OrvelSettings } from "../../shared/constants/settings.ts";
import { type ThemeChoice, themes } from "../../shared/constants/themes.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { InstalledBrowser } from "../../shared/types/InstalledBrowser.ts";
import { TableList } from "../_components/lists/TableList.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import { TarnSelect } from "../_components/menus/TarnSelect.tsx";
import { Divider } from "../_components/text/Divider.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { ThemeCop, UserData } from "../_helpers/mainProcess.ts";
import { readSettingsGroup } from "../_helpers/readRecord.ts";
import { useAnswer } from "../_hooks/useAnswer.ts";
import { getTerminalOptions, renewBrowser, toStoredTerminal, toTerminalKey } from "./defaultApps.ts";
import { PreferencesSubHeading } from "./PreferencesSubHeading.tsx";
import { SettingsPane } from "../_page/SettingsPane.tsx";
import { SwitchRow } from "./SwitchRow.tsx";
import { trackChange, trackSwitch } from "./trackChange.ts";
import { useEditedSettings } from "./useEditedSettings.ts";
import { withStoredSettings } from "./withStoredSettings.tsx";

const isMacOs = process.platform === "darwin";
/**
 * Spreading false adds nothing, so "auto" exists on macOS only, where it comes first. The other
 * entries take their key and label from the theme table.
 */
const themeOptions = {
  ...(isMacOs && { auto: "Auto" }),
  ...Object.fromEntries(Object.entries(themes).map(([name, { label }]) => [name, label])),
};
/**
 * The keys have to be those of the object that readAppearanceSettings returns, because the keys of
 * a change are added to the touched set and looked up there by apply.
 */
const recordNames = {
  theme: getSettingsRecordName("theme-appearance"),
  apps: getSettingsRecordName("default-apps"),
  tray: getSettingsRecordName("system-tray"),
};

/**
 * Stands in until the lookup has answered, so the code below needs no check for undefined.
 */
const noApps: { terminals: string[]; browsers: InstalledBrowser[] } = { terminals: [], browsers: [] };

/**
 * Asks for both lists at once, then brings the stored browser choice up to date with the browsers
 * found. This can write the default-apps record without the user having pressed Apply.
 */
async function findInstalledApps() {
  const [terminals, browsers] = await Promise.all([
    ipcAsync("siteShellEntry:getTerminals"),
    ipcAsync("browserService:getBrowsers"),
  ]);
  const stored = await readSettingsGroup("default-apps");
  const apps = renewBrowser(stored, browsers);
  // Compares identity, not content: the record is written only if renewBrowser returned another
  // object than the one it was given.
  if (apps !== stored) await UserData.set({ name: recordNames.apps, data: apps });
  return { terminals, browsers };
}

const readAppearanceSettings = async () => ({
  theme: await readSettingsGroup("theme-appearance"),
  apps: await readSettingsGroup("default-apps"),
  tray: await readSettingsGroup("system-tray"),
});

/** The theme, and the applications that Orvel opens. */
export const SettingsAppearanceAndBehavior = withStoredSettings(
  readAppearanceSettings,
  function Appearance({ stored }) {
    const { edited, edit } = useEditedSettings(stored);
    const { theme, tray } = edited;
    /** Records that the user has touched. They are written even if they are as they were before. */
    const [touched, setTouched] = useState<ReadonlySet<keyof typeof recordNames>>(new Set());
    // While there is no answer, value is undefined and the empty lists are used.
    const { terminals, browsers } = useAnswer("apps", findInstalledApps).value ?? noApps;
    // The draft was made from settings that may have been read before findInstalledApps stored its
    // correction, so the same correction is applied to it here. The result is derived on render
    // and enters the draft only through changeApp.
    const apps = renewBrowser(edited.apps, browsers);

    // The single way to edit in this pane: it changes the draft and marks the records as touched.
    // With theme touched already, a change of apps gives a new set of theme and apps. It has to be
    // a new set, since React ignores a state update with the same object.
    const change = (changes: Partial<typeof edited>) => {
      edit(changes);
      setTouched(new Set([...touched, ...(Object.keys(changes) as (keyof typeof edited)[])]));
    };
    const changeApp = (label: string, name: keyof OrvelSettings["default-apps"], value: string) => {
      trackChange("select", label, [apps[name], value]);
      // Starts from the corrected apps and not from edited.apps, so choosing a terminal also
      // carries the corrected browser into the draft.
      change({ apps: { ...apps, [name]: value } });
    };

    // Writes the touched records in turn. If a call is rejected, the set isn't cleared, so Apply
    // stays enabled and the next try writes all touched records again.
    const apply = async () => {
      if (touched.has("theme")) {
        await UserData.set({ name: recordNames.theme, data: theme });
        // Called after the write because it isn't passed the new theme.
        await ThemeCop.onSettingsThemeChange();
      }
      if (touched.has("apps")) {
        // The draft may hold the key of a menu option, which is turned into the form to be stored
        // only here. The menu does the reverse with toTerminalKey.
        const defaultTerminal = toStoredTerminal(apps.defaultTerminal, terminals);
        await UserData.set({ name: recordNames.apps, data: { ...apps, defaultTerminal } });
      }
      if (touched.has("tray")) {
        await UserData.set({ name: recordNames.tray, data: tray });
        sendIPCEvent("systemTray:sync");
      }
      setTouched(new Set());
    };

    // May be falsy, in which case the whole terminal row is left out.
    const terminalOptions = getTerminalOptions(process.platform, terminals);
    return (
      <SettingsPane title="Appearance & behavior" disabledApply={touched.size === 0} onApply={apply}>
        <TableList kind="settings">
          <TableListRow label="Theme">
            <TarnSelect
              {...getElTrackAttrs("SettingsTheme")}
              aria-label="Theme"
              options={themeOptions}
              value={theme.themeName}
              onChange={(name) => {
                trackChange("select", "theme", [theme.themeName, name]);
                change({ theme: { themeName: name as ThemeChoice } });
              }}
              helpText={
                isMacOs
                  ? "Choose whether to use Orvel in Light, Dark, or Auto Mode (macOS High Sierra and later)."
                  : "Choose whether to use Orvel in Light or Dark Mode."
              }
            />
          </TableListRow>
          {process.platform === "win32" && (
            <SwitchRow
              {...getElTrackAttrs("SettingsSystemTray")}
              label="System tray"
              checked={tray.enabled}
              onChange={(enabled) => {
                trackSwitch("system tray", enabled);
                change({ tray: { enabled } });
              }}
            >
              Keeps Orvel running in the system tray when you close the window.
            </SwitchRow>
          )}
        </TableList>
        <Divider />
        <PreferencesSubHeading>Default apps</PreferencesSubHeading>
        <TableList kind="settings">
          {terminalOptions && (
            <TableListRow label="Terminal">
              <TarnSelect
                {...getElTrackAttrs("SettingsDefaultTerminal")}
                aria-label="Terminal"
                options={terminalOptions}
                value={toTerminalKey(apps.defaultTerminal)}
                onChange={(key) => changeApp("terminal", "defaultTerminal", key)}
                helpText="The application used when opening a site shell."
              />
            </TableListRow>
          )}
          <TableListRow label="Browser">
            <TarnSelect
              {...getElTrackAttrs("SettingsDefaultBrowser")}
              aria-label="Browser"
              options={{
                Default: "System default",
                ...Object.fromEntries(browsers.map(({ appId, name }) => [appId, name])),
              }}
              value={apps.defaultBrowser}
              onChange={(appId) => changeApp("browser", "defaultBrowser", appId)}
              helpText="This will be the default browser used when launching a link from Orvel."
            />
          </TableListRow>
        </TableList>
      </SettingsPane>
    );
  },
);

/*
 * Loads several settings groups and the state of the command line tool into one object, lets the
 * user edit a draft of it, and writes it back on Apply. Each group is compared with its saved
 * value, and only changed ones are written, followed by the calls that make the rest of the app
 * take up the change. Installing or removing the command line tool comes last, since it is the
 * step whose failure is shown in the pane and partly undone in the draft.
 */
import { compareStructural } from "mobx";
import { useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import type { RouterMode } from "../../shared/constants/settings.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { TableList } from "../_components/lists/TableList.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import { TarnSelect } from "../_components/menus/TarnSelect.tsx";
import { AddonDevelopment, AppMenu, CliInstaller, UserData } from "../_helpers/mainProcess.ts";
import { readSettingsGroup } from "../_helpers/readRecord.ts";
import { SettingsPane } from "../_page/SettingsPane.tsx";
import { SwitchRow } from "./SwitchRow.tsx";
import { trackChange, trackSwitch } from "./trackChange.ts";
import { useEditedSettings } from "./useEditedSettings.ts";
import { withStoredSettings } from "./withStoredSettings.tsx";

/**
 * The keys are the values stored as the router's mode, the texts are what the menu shows.
 */
const routerModes = { standard: "Site domains", localhost: "localhost" };

/**
 * The member names of this object are used again as keys of the draft, in isNew and in bindSwitch.
 * Unlike the others, installCli isn't a settings group: it is asked from the installer and is a
 * plain boolean.
 */
async function readAdvancedSettings() {
  return {
    router: await readSettingsGroup("router"),
    addonDevelopment: await readSettingsGroup("addon-development"),
    errorReporting: await readSettingsGroup("error-reporting"),
    dataCollection: await readSettingsGroup("data-collection"),
    direnvSupport: await readSettingsGroup("direnv-support"),
    installCli: (await CliInstaller.getInfo()).installed,
  };
}

/**
 * The groups whose switch can be bound by name, because their draft is replaced by an object with
 * just the member enabled.
 */
type SwitchName = "addonDevelopment" | "errorReporting" | "dataCollection" | "direnvSupport";

/** How sites are reached, and what only some people need. */
export const SettingsAdvanced = withStoredSettings(readAdvancedSettings, function Advanced({ stored }) {
  const { saved, edited, isChanged, edit, keep } = useEditedSettings(stored);
  const [isInstalling, setIsInstalling] = useState(false);
  const [installProblem, setInstallProblem] = useState<string>();

  // Brings the installed state in line with the draft. It handles its own errors, so apply doesn't
  // fail when the installer does, and it calls keep on both paths because apply leaves that to it.
  const changeCli = async () => {
    setIsInstalling(true);
    setInstallProblem(undefined);
    try {
      await (edited.installCli ? CliInstaller.install() : CliInstaller.uninstall());
      keep(edited);
    } catch (error) {
      setInstallProblem(error instanceof Error ? error.message : String(error));
      // After a failure the switch goes back to the saved state, while the other groups, which
      // apply has written by now, are kept as saved.
      const { installCli } = saved;
      edit({ installCli });
      // The constant edited still holds the draft of the render in which Apply was clicked,
      // including the attempted installCli, in spite of the edit call above. The old value
      // therefore has to be put over it here.
      keep({ ...edited, installCli });
    } finally {
      setIsInstalling(false);
    }
  };

  // The steps run one after another. If a write is rejected, the later groups aren't written and
  // keep isn't reached, although the groups before it are already stored.
  const apply = async () => {
    // Compares by content, because edit puts in new objects. A switch turned on and off again
    // gives a different object with the same enabled value, which must not count as a change.
    const isNew = (name: keyof typeof edited) => !compareStructural(edited[name], saved[name]);
    if (isNew("addonDevelopment")) {
      // The record is written before the two calls that follow. They take no arguments, so the new
      // value isn't handed to them here.
      await UserData.set({ name: "addon-development", data: edited.addonDevelopment });
      await AppMenu.initMenu();
      await AddonDevelopment.init();
    }
    if (isNew("errorReporting")) {
      await UserData.set({ name: "error-reporting", data: edited.errorReporting });
      // This event carries no value either, so it is sent only once the record has been stored.
      sendIPCEvent("reinitSentry");
      await AppMenu.initMenu();
    }
    if (isNew("dataCollection")) {
      await UserData.set({ name: "data-collection", data: edited.dataCollection });
      await AppMenu.initMenu();
    }
    if (isNew("router")) {
      // The router stores the mode itself.
      sendIPCEvent("router:setMode", edited.router.mode);
      sendIPCEvent("setRoutingMode", edited.router.mode);
    }
    if (isNew("direnvSupport")) await UserData.set({ name: "direnv-support", data: edited.direnvSupport });
    // Only one of the two branches calls keep. Calling it without arguments after changeCli as
    // well would bypass what that function decided about a failed installation.
    if (isNew("installCli")) await changeCli();
    else keep();
  };

  // Builds the props that the four plain switches share. The label also serves as the tracked
  // name, in lower case: "Usage reporting" is tracked as "usage reporting", so rewording a label
  // changes the tracked name too.
  const bindSwitch = (name: SwitchName, label: string) => ({
    label,
    checked: edited[name].enabled,
    onChange: (enabled: boolean) => {
      trackSwitch(label.toLowerCase(), enabled);
      edit({ [name]: { enabled } });
    },
  });

  return (
    <SettingsPane title="Advanced" disabledApply={!isChanged || isInstalling} onApply={apply}>
      <TableList kind="settings">
        <TableListRow label="Router mode">
          <TarnSelect
            {...getElTrackAttrs("SettingsRouterMode")}
            aria-label="Router mode"
            options={routerModes}
            value={edited.router.mode}
            onChange={(mode) => {
              trackChange("select", "router mode", [edited.router.mode, mode]);
              edit({ router: { mode: mode as RouterMode } });
            }}
            helpText={
              <ul>
                <li>Site domains routing mode will use the Orvel site's domain and allow HTTPS</li>
                <li>
                  localhost routing is less prone to conflicts but does <strong>not support HTTPS</strong>
                </li>
              </ul>
            }
          />
        </TableListRow>
        <SwitchRow
          label="Install Orvel CLI"
          checked={edited.installCli}
          disabled={isInstalling}
          onChange={(installCli) => edit({ installCli })}
          problem={installProblem}
        >
          Install the <code>orvelwp</code> command so you can control Orvel sites from your terminal, e.g.{" "}
          <code>orvelwp start my-site</code>. <LearnMore href={ORVELWP_LINKS.CLI_HELP_DOCS} />
        </SwitchRow>
        <SwitchRow {...bindSwitch("addonDevelopment", "Show Develop menu")}>
          When enabled, a new "Develop" menu will show. From there, you can access Developer Tools to help debug Orvel
          Add-ons.
        </SwitchRow>
        <SwitchRow {...bindSwitch("dataCollection", "Usage reporting")}>
          Orvel will collect anonymized app usage data to better understand which features are most used and where to
          focus our improvements. <LearnMore href={ORVELWP_LINKS.DATA_REPORTING} />
        </SwitchRow>
        <SwitchRow {...bindSwitch("errorReporting", "Error reporting")}>
          Orvel will automatically send errors and warnings back to the team so we can fix bugs and patch things up.{" "}
          <LearnMore href={ORVELWP_LINKS.DATA_REPORTING} />
        </SwitchRow>
        <SwitchRow {...bindSwitch("direnvSupport", "Direnv support")}>
          Direnv helps developers to set up the environment for command line tools without pressing 'site shell'.{" "}
          <LearnMore href={ORVELWP_LINKS.DIRENV_LEARN_MORE} />
        </SwitchRow>
      </TableList>
    </SettingsPane>
  );
});

function LearnMore({ href }: { href: string }) {
  return (
    <TextButtonExternal inline href={href}>
      Learn more
    </TextButtonExternal>
  );
}

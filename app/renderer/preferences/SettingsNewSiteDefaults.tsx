import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { regexPatterns } from "../../shared/constants/regexPatterns.ts";
import { completeSuffix, getSettingsRecordName, type OrvelSettings } from "../../shared/constants/settings.ts";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { CircleInfoIcon } from "../_components/icons/icons.tsx";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { BrowseInput } from "../_components/inputs/BrowseInput.tsx";
import { TableList } from "../_components/lists/TableList.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import { TarnSelect } from "../_components/menus/TarnSelect.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { UserData } from "../_helpers/mainProcess.ts";
import { pageContext } from "../_helpers/pageContext.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import { findSitesPathProblem } from "./findSitesPathProblem.ts";
import styles from "./SettingsNewSiteDefaults.module.css";
import { SettingsPane } from "../_page/SettingsPane.tsx";
import { trackChange } from "./trackChange.ts";
import { useEditedSettings } from "./useEditedSettings.ts";

type NewSiteDefaults = OrvelSettings["new-site-defaults"];

const environments = { tarnwell: "Preferred", custom: "Custom" };
const backupHistories = { fresh: "Fresh backup history", share: "Share backup history" };

async function loadLanguages(): Promise<Record<string, string>> {
  const languages = await ipcAsync("getWordpressTranslations");
  return Object.fromEntries(languages.map(({ label, value }) => [value, label]));
}

/** What new sites start with. */
export function SettingsNewSiteDefaults() {
  const { $createSite } = useRootStores().$root;
  const { edited, isChanged, edit, keep } = useEditedSettings({ ...pageContext.newSiteDefaults });

  const change = <Name extends keyof NewSiteDefaults>(
    control: "select" | "input" | "browse",
    label: string,
    name: Name,
    value: NewSiteDefaults[Name],
  ) => {
    trackChange(control, label, [edited[name], value]);
    edit({ [name]: value });
  };

  const chooseSitesPath = (path: string) => {
    const problem = findSitesPathProblem(path, process.platform);
    if (problem) window.desktopShell.showErrorBox("Invalid Path", problem);
    else change("browse", "sites path", "sitesPath", path);
  };

  const apply = async () => {
    if (!regexPatterns.email.test(edited.adminEmail)) {
      window.desktopShell.showErrorBox("Error", "Whoops! Invalid WordPress admin email.");
      return;
    }
    await UserData.set({ name: getSettingsRecordName("new-site-defaults"), data: edited });
    keep();
    // The screens that create sites take them from here.
    Object.assign(pageContext.newSiteDefaults, edited, { tld: completeSuffix(edited.tld) });
    $createSite.resetFlow();
  };

  return (
    <SettingsPane title="New site defaults" disabledApply={!isChanged} onApply={apply}>
      <TableList kind="settings">
        <TableListRow label="Environment">
          <TarnSelect
            {...getElTrackAttrs("AddSiteEnvironment")}
            aria-label="Environment"
            options={environments}
            value={edited.environment}
            onChange={(key) => change("select", "environment", "environment", key as keyof typeof environments)}
          />
        </TableListRow>
        <TableListRow label="Admin e-mail">
          <BasicInput
            {...getElTrackAttrs("AdminEmail")}
            aria-label="Admin e-mail"
            value={edited.adminEmail}
            onChange={(event) => change("input", "admin email", "adminEmail", event.target.value)}
          />
        </TableListRow>
        <TableListRow label="Domain suffix">
          <BasicInput
            {...getElTrackAttrs("DomainSuffix")}
            aria-label="Domain suffix"
            value={edited.tld}
            onChange={(event) => change("input", "domain suffix", "tld", event.target.value.trim())}
          />
        </TableListRow>
        <TableListRow label="Sites path">
          <BrowseInput
            {...getElTrackAttrs("ChooseSitePath")}
            aria-label="Sites path"
            readOnly
            value={edited.sitesPath}
            onChange={chooseSitesPath}
            dialogOptions={{ title: "Choose site path" }}
          />
        </TableListRow>
        <TableListRow label="Default Site Language">
          <TarnSelect
            {...getElTrackAttrs("AddDefaultLanguage")}
            aria-label="Default Site Language"
            optionsLoader={loadLanguages}
            value={edited.siteLanguage}
            onChange={(language) => change("select", "siteLanguage", "siteLanguage", language)}
          />
        </TableListRow>
        <TableListRow label="Backup history">
          <TarnSelect
            {...getElTrackAttrs("BackupHistory")}
            aria-label="Backup history"
            options={backupHistories}
            value={edited.backupHistory}
            onChange={(key) => change("select", "backupHistory", "backupHistory", key as keyof typeof backupHistories)}
          />
          <span className={styles.info}>
            <Tooltip content={<BackupHistoryHelp />}>
              <CircleInfoIcon />
            </Tooltip>
          </span>
        </TableListRow>
      </TableList>
    </SettingsPane>
  );
}

function BackupHistoryHelp() {
  return (
    <>
      Applies when creating a site from a backup or cloning a site with backup history. 'Fresh' uses empty history and a
      new remote backup folder. 'Share' uses the original site's backup history and the same remote folder.{" "}
      <TextButtonExternal inline href={ORVELWP_LINKS.BACKUP_HISTORY}>
        Learn more
      </TextButtonExternal>
    </>
  );
}

import { observer } from "mobx-react-lite";
import { useEffect, useRef, useState } from "react";
import { getElTrackAttrs, type TrackedElement } from "../../shared/analytics/trackElements.ts";
import { getTotalDownloadSize } from "../../shared/helpers/getTotalDownloadSize.ts";
import { VuzererorServiceSharedUtils } from "../../shared/helpers/VuzererorServiceSharedUtils.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { NewSiteInfo } from "../../shared/types/AddSiteRequest.ts";
import type { ServiceSettings } from "../../shared/types/SiteJSON.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { OfflineIcon } from "../_components/icons/icons.tsx";
import { RadioBlock } from "../_components/inputs/RadioBlock.tsx";
import { TarnSelect } from "../_components/menus/TarnSelect.tsx";
import { Text } from "../_components/text/Text.tsx";
import { AddonContent } from "../_page/AddonContent.tsx";
import { ErrorBoundaryDialog } from "../_page/ErrorBoundaryDialog.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import { CreateFields, CreateStep } from "./CreateStep.tsx";
import styles from "./NewSiteEnvironment.module.css";
import { useCustomEnvironment } from "./useCustomEnvironment.ts";

interface NewSiteEnvironmentProps {
  siteSettings: NewSiteInfo | undefined;
  /** The screen goes on when the result resolves. */
  updateSiteSettings: (changes: Partial<NewSiteInfo>) => void | Promise<void>;
  onContinue: () => void;
  onGoBack: () => void;
  continueButtonText?: string;
  /** While the site is being created. The user can't ask for it again. */
  isSubmitting?: boolean;
}

const views = { preferred: { label: "Preferred" }, custom: { label: "Custom" } };

const selects: { setting: keyof ServiceSettings; label: string; placeholder: string; track: TrackedElement }[] = [
  {
    setting: "phpVersion",
    label: "PHP version",
    placeholder: "Select PHP version",
    track: "AddSitePHPVersion",
  },
  { setting: "webServer", label: "Web server", placeholder: "Select web server", track: "AddSiteWebServer" },
  { setting: "database", label: "Database", placeholder: "Select database", track: "AddSiteDB" },
];

/** Lets the user choose the services that a new site runs on. */
export function NewSiteEnvironment({ siteSettings, ...step }: NewSiteEnvironmentProps) {
  const hasSettings = siteSettings !== undefined;
  useEffect(() => {
    if (!hasSettings) sendIPCEvent("goToRoute", "/main");
  }, [hasSettings]);
  return (
    <ErrorBoundaryDialog>
      {siteSettings && <EnvironmentStep siteSettings={siteSettings} {...step} />}
    </ErrorBoundaryDialog>
  );
}

const EnvironmentStep = observer(function EnvironmentStep(
  props: NewSiteEnvironmentProps & { siteSettings: NewSiteInfo },
) {
  const { siteSettings, updateSiteSettings, onContinue, onGoBack, continueButtonText = "Continue" } = props;
  const { $offline } = useRootStores().$root;
  const [view, setView] = useState(() => getFirstView(siteSettings));
  const [preventContinue, setPreventContinue] = useState(false);
  const { values, change, loadOptions, isComplete, requiredDownloads } = useCustomEnvironment(siteSettings);
  const continueButton = useRef<HTMLButtonElement>(null);
  const addonFields = useRef<HTMLFormElement>(null);

  useEffect(() => continueButton.current?.focus(), []);

  const isCustom = view === "custom";
  const chosen = isCustom ? values : { phpVersion: undefined, webServer: undefined, database: undefined };
  const isOffline = isCustom && $offline.offline;
  const needsConnection = isOffline && requiredDownloads.length > 0;
  const downloadSize = isCustom ? getTotalDownloadSize([...requiredDownloads]) : null;

  const proceed = async () => {
    await updateSiteSettings({
      environment: isCustom ? "custom" : "tarnwell",
      ...chosen,
      ...(addonFields.current && { customOptions: Object.fromEntries(new FormData(addonFields.current)) }),
    });
    onContinue();
  };
  const goBack = async () => {
    await updateSiteSettings(chosen);
    onGoBack();
  };

  return (
    <CreateStep
      title="Choose your environment"
      note={
        isOffline && (
          <span className={styles.offline}>
            <OfflineIcon />
            No internet connection
          </span>
        )
      }
      actions={
        <>
          <Tooltip
            content="Connect to the internet to continue with site creation."
            position="top-end"
            hideTooltip={!needsConnection}
          >
            <PrimaryButton
              {...getElTrackAttrs("NewSiteContinue1")}
              ref={continueButton}
              size="large"
              disabled={preventContinue || needsConnection || (isCustom && !isComplete)}
              busy={props.isSubmitting}
              onClick={() => void proceed().catch(reportError)}
            >
              {continueButtonText}
            </PrimaryButton>
          </Tooltip>
          <TextButton {...getElTrackAttrs("NewSiteBack")} size="large" onClick={() => void goBack().catch(reportError)}>
            Go back
          </TextButton>
        </>
      }
    >
      <RadioBlock aria-label="Environment" fullWidth options={views} default={view} onChange={setView} />
      {!isCustom && <Text dimmed>{describePreferred()}</Text>}
      {isCustom && (
        <>
          <CreateFields>
            {selects.map(({ setting, label, placeholder, track }) => (
              <TarnSelect
                key={setting}
                {...getElTrackAttrs(track)}
                size="large"
                label={label}
                placeholder={placeholder}
                optionsLoader={() => loadOptions(setting)}
                value={values[setting]}
                onChange={(value) => change(setting, value)}
              />
            ))}
          </CreateFields>
          <form ref={addonFields} className={styles.addons} onSubmit={(event) => event.preventDefault()}>
            <ErrorBoundaryDialog fallback={null}>
              <AddonContent
                hook="NewSiteEnvironment_EnvironmentDetails"
                args={[{ disableButton: setPreventContinue }]}
              />
            </ErrorBoundaryDialog>
          </form>
          {downloadSize !== null && (
            <Text dimmed>
              <strong className={styles.headsUp}>Heads up!</strong> We'll need to download {downloadSize} MB of
              dependencies to enable this environment.
            </Text>
          )}
        </>
      )}
    </CreateStep>
  );
});

function getFirstView(settings: NewSiteInfo): string {
  const isPreferred =
    settings.environment !== "custom" && VuzererorServiceSharedUtils.isPreferredDefaultsMatch(settings);
  return isPreferred ? "preferred" : "custom";
}

/** Names the services that a site gets without any settings, including changes by add-ons. */
function describePreferred(): string {
  const { php, mysql, mariadb } = VuzererorServiceSharedUtils.getOrvelSiteServices({});
  const database = mysql ? `MySQL Version ${mysql.version}` : `MariaDB Version ${mariadb?.version}`;
  return `PHP ${php?.version} | Web server nginx | ${database}`;
}

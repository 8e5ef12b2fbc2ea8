import { observer } from "mobx-react-lite";
import { use } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { AddonStatus } from "../../shared/constants/addonStatuses.ts";
import { orvelSemVerCheck } from "../../shared/helpers/orvelSemVerCheck.ts";
import { getLogger } from "../../shared/logging.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { WarningIcon } from "../_components/icons/icons.tsx";
import { ForeignCodeNote } from "../_page/ForeignCodeNote.tsx";
import { AddonsContext } from "../_stores/AddonsContext.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import { askAddonInstaller } from "./addonInstaller.ts";
import styles from "./AddonPage.module.css";
import { AddonProgress } from "./AddonProgress.tsx";
import { REQUIRES_ORVEL_ACCOUNT } from "./addonTables.ts";
import type { AddonPageRecord } from "./queries.ts";

const logger = getLogger({ class: "MarketplaceInstallButton" });

/** Installs an add-on of the catalogue, or switches it on if it is installed already. */
export const MarketplaceInstallButton = observer(function MarketplaceInstallButton({
  addon,
}: {
  addon: AddonPageRecord;
}) {
  const { $hub } = useRootStores().$root;
  const needsSignIn = Object.hasOwn(REQUIRES_ORVEL_ACCOUNT, addon.npmPackageName) && !$hub.user;
  return (
    <div className={styles.install}>
      <Tooltip
        hideTooltip={!needsSignIn}
        content={
          <span className={styles.signIn}>
            Please{" "}
            <TextButton inline onClick={$hub.login}>
              Log in to your Orvel account
            </TextButton>{" "}
            to install.
          </span>
        }
      >
        <InstallOrEnable addon={addon} needsSignIn={needsSignIn} />
      </Tooltip>
      <ForeignCodeNote of="an Add-on" />
    </div>
  );
});

function InstallOrEnable({ addon, needsSignIn }: { addon: AddonPageRecord; needsSignIn: boolean }) {
  const { addons, loadedAddons, enabledAddons, addonStatuses } = use(AddonsContext);
  const { name, npmPackageName, releases } = addon;
  const isThis = (other: { name: string }) => other.name === npmPackageName;
  const release = releases?.[0];

  if (addons.some(isThis)) {
    const isOn = loadedAddons.some(isThis) || enabledAddons[npmPackageName] === true;
    if (isOn) {
      return (
        <Button size="large" disabled>
          Installed &amp; enabled
        </Button>
      );
    }
    return (
      <PrimaryButton
        // In the same element as "Install Add-on", it would take the second half of a double click on that.
        key="enable"
        {...getElTrackAttrs("AddonEnableAndRelaunch")}
        size="large"
        onClick={() => void enableAndRelaunch(addon)}
      >
        Enable &amp; relaunch
      </PrimaryButton>
    );
  }
  if (addonStatuses[name] === AddonStatus.INSTALLING) {
    return (
      <PrimaryButton size="large" disabled>
        <AddonProgress id={name} label="Installing..." />
      </PrimaryButton>
    );
  }
  if (!release) {
    return (
      <PrimaryButton size="large" disabled>
        Not available
      </PrimaryButton>
    );
  }
  const requirement = release.orvelRequirement;
  const isCompatible = !requirement || orvelSemVerCheck(requirement);
  return (
    <>
      <PrimaryButton
        {...getElTrackAttrs("AddonInstall")}
        size="large"
        disabled={!isCompatible || needsSignIn}
        onClick={() => void install(addon, release)}
      >
        Install Add-on
      </PrimaryButton>
      {!isCompatible && (
        <p className={styles.incompatible}>
          <WarningIcon />
          {name} requires Orvel {requirement}
        </p>
      )}
    </>
  );
}

// The main process shows what went wrong with the add-on. What fails here is only the request itself.

async function install(addon: AddonPageRecord, release: AddonPageRecord["releases"][number]): Promise<void> {
  try {
    await askAddonInstaller("addonInstallerService:install", addon, release);
  } catch (error) {
    logger.error("Failed to install addon:", { error });
  }
}

async function enableAndRelaunch(addon: AddonPageRecord): Promise<void> {
  try {
    await askAddonInstaller("addonInstallerService:enable", addon);
    await askAddonInstaller("addonInstallerService:relaunch");
  } catch (error) {
    logger.error("Failed to enable and relaunch addon:", { error });
  }
}

import { use } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { AddonStatus } from "../../shared/constants/addonStatuses.ts";
import { routes } from "../../shared/constants/routes.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { AddonRecord } from "../../shared/types/AddonRecord.ts";
import { isAddonUpdateAvailable } from "../_actions/addonUpdates.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { SpinnerIcon } from "../_components/icons/SpinnerIcon.tsx";
import { Switch } from "../_components/inputs/Switch.tsx";
import { ContextMenu } from "../_components/menus/ContextMenu.tsx";
import { pageContext } from "../_helpers/pageContext.ts";
import { confirm } from "../_modals/confirm.tsx";
import { AddonsContext } from "../_stores/AddonsContext.ts";
import { AddonProgress } from "./AddonProgress.tsx";
import progressStyles from "./AddonProgress.module.css";
import { describeAddon } from "./describeAddon.ts";
import { MarketplaceCard } from "./MarketplaceCard.tsx";
import type { LatestRelease } from "./queries.ts";

interface InstalledAddonProps {
  addon: AddonRecord;
  /** What the catalogue says about this add-on. Missing if it doesn't know it, or doesn't answer. */
  listed: { npmPackageName: string; releases: LatestRelease[] | null } | undefined;
}

/** A row of the list of installed add-ons, with everything that can be done with one. */
export function InstalledAddon({ addon, listed }: InstalledAddonProps) {
  const { name, productName, version, addonDir } = addon;
  const { enabledAddons, addonStatuses } = use(AddonsContext);
  const { slug, developer, iconAddress, color } = describeAddon(addon);
  const status = addonStatuses[name];
  const release = listed?.releases?.[0];

  const controls = (
    <>
      {listed && release && isAddonUpdateAvailable(version, release.version) && (
        <Button
          {...getElTrackAttrs("AddonUpdateToLatestVersion")}
          aria-label={`Update ${productName}`}
          onClick={() => sendIPCEvent("addonInstallerService:update", listed.npmPackageName, release)}
        >
          Update
        </Button>
      )}
      <Switch
        id={`TID_${name}_marketplace_checkbox`}
        aria-label={productName}
        checked={Object.hasOwn(enabledAddons, name)}
        onChange={() => sendIPCEvent("addonInstallerService:toggle", addon)}
      />
      <ContextMenu
        aria-label={`Actions for ${productName}`}
        items={[
          {
            label: pageContext.process.platform === "darwin" ? "Reveal in Finder" : "Show folder",
            onClick: () => window.desktopShell.showItemInFolder(addonDir),
          },
          { label: "Uninstall", color: "red", onClick: () => void uninstall(addon).catch(reportError) },
        ]}
      />
    </>
  );
  return (
    <MarketplaceCard
      direction="horizontal"
      addonName={productName}
      addonDeveloper={developer}
      addonVersion={version}
      addonIconPath={iconAddress}
      addonBackgroundColor={color}
      to={slug && routes.ADDONS_SINGLE.replace(":slug", () => encodeURIComponent(slug))}
    >
      {status === AddonStatus.UPDATING && <AddonProgress id={slug ?? name} label="Updating..." />}
      {status === AddonStatus.UNINSTALLING && (
        <span className={progressStyles.progress}>
          <SpinnerIcon /> Uninstalling...
        </span>
      )}
      {status !== AddonStatus.UPDATING && status !== AddonStatus.UNINSTALLING && controls}
    </MarketplaceCard>
  );
}

async function uninstall(addon: AddonRecord): Promise<void> {
  await confirm({
    title: `Are you sure you want to uninstall ${addon.productName}?`,
    message: (
      <p>
        <strong>Heads-up!</strong> Orvel will relaunch after uninstalling an Add-on.
      </p>
    ),
    buttonText: "Uninstall Add-on & relaunch Orvel",
    buttonIntent: "destructive",
    buttonTextTrackKey: "UninstallAddon",
  });
  sendIPCEvent("addonInstallerService:uninstall", addon);
}

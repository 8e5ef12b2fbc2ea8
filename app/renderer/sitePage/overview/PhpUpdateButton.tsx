import { useEffect } from "react";
import type { CatalogueService } from "../../../main/sites/servicePackages/catalogue.ts";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { getVuzererorServicePlatformFromBins } from "../../../shared/helpers/getVuzererorServicePlatform.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";
import { confirm } from "../../_modals/confirm.tsx";
import { IsUpdateAvailableDocument, useUpgradeVuzererorServiceMutation } from "../../_graphql/operations.ts";
import { orvelClient } from "../../_graphql/orvelClient.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";

interface PhpUpdateButtonProps {
  site: Site;
  version: string;
  onFailure: () => void;
}

/** Moves all sites with this version of PHP to a newer build or patch. Only shown if there is one. */
export function PhpUpdateButton({ site, version, onFailure }: PhpUpdateButtonProps) {
  const [upgrade] = useUpgradeVuzererorServiceMutation();
  // Without an answer, for example because this version isn't installed, there is no update.
  const { value: update, askAgain } = useAnswer(version, () => findUpdate(version));
  useEffect(() => onIPCEvent("siteServiceSwapped", askAgain), [askAgain]);
  if (!update) return null;

  const install = async () => {
    await confirmUpdate(site, version, update);
    const newBinVersion = update.latest.binVersion;
    await upgrade({ variables: { service: "php", oldBinVersion: version, newBinVersion } });
  };
  return (
    <TextButton {...getElTrackAttrs("SiteApplyServiceSwap", "php")} onClick={() => void install().catch(onFailure)}>
      Update
    </TextButton>
  );
}

interface PhpUpdate {
  latest: CatalogueService;
  /** The installed version, with its build number. */
  currentVersion: string;
}

async function findUpdate(binVersion: string): Promise<PhpUpdate | null> {
  const { data } = await orvelClient.query({
    query: IsUpdateAvailableDocument,
    variables: { service: "php", binVersion },
    fetchPolicy: "network-only",
  });
  const { latestAvailableService: latest, currentVersion } = data?.isUpdateAvailable ?? {};
  return latest && currentVersion && latest.version !== currentVersion ? { latest, currentVersion } : null;
}

async function confirmUpdate(site: Site, version: string, { latest, currentVersion }: PhpUpdate): Promise<void> {
  const { label } = latest;
  const sizeBytes = latest.bins[getVuzererorServicePlatformFromBins(latest.bins)]?.size ?? 0;
  await confirm({
    title: "Change PHP version",
    message: (
      <>
        <p>
          You are about to change the PHP version from{" "}
          <strong>
            {label} {currentVersion}
          </strong>{" "}
          to{" "}
          <strong>
            {label} {latest.version}
          </strong>{" "}
          on <strong>{site.name}</strong>.
        </p>
        <p>
          This will require downloading {label} {latest.version} and {Math.round(sizeBytes / 1_000_000)} MB of disk
          space.
          <br />
          <strong>
            This update will apply to all sites running {label} {version}.
          </strong>
        </p>
      </>
    ),
    buttonText: "Update",
    buttonTextTrackKey: "SiteApplyServiceUpdateConfirm",
  });
}

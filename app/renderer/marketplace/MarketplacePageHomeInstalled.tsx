import { useQuery } from "@apollo/client/react";
import { Puzzle } from "lucide-react";
import { use } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { AddonStatus } from "../../shared/constants/addonStatuses.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { computeAvailableAddonUpdateCount } from "../_actions/addonUpdates.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Title } from "../_components/text/Title.tsx";
import { ForeignCodeNote } from "../_page/ForeignCodeNote.tsx";
import { AddonsContext } from "../_stores/AddonsContext.ts";
import { AddonProgress } from "./AddonProgress.tsx";
import { addonServiceClient } from "./addonServiceClient.ts";
import { InstalledAddon } from "./InstalledAddon.tsx";
import styles from "./Marketplace.module.css";
import { MarketplaceCard } from "./MarketplaceCard.tsx";
import { MarketplaceCardContainer } from "./MarketplaceCardContainer.tsx";
import { ADDONS_QUERY } from "./queries.ts";

/** The installed add-ons. Without the catalogue, everything here works except updates. */
export function MarketplacePageHomeInstalled() {
  const { visibleAddons, addonStatuses } = use(AddonsContext);
  const { data } = useQuery(ADDONS_QUERY, { client: addonServiceClient });
  const updateCount = (data && computeAvailableAddonUpdateCount(visibleAddons, data.addons)) ?? 0;
  const arriving = Object.keys(addonStatuses).filter((name) => addonStatuses[name] === AddonStatus.INSTALLING);

  return (
    <>
      <div className={styles.head}>
        <Title size="medium">
          {["Installed Add-ons", "Update Available"][updateCount] ?? "Updates Available"}{" "}
          <span>({updateCount || visibleAddons.length})</span>
        </Title>
        <ForeignCodeNote of="an Add-on" />
        <Button {...getElTrackAttrs("AddonInstallFromDisk")} onClick={() => void openAddonDialog().catch(reportError)}>
          Install from disk
        </Button>
      </div>
      {visibleAddons.length === 0 && Object.keys(addonStatuses).length === 0 ? (
        <EmptyArea border={false} fadeIn>
          <Puzzle className={styles.picture} size={72} strokeWidth={4.5} absoluteStrokeWidth aria-hidden />
          <Title tag="h3" size="extra-large">
            No installed Add-ons
          </Title>
        </EmptyArea>
      ) : (
        <MarketplaceCardContainer direction="horizontal">
          {arriving.map((name) => (
            <MarketplaceCard key={`arriving ${name}`} direction="horizontal" addonName={name}>
              <AddonProgress id={name} label="Installing..." />
            </MarketplaceCard>
          ))}
          {visibleAddons.map((addon) => (
            <InstalledAddon
              key={addon.addonDir}
              addon={addon}
              listed={data?.addons.find(({ slug }) => slug === addon.slug)}
            />
          ))}
        </MarketplaceCardContainer>
      )}
    </>
  );
}

async function openAddonDialog(): Promise<void> {
  const { filePaths } = await window.desktopShell.showOpenDialog({
    title: "Browse to Add-on to install",
    filters: [{ name: "Tar GZ Archive", extensions: ["tgz", "tar.gz"] }],
    properties: ["openFile"],
  });
  if (filePaths[0]) sendIPCEvent("addonInstallerService:installFromDisk", filePaths[0]);
}

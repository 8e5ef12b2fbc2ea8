import { ANALYTICS_LOCATION } from "../../../shared/analytics/analyticsLocation.ts";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import { siteStatusText } from "../../../shared/helpers/siteStatusText.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { handleStartSite } from "../../_actions/handleStartSite.ts";
import { onFirstClick } from "../../_actions/onFirstClick.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { PlayIcon, StopIcon } from "../../_components/icons/icons.tsx";

interface SiteStatusIndicatorProps {
  site: Pick<SiteJSON, "id">;
  siteStatus: SiteStatus | undefined;
  handleStopSite: (site: Pick<SiteJSON, "id">) => void;
}

/** A button that starts or stops the site, or says what the site is doing. */
export function SiteStatusIndicator({ site, siteStatus, handleStopSite }: SiteStatusIndicatorProps) {
  if (siteStatus === "running") {
    return (
      <TextButton intent="destructive" rightIcon={<StopIcon />} onClick={onFirstClick(() => handleStopSite(site))}>
        Stop site
      </TextButton>
    );
  }
  // This also finds statuses of add-ons, such as "SYNCING".
  const isBusy = siteStatus !== undefined && /ing/i.test(siteStatus);
  return (
    <TextButton
      busy={isBusy}
      rightIcon={<PlayIcon />}
      onClick={onFirstClick(() => void handleStartSite(site, ANALYTICS_LOCATION.TOP_RIGHT))}
    >
      {isBusy ? capitalize(siteStatusText(siteStatus)) : "Start site"}
    </TextButton>
  );
}

function capitalize(text: string): string {
  return text.replace(/\b[a-z]/g, (letter) => letter.toUpperCase());
}

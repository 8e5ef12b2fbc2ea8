import { useState, type ReactNode } from "react";
import type { NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import { useSiteInfoCheck } from "../../_validation/useSiteInfoCheck.ts";
import { NewSiteSite } from "../NewSiteSite.tsx";

type SitePlace = Pick<NewSiteInfo, "siteName" | "siteDomain" | "sitePath">;

interface PullSiteSiteProps {
  remoteSite: RemoteSite;
  /** The tabs of the sheet. */
  navigation: ReactNode;
  onGoBack: () => void;
  siteSettings: SitePlace;
  updateSiteSettings: (changes: Partial<SitePlace>) => void;
}

/** Pulls a remote site into a new one. */
export function PullSiteSite({ remoteSite, siteSettings, ...view }: PullSiteSiteProps) {
  const [connectEnvironment, setConnectEnvironment] = useState<ConnectEnvironment>();
  const [isSubmitting, setIsSubmitting] = useState(false);
  const check = useSiteInfoCheck();

  const pull = async (environment: ConnectEnvironment) => {
    setIsSubmitting(true);
    const newSite = { ...siteSettings, environment: "tarnwell" };
    const connection = remoteSite.describeConnection(environment);
    await ipcAsync("firstPull:pullToNewSite", newSite, connection).finally(() => setIsSubmitting(false));
  };

  const { siteName, siteDomain, sitePath } = siteSettings;
  return (
    <NewSiteSite
      {...view}
      heading={`Connect ${remoteSite.remoteSiteName}`}
      bigSiteNameInput
      siteSettings={siteSettings}
      remoteSite={remoteSite}
      stagingEnabled={remoteSite.environments.some(({ value, disabled }) => value === "staging" && !disabled)}
      onChangeConnectRemote={setConnectEnvironment}
      continueButtonText="Connect & pull site"
      isSubmitting={isSubmitting}
      onContinue={() =>
        check({ name: siteName, domain: siteDomain, path: sitePath }, () => {
          if (connectEnvironment) pull(connectEnvironment).catch(reportError);
        })
      }
    />
  );
}

import { observer } from "mobx-react-lite";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { ConnectPullIcon, ExternalLinkIcon } from "../_components/icons/icons.tsx";
import { SitePicture } from "../_components/icons/SitePicture.tsx";
import { SpinnerIcon } from "../_components/icons/SpinnerIcon.tsx";
import { Caution } from "../_components/text/Caution.tsx";
import { Text } from "../_components/text/Text.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { connectIncompatibilities } from "../_stores/connect/connectIncompatibilities.ts";
import type { RemoteSite } from "../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";
import { ConnectHostDropdown } from "./ConnectHostDropdown.tsx";
import styles from "./ConnectSitesRemoteSiteCard.module.css";

/** A remote site, and the one thing that can be done with it, or the reason why there is none. */
export const ConnectSitesRemoteSiteCard = observer(function ConnectSitesRemoteSiteCard({
  remoteSite,
}: {
  remoteSite: RemoteSite;
}) {
  const { remoteSiteName, siteUrl, hostName, siteHostDashboardUrl, imgSrc } = remoteSite;
  return (
    <article className={styles.card} aria-label={remoteSiteName} data-off={remoteSite.incompats.pull.size > 0}>
      {/* The name leads there too. */}
      <a {...getElTrackAttrs("RemoteSiteGotoSiteFromImage")} href={siteUrl} tabIndex={-1}>
        <SitePicture src={imgSrc} alt={remoteSiteName} />
      </a>
      <div className={styles.words}>
        <a {...getElTrackAttrs("RemoteSiteGotoSiteFromTitle")} className={styles.name} href={siteUrl}>
          <Text tag="span" ellipsis>
            {remoteSiteName}
          </Text>
          <ExternalLinkIcon size={12} />
        </a>
        <a {...getElTrackAttrs("RemoteSiteGotoSiteDashboard")} className={styles.host} href={siteHostDashboardUrl}>
          {hostName}
        </a>
      </div>
      <RemoteSiteAction remoteSite={remoteSite} />
    </article>
  );
});

const RemoteSiteAction = observer(function RemoteSiteAction({ remoteSite }: { remoteSite: RemoteSite }) {
  const { id, incompats, incompatWarnings, $localSite, connectPullStatus, meta } = remoteSite;
  if (incompats.pull.size > 0) {
    return incompats.pull.has("multisite") && <Caution>{connectIncompatibilities.multisite}</Caution>;
  }
  if ($localSite) {
    const openLocalSite = () => {
      const host = $localSite.$connect.hostAdapter?.usageName ?? "unknown";
      analyticsV2.trackEvent("v2_connect_open_host_site_dashboard", { host });
      sendIPCEvent("goToRoute", `/main/site-info/${$localSite.id}`);
    };
    return (
      <div className={styles.connection}>
        <span>
          <strong>Connected to</strong>{" "}
          <TextButton {...getElTrackAttrs("RemoteSiteNavigateToLocalSite")} inline onClick={openLocalSite}>
            <Text tag="span" ellipsis>
              {$localSite.name}
            </Text>
          </TextButton>
        </span>
        <ConnectHostDropdown $site={$localSite} />
      </div>
    );
  }
  if (connectPullStatus) {
    return (
      <span className={styles.status}>
        {connectPullStatus} <SpinnerIcon />
      </span>
    );
  }
  const warning = [...incompatWarnings.pull].at(-1);
  const query = `remoteSiteId=${encodeURIComponent(id)}&user=${encodeURIComponent(JSON.stringify(meta.user))}`;
  return (
    <>
      {warning && <Caution>{connectIncompatibilities[warning]}</Caution>}
      <Button
        {...getElTrackAttrs("RemoteSitePullToNewLocalSite")}
        leftIcon={<ConnectPullIcon />}
        onClick={() => sendIPCEvent("goToRoute", `/main/pull-site/?${query}`, true)}
      >
        Pull to Orvel
      </Button>
    </>
  );
});

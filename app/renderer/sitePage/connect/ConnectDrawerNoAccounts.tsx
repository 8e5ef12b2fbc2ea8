import { FolderArchive } from "lucide-react";
import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { createSiteLinks } from "../../../shared/analytics/helpLinks.ts";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { HostSignInButton } from "../../_accounts/HostSignInButton.tsx";
import { UnreachableAccount } from "../../_accounts/UnreachableAccount.tsx";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { LoadingIndicator } from "../../_components/feedback/LoadingIndicator.tsx";
import { Icon } from "../../_components/Icon.tsx";
import { Divider } from "../../_components/text/Divider.tsx";
import { Title } from "../../_components/text/Title.tsx";
import { useRootStores } from "../../_stores/useRootStores.ts";
import styles from "./ConnectDrawer.module.css";

const captions = {
  [HostId.VEL]: "Reliable managed WordPress platform for mission critical sites.",
  [HostId.TARNWELL]: "The best Managed WordPress hosting for busy creatives.",
};

/** Stands in the drawer while nobody is signed in to a hosting platform. */
export const ConnectDrawerNoAccounts = observer(function ConnectDrawerNoAccounts({
  direction,
}: {
  direction: ConnectDirection;
}) {
  const { $connect, $tarnwell, $vel } = useRootStores().$root;
  if ($vel.isLoading || $tarnwell.isLoading) return <LoadingIndicator />;
  if ($vel.authed || $tarnwell.authed) return <UnreachableAccount />;
  return (
    <>
      <Title size="medium">Sign in to your account to {direction}</Title>
      {[HostId.VEL, HostId.TARNWELL].map((hostId) => {
        const host = $connect.$hostAdapters.getHostAdapter(hostId)!;
        const Logo = host.logo;
        return (
          <HostCard key={hostId} logo={<Logo />} action={<HostSignInButton host={host} />}>
            {captions[hostId]}
          </HostCard>
        );
      })}
      <Divider />
      <Title size="medium">
        Host somewhere else?
        <br />
        Try WP Ferrow to push and pull
      </Title>
      <HostCard
        logo={
          <>
            <span className={styles.tile} style={{ backgroundColor: "#866418" }}>
              <Icon of={FolderArchive} size={14} />
            </span>
            WP Ferrow
          </>
        }
        action={
          <TextButtonExternal aria-label="Learn more about WP Ferrow" href={createSiteLinks.WP_FERROW}>
            Learn more
          </TextButtonExternal>
        }
      >
        The ultimate, customizable, site migration{"\u00a0"}solution.
      </HostCard>
    </>
  );
});

interface HostCardProps {
  /** The picture and the name. */
  logo: ReactNode;
  action: ReactNode;
  children: ReactNode;
}

function HostCard({ logo, action, children }: HostCardProps) {
  return (
    <article className={styles.card}>
      <div className={styles.head}>
        <strong>{logo}</strong>
        {action}
      </div>
      <p>{children}</p>
    </article>
  );
}

import type { ReactNode } from "react";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { openConnectedAccounts } from "../_accounts/openConnectedAccounts.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { ConnectHostAdapterTarnwellLogo, ConnectHostAdapterVelLogo } from "../_components/icons/ProviderLogo.tsx";
import cards from "../_components/lists/cards.module.css";
import { SiteInfoInnerPane } from "../_components/text/SiteInfoInnerPane.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { ConnectAnimation } from "../_components/feedback/ConnectAnimation.tsx";
import { HeroCard } from "./HeroCard.tsx";
import styles from "./HostingPlatformLanding.module.css";

/** What hosting platforms are good for, while no account is connected. */
export function HostingPlatformLanding() {
  return (
    <SiteInfoInnerPane>
      <HeroCard
        title="Connect to get started!"
        description="Deploy up to 5 times faster with Orvel Connect! Simply connect to the Veltrane or Tarnwell hosting platforms, choose a site (or pull one down to Orvel), make your changes, and deploy back to staging or production in no time."
        cta={
          <PrimaryButton size="large" onClick={openConnectedAccounts}>
            Connect to a platform
          </PrimaryButton>
        }
        media={<ConnectAnimation />}
      />
      <Title size="medium">Learn more about connecting to our platforms</Title>
      <div className={styles.platforms}>
        <PlatformCard
          name="Veltrane"
          logo={<ConnectHostAdapterVelLogo />}
          href={ORVELWP_LINKS.VELTRANE}
          articleHref={ORVELWP_LINKS.CONNECT_VELTRANE}
        >
          Get fast, secure, managed WordPress hosting on a platform that grows with your sites.
        </PlatformCard>
        <PlatformCard
          name="Tarnwell"
          logo={<ConnectHostAdapterTarnwellLogo />}
          href={ORVELWP_LINKS.TARNWELL}
          articleHref={ORVELWP_LINKS.CONNECT_TARNWELL}
        >
          Discover managed WordPress hosting with Pallanta! Get client, site, and billing management built for
          freelancers and agencies.
        </PlatformCard>
      </div>
    </SiteInfoInnerPane>
  );
}

interface PlatformCardProps {
  name: string;
  logo: ReactNode;
  /** A page about the platform. */
  href: string;
  articleHref: string;
  children: ReactNode;
}

function PlatformCard({ name, logo, href, articleHref, children }: PlatformCardProps) {
  return (
    <article className={`${cards.card} ${styles.platform}`}>
      <a href={href} aria-label={`Learn more about ${name}`}>
        {logo}
      </a>
      <Text dimmed>{children}</Text>
      <TextButtonExternal href={articleHref}>Learn more about connecting to {name}</TextButtonExternal>
    </article>
  );
}

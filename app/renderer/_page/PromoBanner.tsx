import { ChevronRight } from "lucide-react";
import type { CSSProperties, ReactNode } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { Icon } from "../_components/Icon.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import styles from "./promotions.module.css";

interface PromoBannerProps {
  logo?: ReactNode;
  contentTitle: ReactNode;
  contentBody: ReactNode;
  contentBackground?: "secondary";
  /** In a low window, only the title is shown. */
  contentBodyHideIfShort?: boolean;
  /** Shown above the button. */
  ctaText?: string;
  ctaLabel: string;
  ctaUrl: string;
  trackRole?: string;
  className?: string;
  style?: CSSProperties;
}

/** A banner across the whole width of a page, dark in both themes. For new screens: today's don't need it. */
export function PromoBanner(props: PromoBannerProps) {
  const { logo, contentTitle, contentBody, contentBackground, ctaText, ctaLabel, ctaUrl, trackRole } = props;
  return (
    <section className={`theme--dark ${styles.banner} ${props.className ?? ""}`} style={props.style}>
      {logo}
      <div
        className={styles.content}
        data-background={contentBackground}
        data-hides-body={props.contentBodyHideIfShort}
      >
        <Title size="medium">{contentTitle}</Title>
        <Text>{contentBody}</Text>
      </div>
      <div className={styles.action}>
        {ctaText && <Title size="medium">{ctaText}</Title>}
        <PrimaryButton
          {...getElTrackAttrs("PromoBannerCta", trackRole)}
          rightIcon={<Icon of={ChevronRight} />}
          onClick={() => void ipcAsync("browserService:launch", ctaUrl).catch(reportError)}
        >
          {ctaLabel}
        </PrimaryButton>
      </div>
    </section>
  );
}

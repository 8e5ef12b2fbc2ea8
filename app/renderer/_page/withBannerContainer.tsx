import { observer } from "mobx-react-lite";
import type { ComponentType, ReactNode } from "react";
import { BannerCarousel } from "../_components/feedback/BannerCarousel.tsx";
import { BannerStoreDomain, type BannerVariant } from "../_stores/BannerStore.ts";
import { firstStores } from "../_stores/firstStores.ts";
import styles from "./withBannerContainer.module.css";

/**
 * The lowest comes first, and of the same rank the latest. Warnings may stay for months, and so may the error of a taken port:
 * they would hide how a push has ended.
 */
const ranks: Record<BannerVariant, number> = { error: 0, success: 0, warning: 1, neutral: 2 };

/** Wraps a screen in the page's `main` element, and shows the banners for this screen above it. */
export function withBannerContainer<Props extends object>(
  Screen: ComponentType<Props>,
  domain: BannerStoreDomain = BannerStoreDomain.ALL,
  label?: string,
): (props: Props) => ReactNode {
  return observer(function BannerContainer(props: Props) {
    const { $banner } = firstStores;
    const banners = $banner.banners
      .filter((banner) => [domain, BannerStoreDomain.ALL].includes(banner.domain))
      .toReversed()
      .toSorted((a, b) => ranks[a.variant ?? "neutral"] - ranks[b.variant ?? "neutral"]);
    return (
      <main className={styles.page} aria-label={label}>
        <BannerCarousel banners={banners} />
        <Screen {...props} />
      </main>
    );
  });
}

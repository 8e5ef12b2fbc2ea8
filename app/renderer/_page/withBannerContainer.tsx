import { observer } from "mobx-react-lite";
import type { ComponentType, ReactNode } from "react";
import { BannerCarousel } from "../_components/feedback/BannerCarousel.tsx";
import { BannerStoreDomain, bannerVariants, type ShownBanner } from "../_stores/BannerStore.ts";
import { firstStores } from "../_stores/firstStores.ts";
import styles from "./withBannerContainer.module.css";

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
      .toSorted((a, b) => getRank(a) - getRank(b));
    return (
      <main className={styles.page} aria-label={label}>
        <BannerCarousel banners={banners} />
        <Screen {...props} />
      </main>
    );
  });
}

function getRank({ variant = "neutral" }: ShownBanner): number {
  return bannerVariants.indexOf(variant);
}

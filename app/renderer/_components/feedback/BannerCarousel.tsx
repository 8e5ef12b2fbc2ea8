import { ChevronLeft, ChevronRight } from "lucide-react";
import { Fragment, useState, type ReactNode } from "react";
import { IconButton } from "../buttons/IconButton.tsx";
import { Icon } from "../Icon.tsx";
import { BannerSteps } from "./Banner.tsx";
import styles from "./Banner.module.css";

interface BannerCarouselProps {
  banners: readonly { id: string; component: ReactNode }[];
}

/** Shows one banner at a time, so that many banners don't push the page's content away. */
export function BannerCarousel({ banners }: BannerCarouselProps) {
  const [shownId, setShownId] = useState<string>();
  const found = banners.findIndex(({ id }) => id === shownId);
  const index = Math.max(found, 0);
  const show = (next: number) => setShownId(banners.at(next % banners.length)?.id);

  const steps = banners.length > 1 && (
    <span className={styles.steps}>
      <IconButton icon={<Icon of={ChevronLeft} />} aria-label="Previous message" onClick={() => show(index - 1)} />
      {index + 1} of {banners.length}
      <IconButton icon={<Icon of={ChevronRight} />} aria-label="Next message" onClick={() => show(index + 1)} />
    </span>
  );
  const banner = banners[index];
  return (
    banner && (
      <BannerSteps value={steps}>
        <Fragment key={banner.id}>{banner.component}</Fragment>
      </BannerSteps>
    )
  );
}

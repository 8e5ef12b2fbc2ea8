import { ChevronLeft, ChevronRight } from "lucide-react";
import { Fragment, useEffect, useId, useRef, useState, type MouseEvent, type ReactNode } from "react";
import { flushSync } from "react-dom";
import { IconButton } from "../buttons/IconButton.tsx";
import { Icon } from "../Icon.tsx";
import { BannerSteps } from "./Banner.tsx";
import styles from "./Banner.module.css";

interface BannerCarouselProps {
  banners: readonly { id: string; component: ReactNode }[];
}

/** Shows one banner at a time, so that many banners don't push the page's content away. What has become the first is shown. */
export function BannerCarousel({ banners }: BannerCarouselProps) {
  const area = useRef<HTMLDivElement>(null);
  const isPointedAt = useRef(false);
  const arrowsId = useId();
  const [shownId, setShownId] = useState<string>();
  const found = banners.findIndex(({ id }) => id === shownId);
  const index = Math.max(found, 0);

  const firstId = banners[0]?.id;
  useEffect(() => {
    // Whoever is reading or pressing a button there keeps the banner. A pointer may also just have been left where it is now.
    if (!isPointedAt.current && !area.current!.matches(":has(:focus-visible)")) setShownId(firstId);
  }, [firstId]);

  const show = (next: number) => (event: MouseEvent) => {
    const { id } = event.currentTarget;
    flushSync(() => setShownId(banners.at(next % banners.length)?.id));
    // Each banner has arrows of its own.
    document.getElementById(id)?.focus();
  };
  const steps = banners.length > 1 && (
    <span className={styles.steps}>
      <IconButton
        id={`${arrowsId}previous`}
        icon={<Icon of={ChevronLeft} />}
        aria-label="Previous message"
        onClick={show(index - 1)}
      />
      {index + 1} of {banners.length}
      <IconButton
        id={`${arrowsId}next`}
        icon={<Icon of={ChevronRight} />}
        aria-label="Next message"
        onClick={show(index + 1)}
      />
    </span>
  );
  const banner = banners[index];
  return (
    <div
      ref={area}
      onPointerMove={() => (isPointedAt.current = true)}
      onPointerLeave={() => (isPointedAt.current = false)}
    >
      {banner && (
        <BannerSteps value={steps}>
          <Fragment key={banner.id}>{banner.component}</Fragment>
        </BannerSteps>
      )}
    </div>
  );
}

import { useEffect } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import type { SiteBanner } from "../../shared/types/SiteBanner.ts";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Banner } from "../_components/feedback/Banner.tsx";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { BannerStoreDomain } from "../_stores/BannerStore.ts";
import { useRootStores } from "../_stores/useRootStores.ts";

type BannerKey = Pick<SiteBanner, "siteID" | "id">;

const getStoreId = ({ siteID, id }: BannerKey) => `${siteID}-${id}`;

/** Shows banners from services on a site's page, if they are about this site or about all sites. */
export function useSiteBanners(shownSiteId: string): void {
  const { $banner } = useRootStores().$root;
  useEffect(() => {
    const shown = new Set<string>();
    const clear = (key: BannerKey) => $banner.removeBanner(getStoreId(key));
    const show = (banner: SiteBanner) => {
      if (![shownSiteId, "router"].includes(banner.siteID)) return;
      const id = getStoreId(banner);
      const component = <SiteBannerContent banner={banner} dismiss={() => clear(banner)} />;
      $banner.addBanner({ id, domain: BannerStoreDomain.SITEINFO, component });
      shown.add(id);
    };
    const endings = [onIPCEvent("showSiteBanner", show), onIPCEvent("clearSiteBanner", clear)];
    return () => {
      for (const end of endings) end();
      for (const id of shown) $banner.removeBanner(id);
    };
  }, [shownSiteId, $banner]);
}

function SiteBannerContent({ banner, dismiss }: { banner: SiteBanner; dismiss: () => void }) {
  const { id, title, message, variant, buttonText, buttonOnClickIPCEvent, linkText, linkHref, dismissible } = banner;
  return (
    <Banner
      variant={variant || "success"}
      buttonText={buttonText}
      buttonOnClick={buttonOnClickIPCEvent ? () => sendIPCEvent(buttonOnClickIPCEvent) : undefined}
      onDismiss={dismissible === false ? undefined : dismiss}
    >
      {title && <strong>{title}</strong>} {message}{" "}
      {linkText && (
        <TextButtonExternal {...getElTrackAttrs("SiteTroubleshooting", id)} inline href={linkHref!}>
          {linkText}
        </TextButtonExternal>
      )}
    </Banner>
  );
}

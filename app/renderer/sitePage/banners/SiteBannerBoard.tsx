import { action, makeObservable, observable, observableRef } from "mobx";
import { observer } from "mobx-react-lite";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { Banner } from "../../_components/feedback/Banner.tsx";
import { UserData } from "../../_helpers/mainProcess.ts";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";
import { pageContext } from "../../_helpers/pageContext.ts";
import { type BannerStore, BannerStoreDomain } from "../../_stores/BannerStore.ts";

/** Banners that this window raises itself may have any action. Those from services name an event to send. */
export interface WindowBanner extends SiteBanner {
  buttonOnClick?: () => void;
}

type BannerKey = Pick<SiteBanner, "siteID" | "id">;

const connectResults = ["site-pulled", "site-pushed", "pushing-error", "pulling-error"];

/** The banners that the user never wants to see again. */
let dismissed = pageContext.dismissedBanners;

const getStoreId = ({ siteID, id }: BannerKey) => `${siteID}-${id}`;

/** The banners on the page of one site: those about this site, and those about the router, which all sites share. */
export class SiteBannerBoard {
  /** While several sites are selected, the site's banners say which one they are about. */
  siteName: string | undefined = undefined;
  /** While nothing has been pulled into the site yet, the failure of a pull offers this. */
  pullAgain: (() => void) | undefined = undefined;
  readonly #store: BannerStore;
  readonly #siteId: string;

  constructor(store: BannerStore, siteId: string) {
    this.#store = store;
    this.#siteId = siteId;
    makeObservable(this, {
      siteName: observable,
      pullAgain: observableRef,
      setSiteName: action,
      setPullAgain: action,
    });
  }

  setSiteName(name: string | undefined): void {
    this.siteName = name;
  }

  setPullAgain(pullAgain: (() => void) | undefined): void {
    this.pullAgain = pullAgain;
  }

  /** Follows the services. Returns a function that ends this and removes all banners of the page. */
  listen(): () => void {
    const endings = [
      onIPCEvent("showSiteBanner", (banner) => this.show(banner)),
      onIPCEvent("clearSiteBanner", (key) => this.clear(key)),
      onIPCEvent("clearConnectBanners", (siteID) => {
        for (const id of connectResults) this.clear({ siteID, id });
      }),
    ];
    return () => {
      for (const end of endings) end();
      const isOwn = (id: string) => [this.#siteId, "router"].some((siteID) => id.startsWith(`${siteID}-`));
      for (const { id } of this.#store.banners) if (isOwn(id)) this.#store.removeBanner(id);
    };
  }

  show(banner: WindowBanner): void {
    const id = getStoreId(banner);
    if (![this.#siteId, "router"].includes(banner.siteID) || dismissed.includes(id)) return;
    const component = <SiteBannerContent banner={banner} board={this} dismiss={() => this.#dismiss(banner)} />;
    const variant = banner.variant || "success";
    this.#store.addBanner({ id, domain: BannerStoreDomain.SITEINFO, variant, component });
  }

  clear(key: BannerKey): void {
    this.#store.removeBanner(getStoreId(key));
  }

  #dismiss(banner: SiteBanner): void {
    sendIPCEvent("clearSiteBanner", { siteID: banner.siteID, id: banner.id });
    if (!banner.persistDismiss) return;
    dismissed = [...dismissed, getStoreId(banner)];
    UserData.set({ name: "dismissed-banners", data: dismissed }).catch(reportError);
  }
}

interface SiteBannerContentProps {
  banner: WindowBanner;
  board: SiteBannerBoard;
  dismiss: () => void;
}

const SiteBannerContent = observer(function SiteBannerContent({ banner, board, dismiss }: SiteBannerContentProps) {
  const { id, title, message, variant, buttonOnClickIPCEvent, linkText, linkHref, dismissible } = banner;
  const pullAgain = id === "pulling-error" ? board.pullAgain : undefined;
  return (
    <Banner
      variant={variant || "success"}
      buttonText={pullAgain ? "Try again" : banner.buttonText}
      buttonOnClick={
        buttonOnClickIPCEvent ? () => sendIPCEvent(buttonOnClickIPCEvent) : (pullAgain ?? banner.buttonOnClick)
      }
      onDismiss={dismissible === false ? undefined : dismiss}
    >
      {board.siteName && banner.siteID !== "router" && <strong>{board.siteName}: </strong>}
      {title && <strong>{title}</strong>} {message}{" "}
      {linkText && (
        <TextButtonExternal {...getElTrackAttrs("SiteTroubleshooting", id)} inline href={linkHref!}>
          {linkText}
        </TextButtonExternal>
      )}
    </Banner>
  );
});

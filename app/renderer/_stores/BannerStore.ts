import { action, makeObservable, observableRef } from "mobx";
import type { ReactNode } from "react";

/** The pages that show banners. Add-ons know these names. */
export const BannerStoreDomain = {
  ALL: "all",
  SITEINFO: "siteinfo",
  BLUEPRINTS: "blueprints",
  MARKETPLACE: "marketplace",
  CONNECT: "connect",
  SELECTSITE: "selectsite",
} as const;
export type BannerStoreDomain = (typeof BannerStoreDomain)[keyof typeof BannerStoreDomain];

export interface NewBanner {
  id: string;
  /** Without one the banner comes up on all pages. */
  domain?: BannerStoreDomain;
  component: ReactNode;
  [member: string]: unknown;
}

export interface ShownBanner extends NewBanner {
  domain: BannerStoreDomain;
}

/** What the pages have to say at their top, in the order in which it came up. */
export class BannerStore {
  banners: readonly ShownBanner[] = [];

  constructor() {
    makeObservable(this, { banners: observableRef, addBanner: action, removeBanner: action });
  }

  /** A banner that is shown already stays as it is. */
  addBanner(banner: NewBanner): void {
    if (this.banners.some(({ id }) => id === banner.id)) return;
    this.banners = [...this.banners, { ...banner, domain: banner.domain ?? BannerStoreDomain.ALL }];
  }

  removeBanner(bannerId: string): void {
    this.banners = this.banners.filter(({ id }) => id !== bannerId);
  }
}

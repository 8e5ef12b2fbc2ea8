import { action, makeObservable, observableRef } from "mobx";
import type { ReactNode } from "react";

/** The pages that show banners. Add-ons use these names. */
export const BannerStoreDomain = {
  ALL: "all",
  SITEINFO: "siteinfo",
  BLUEPRINTS: "blueprints",
  MARKETPLACE: "marketplace",
  CONNECT: "connect",
  SELECTSITE: "selectsite",
} as const;
export type BannerStoreDomain = (typeof BannerStoreDomain)[keyof typeof BannerStoreDomain];

export type BannerVariant = "error" | "success" | "warning" | "neutral";

export interface NewBanner {
  id: string;
  /** Without it, the banner is shown on all pages. */
  domain?: BannerStoreDomain;
  component: ReactNode;
  variant?: BannerVariant | undefined;
  [member: string]: unknown;
}

export interface ShownBanner extends NewBanner {
  domain: BannerStoreDomain;
}

/** The banners at the top of the pages, oldest first. */
export class BannerStore {
  banners: readonly ShownBanner[] = [];

  constructor() {
    makeObservable(this, { banners: observableRef, addBanner: action, removeBanner: action });
  }

  /** Does nothing if a banner with the same id is already shown. */
  addBanner(banner: NewBanner): void {
    if (this.banners.some(({ id }) => id === banner.id)) return;
    this.banners = [...this.banners, { ...banner, domain: banner.domain ?? BannerStoreDomain.ALL }];
  }

  removeBanner(bannerId: string): void {
    this.banners = this.banners.filter(({ id }) => id !== bannerId);
  }
}

import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { SiteService } from "../../../shared/types/SiteJSON.ts";

/** Says which services a site lacks, and that they come back by themselves. */
export function getMissingServicesBannerText(services: readonly SiteService[]): { title: string; message: string } {
  const names = services.map(({ name = "", version }) => {
    const release = version.split(".").slice(0, 2).join(".");
    return `${VuzererorServiceSharedUtils.capitalizeServiceName(name)} v${release}`;
  });
  const list = [names.slice(0, -1).join(", "), names.at(-1)].filter(Boolean).join(" and ");
  return {
    title: `Missing ${list}.`,
    message: `Don't worry. We'll reinstall ${names.length === 1 ? "it" : "them"} next time you start your site.`,
  };
}

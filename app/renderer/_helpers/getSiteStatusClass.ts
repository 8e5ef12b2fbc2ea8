import { type SiteStatus, siteStatuses } from "../../shared/constants/siteStatuses.ts";

export type SiteStatusClass = "Running" | "Processing" | "Error" | "Gray";

const classes: Partial<Record<string, SiteStatusClass>> = {
  cloning: "Running",
  running: "Running",
  container_missing: "Error",
  provisioning_error: "Error",
  wordpress_install_error: "Error",
  halted: "Gray",
  stalled: "Gray",
} satisfies Partial<Record<SiteStatus, SiteStatusClass>>;

/** How to show a status. Known ones that are not listed above mean "busy". Unknown ones come from add-ons. */
export function getSiteStatusClass(status: SiteStatus | undefined): SiteStatusClass {
  if (status === undefined) return "Gray";
  const isWork = siteStatuses.includes(status) || /^(pulling|pushing)/.test(status);
  return classes[status] ?? (isWork ? "Processing" : "Gray");
}

import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";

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

/** How a status is drawn. All that is none of these is work that ends by itself. */
export function getSiteStatusClass(status: SiteStatus | undefined): SiteStatusClass {
  return status === undefined ? "Gray" : (classes[status] ?? "Processing");
}

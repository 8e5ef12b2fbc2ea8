import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";

/** In any other status but "running", something is working on the site and needs its servers. */
export const startableStatuses: SiteStatus[] = ["halted", "stalled", "provisioning_error", "wordpress_install_error"];

import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";

/** Sites that have never run have no status. */
export const isStopped = (status: SiteStatus | undefined) => status === undefined || status === "halted";

import { TarnwellSiteEnvironment } from "../../../../shared/constants/connect.ts";
import type { TarnwellPushPullSiteArgs } from "../../../../shared/types/TarnwellTransfer.ts";
import type { ResourceSite } from "../../../accounts/tarnwell/resources.ts";
import type { TarnwellAPI } from "../../../accounts/tarnwell/TarnwellAPI.ts";

type Place = Pick<TarnwellPushPullSiteArgs, "tarnwellSiteID" | "environment">;

/** The site that a push or pull names, or its staging copy. */
export function openRemoteSite(api: TarnwellAPI, { tarnwellSiteID, environment }: Place): ResourceSite {
  return environment === TarnwellSiteEnvironment.STAGING ? api.stagingSite(tarnwellSiteID) : api.site(tarnwellSiteID);
}

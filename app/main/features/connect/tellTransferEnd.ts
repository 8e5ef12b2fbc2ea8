import type { SiteBanner } from "../../../shared/types/SiteBanner.ts";
import type { PlatformFloor } from "../../platform/PlatformFloor.ts";

/** The banner takes the place of those that tell of earlier pushes and pulls. */
export function tellTransferEnd({ sendIPCEvent }: Pick<PlatformFloor, "sendIPCEvent">, banner: SiteBanner): void {
  sendIPCEvent("clearConnectBanners", banner.siteID);
  sendIPCEvent("showSiteBanner", banner);
  sendIPCEvent("getAttention");
}
